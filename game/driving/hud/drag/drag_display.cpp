#include "game/driving/hud/drag/drag_display.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/picture.h"
#include "engine/ui/tween.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drag/staging_lights.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

static constexpr float kSignSeconds = 2;

// ---- The banner

static void PutOnSide(ui::sprite::Label& name, bool isRight) {
    Transform& place = name.GetTransform();
    const Vec3 at = place.LocalPosition();
    place.SetLocalPosition({isRight ? std::abs(at.x) : -std::abs(at.x), at.y, at.z});
    ui::TextStyle style = name.Style();
    style.align = (isRight ? ui::Align::Left : ui::Align::Right) | ui::Align::Capitals;  // towards the middle
    name.SetStyle(style);
}

void UIVS::SetNames(std::string_view own, std::string_view rival, bool ownIsOnRight) {
    player->Set(own);
    competitor->Set(rival);
    PutOnSide(*player, ownIsOnRight);
    PutOnSide(*competitor, !ownIsOnRight);
    for (const auto& label : {player, competitor, vs}) {  // the last race may have faded them
        ui::StopTweens(*label);
        label->SetColour(Colour::White());
    }
}

void UIVS::Hide() {
    for (const auto& label : {player, competitor, vs})
        ui::Animate(*label, 1.f, 0.f, {.seconds = 1.5f, .ease = ui::Ease::Linear, .delay = 1},
                    [label](float alpha) { label->SetColour(Colour::White().WithAlpha(alpha)); });
}

void UIVS::Describe(Type<UIVS>& t) {
    t.Name("UIVS").Base<Menu>();
    t.Field("player", &UIVS::player);
    t.Field("competitor", &UIVS::competitor);
    t.Field("vs", &UIVS::vs);
    t.Field("screenButton", &UIVS::screenButton);
}

// ---- The whole display

UIDrag* UIDrag::Instance() {
    if (!instance_) instance_ = Find::First<UIDrag>();
    return instance_.Get();
}

void UIDrag::OnAwake() {
    Menu::OnAwake();
    instance_ = this;
    RemoveTooEarly();
    gadgetMenu->SetRenderersEnabled(false);
    HideTimers();
}

void UIDrag::OnUpdate() {
    const float aspect = float(Screen::Width()) / float(Screen::Height());
    if (std::exchange(aspect_, aspect) != aspect) FitWindow();
}

void UIDrag::FitWindow() {
    // the width of the bar with a margin; how far its middle lies below the upper edge
    constexpr float kBarWidth = 1.64f, kBarMiddle = 0.12f;
    const float scale = ScaleToFit(kBarWidth);
    Transform& bar = gadgetMenu->GetTransform();
    bar.SetLocalScale({scale, scale, 1});
    bar.SetLocalPosition({0, 1 - kBarMiddle * scale, bar.LocalPosition().z});

    // Beside the lights, or smaller below them if the player's truck is there
    constexpr float kRoomBesideLights = 1.5f;
    const bool isBelow = aspect_ < kRoomBesideLights;
    for (const auto& reaction : {dragLights->reactionGood, dragLights->reactionBad}) {
        reaction->GetTransform().SetLocalPosition(isBelow ? Vec3{-0.2f, -0.52f, 0} : Vec3{0.27f, -0.165f, 0});
        reaction->GetTransform().SetLocalScale(Vec3::One() * (isBelow ? 0.75f : 1));
    }
    FitAdvice();
}

void UIDrag::Reset() {
    dragSplits->SetVisibility(true);
    dragLights->Reset();
    dragSplits->Reset();
    DisplayRunningTime("");
    RemoveTooEarly();
    StopAdvising();
}

void UIDrag::ShowGadget() {
    gadgetMenu->SetRenderersEnabled(true);
    DisplayRunningTime(TimeHelperS::MSSmm(0));
}
void UIDrag::ShowTimers() { dragSplits->SetRenderersEnabled(true); }
void UIDrag::HideTimers() { dragSplits->SetRenderersEnabled(false); }

void UIDrag::DisplayRunningTime(std::string_view text) {
    split->SetText(text);
    splitName->Set("");
}

void UIDrag::DisplaySplit(const TrackNode& node, std::string_view text) {
    const int number = ++dragSplits->currentSplit;
    DisplaySplit(text, node.isSplit ? "SPLIT " + std::to_string(number) : "Finish");
}

