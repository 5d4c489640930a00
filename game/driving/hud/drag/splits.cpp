#include "game/driving/hud/drag/splits.h"

#include <string>

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/data/store/game_units.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/ui/labels.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

constexpr double DisplayRefreshInterval = 1.0 / 30;
constexpr float kFirstHold = 2;  // seconds after green, for the reaction
constexpr Colour firstPosGreen{0, 1, 0.0117647f, 1};

void SetBrightness(ui::sprite::Label& label, float brightness) {
    static const Property kBrightness{"_Brightness"};
    Renderer& renderer = label.Drawn();
    Values values = renderer.Overrides();
    values.Set(kBrightness, brightness);
    renderer.SetOverrides(values);
}

void Fade(ui::sprite::Label& label, float from, float to, float delay, float duration, ui::TweenEnd end = {}) {
    const auto set = [&label](float alpha) { label.SetColour(Colour::White().WithAlpha(alpha)); };
    set(from);
    ui::Animate(label, from, to, {.seconds = duration, .ease = ui::Ease::Linear, .delay = delay}, set, std::move(end));
}

}  // namespace

// ---- The clock

void UIDragSplits::Begin(double time) {
    ui::FinishTweens(*position);
    startTime_ = time;
    allowUpdate_ = true;
    leadLabel->Set(GameUnits::DistanceLabel());
    GetObject().SetActive(true);
    AllowSplitUpdate(kFirstHold);
}

void UIDragSplits::AllowSplitUpdate(float delay) {
    Delayed::Seconds(*this, delay, [this] { allowSplitUpdate = true; });
}

float UIDragSplits::TimeSinceStart() const { return float(Time::Now() - startTime_); }

void UIDragSplits::ManualFixedUpdate() {
    if (!allowUpdate_) return;
    currentTimeSpan_ = TimeSinceStart() + timePenalty;
    if (Time::Now() - lastDisplayRefresh_ < DisplayRefreshInterval) return;
    lastDisplayRefresh_ = Time::Now();

    const std::string timeString = TimeHelperS::MSSmm(currentTimeSpan_);
    totalTime->SetText(timeString);
    UIDrag* const hud = UIDrag::Instance();
    if (!hud) return;
    if (allowSplitUpdate) hud->DisplayRunningTime(timeString);
    hud->UpdateAISplits(currentTimeSpan_, timeString);
}

void UIDragSplits::CheckpointReached(const TrackNode& node) {
    if (!node.isSplit && !node.isFinishLine) return;
    const std::string time = TimeHelperS::MSSmm(currentTimeSpan_);
    if (!node.isSplit) {
        allowUpdate_ = false;
        totalTime->SetText(time);  // the last refresh may be a step old
    }
    if (UIDrag* hud = UIDrag::Instance()) hud->DisplaySplit(node, time);
}

void UIDragSplits::Reset() {
    allowUpdate_ = allowSplitUpdate = false;
    startTime_ = timePenalty = 0;
    currentPosition_ = currentSplit = 0;
    for (const auto& label : {lead, position, leadLabel}) label->Set("");
}

// ---- Who leads

void UIDragSplits::Positions(float player, float competitor, float trackLength) {
    leadMetres_ = (player - competitor) * trackLength;
    const int now = player > competitor ? 1 : 2;
    if (player == competitor || std::exchange(currentPosition_, now) == now) return;
    position->SetColour(now == 1 ? firstPosGreen : Colour::White());
    Translate(*position, now == 1 ? "1st" : "2nd");
    PopUp(*position, 0.5f);
}

void UIDragSplits::UpdateLead() {
    if (!allowUpdate_) return;
    const int intLead = GameUnits::DistanceFromMetres(leadMetres_);
    lead->Set(intLead < 0 ? std::to_string(-intLead) : "[#00ff12]" + std::to_string(intLead));
    SetBrightness(*lead, intLead < 0 ? 1 : 1.5f);
}

// ---- Fading in and out

void UIDragSplits::Show(float delay) { ShowAfter(delay, true); }
void UIDragSplits::Hide(float delay) { ShowAfter(delay, false); }

// Uses a tween, since routines don't run while the panel is hidden.
void UIDragSplits::ShowAfter(float delay, bool shown) {
    ui::Animate(
        *this, 0.f, 1.f, {.delay = delay}, [](float) {},
        [this, shown] {
            SetVisibility(shown);
            for (const auto& time : {reaction, bestTime, totalTime}) time->Hide(!shown);
        });
}

void UIDragSplits::FadeIn(Label& label, float delay, float duration) {
    Show(delay);
    Fade(label, 0, 1, delay, duration);
}

void UIDragSplits::FadeOut(Label& label, float delay, float duration) {
    Fade(label, 1, 0, delay, duration, [panel = Ref(this)] {
        if (panel) panel->SetVisibility(false);
    });
}

void UIDragSplits::Describe(Type<UIDragSplits>& t) {
    t.Name("UIDragSplits").Base<Menu>();
    t.Field("bestTime", &UIDragSplits::bestTime);
    t.Field("totalTime", &UIDragSplits::totalTime);
    t.Field("reaction", &UIDragSplits::reaction);
    t.Field("position", &UIDragSplits::position);
    t.Field("lead", &UIDragSplits::lead);
    t.Field("leadLabel", &UIDragSplits::leadLabel);
}

// ---- The computer's times

void UIDragSplitsAI::CheckpointReached(const TrackNode& node, float time) {
    if (!node.isSplit && !node.isFinishLine) return;
    allowUpdate_ = node.isSplit;
    DisplaySplit(TimeHelperS::SSmmmDot(time));
}

void UIDragSplitsAI::DisplaySplit(std::string_view text) {
    GetObject().SetActive(true);
    splitAI->Hide(false);
    splitAI->SetText(text);
    PopUp(*splitAI, 0.5f);
    allowToUpdate = false;
    cooldown_.Cancel();
    if (allowUpdate_) cooldown_ = Delayed::Seconds(*this, kSplitHold, [this] { allowToUpdate = true; });
}

void UIDragSplitsAI::Describe(Type<UIDragSplitsAI>& t) {
    t.Name("UIDragSplitsAI").Base<Behaviour>();
    t.Field("splitAI", &UIDragSplitsAI::splitAI);
}

// ---- The board

UIDragTime* UIDragTime::Instance() { return Find::First<UIDragTime>(); }

void UIDragTime::OnAwake() {
    for (const auto& label : splits) label->Set("");
    for (const auto& label : {totalTime, bestTime})
        if (label) label->Set("");
    totalTimer = &Generator::Timers::CreateCountUp(TimerFormat::SSmm);
}

void UIDragTime::Drag(int time) { totalTimer->StartTimer(time, false); }

void UIDragTime::Describe(Type<UIDragTime>& t) {
    t.Name("UIDragTime").Base<Behaviour>();
    t.Field("splits", &UIDragTime::splits);
    t.Field("totalTime", &UIDragTime::totalTime);
    t.Field("bestTime", &UIDragTime::bestTime);
}

void UIDragState::Describe(Type<UIDragState>& t) { t.Name("UIDragState").Base<Behaviour>(); }

}  // namespace game