void UIDrag::DisplaySplit(std::string_view text, std::string_view name) {
    split->Hide(false);
    split->SetText(text);
    Translate(*splitName, name);
    PopUp(*split, 0.5f);
    dragSplits->allowSplitUpdate = false;
    GetObject().SetActive(true);
    Delayed::Seconds(*this, kSplitHold, [this] { dragSplits->allowSplitUpdate = true; });
}

void UIDrag::UpdateAISplits(float currentTimeSpan, std::string_view timeString) {
    for (const auto& lane : dragAISplits) {
        if (!lane->allowToUpdate) continue;
        lane->GetObject().SetActive(true);
        lane->currentTime = currentTimeSpan;
        lane->splitAI->SetText(timeString);
    }
}

void UIDrag::DisplayPenalty(std::string_view penaltyText) {
    timePenalty->Hide(false);
    timePenalty->SetColour({1, 0, 0, 1});
    timePenalty->Set(penaltyText);
    PopUp(*timePenalty, 0.25f);
    GetObject().SetActive(true);
    hidePenalty_.Cancel();
    hidePenalty_ = Delayed::Seconds(*this, kSignSeconds, [this] { timePenalty->Hide(true); });
}

void UIDrag::Advise(const LanguageKey& text, float seconds) {
    if (!advice) return;
    hideAdvice_.Cancel();
    advice->Hide(false);
    advice->Set(Language::GetTranslation(text));
    FitAdvice();
    if (seconds > 0) hideAdvice_ = Delayed::Seconds(*this, seconds, [this] { StopAdvising(); });
}
void UIDrag::StopAdvising() {
    hideAdvice_.Cancel();
    if (advice) advice->Hide(true);
}

void UIDrag::FitAdvice() {
    if (!advice) return;
    constexpr float kBeside = 0.96f;  // width of the lights at the left and a gap, twice. The screen is 2 high
    constexpr float kLongAdvice = 1.35f,
                    kLeastScale = 0.5f;    // it stays in one line, since the names of splits stand above it
    constexpr Vec2 kMargin{0.14f, 0.04f};  // of the strip behind it
    const float room = 2 * aspect_ - kBeside, scale = std::clamp(room / (kLongAdvice + kMargin.x), kLeastScale, 1.f);
    advice->SetRoom({room / scale - kMargin.x, 0.5f});
    advice->GetTransform().SetLocalScale({scale, scale, 1});
    if (auto* strip = advice->Get<ui::sprite::Picture>(Where::Below)) strip->SetSize(advice->Size() + kMargin);
    constexpr float kAboveArrow = 0.57f;  // where its lowest line ends
    advice->GetTransform().SetLocalPosition({0, kAboveArrow + scale * advice->Size().y / 2, 0});
}

void UIDrag::TooEarly() {
    tooEarly->GetTransform().SetLocalScale(Vec3::One());
    Delayed::Seconds(*this, kSignSeconds, [this] { RemoveTooEarly(); });
}
void UIDrag::RemoveTooEarly() { tooEarly->GetTransform().SetLocalScale({}); }

void UIDrag::OnUpdateLanguage() {
    Translate(*this, {{"ui_drag_splits/label_best", "BEST"},
                      {"ui_drag_splits/label_reaction", "REACT"},
                      {"ui_drag_splits/label_time", "TIME"},
                      {"ui_drag_lights/react_bad", "BAD TIMING!"},
                      {"ui_drag_lights/react_good", "GREAT!!"},
                      {"ui_gadget/gadget/split/tooearly", "TOO EARLY"}});
}

void UIDrag::Describe(Type<UIDrag>& t) {
    t.Name("UIDrag").Base<Menu>();
    t.Field("versus", &UIDrag::versus);
    t.Field("dragLights", &UIDrag::dragLights);
    t.Field("dragSplits", &UIDrag::dragSplits);
    t.Field("split", &UIDrag::split);
    t.Field("splitName", &UIDrag::splitName);
    t.Field("splitMenu", &UIDrag::splitMenu);
    t.Field("gadgetMenu", &UIDrag::gadgetMenu);
    t.Field("DragAi", &UIDrag::dragAi);
    t.Field("dragAISplits", &UIDrag::dragAISplits);
    t.Field("tooEarly", &UIDrag::tooEarly);
    t.Field("timePenalty", &UIDrag::timePenalty);
    t.Field("advice", &UIDrag::advice);
}

}  // namespace game
