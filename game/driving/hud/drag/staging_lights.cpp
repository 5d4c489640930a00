#include "game/driving/hud/drag/staging_lights.h"

#include <fmt/format.h>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/placement.h"
#include "engine/ui/tween.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/hud/drive_controls.h"
#include "game/framework/core/delayed.h"

using namespace engine;

namespace game {
namespace {

using Lights = StagingLights::Lights;

struct Step {
    Lights from;
    double wait;  // seconds
    Lights to;
};
constexpr Step kQuickSteps[] = {
    {Lights::None, 1, Lights::PreStage}, {Lights::PreStage, 0.3, Lights::Staged}, {Lights::Staged, 0.1, Lights::Ready},
    {Lights::Ready, 0.1, Lights::Set},   {Lights::Set, 0.1, Lights::Go},
};
constexpr Step kSlowSteps[] = {
    {Lights::Staged, 1.5, Lights::Ready}, {Lights::Ready, 1, Lights::Set}, {Lights::Set, 1, Lights::Go}};

constexpr float kReactionSeconds = 1.5f, kBlink = 0.1f;
constexpr float kRoar = 0.85f;  // how much the crowd is stirred when the trucks start

}  // namespace

// ---- StagingLights: what all trees have in common

void StagingLights::OnAwake() {
    Menu::OnAwake();
    PutOut();
}

void StagingLights::AddLightChangedDelegate(OnLightChanged handler) { onLightChanged_ = {std::move(handler)}; }
void StagingLights::AddMultipleLightChangedDelegate(OnLightChanged handler) {
    onLightChanged_.push_back(std::move(handler));
}

void StagingLights::Shine(Side side, Lights step, bool lit) {
    const Lamps& column = side == Side::Left ? leftLights : rightLights;
    if (std::size_t(step) < column.size()) column[std::size_t(step)]->Hide(!lit);
}

void StagingLights::Stage(Side side, Lights step) {
    if (std::exchange(stage_[std::size_t(side)], step) == step) return;
    lastStageEntered_ = Time::Now();
    Shine(side, step, true);
    if (step == Lights::Go) Crowd::Stir(kRoar);
    for (const OnLightChanged& handler : std::vector(onLightChanged_))  // a copy, because they may take themselves away
        if (handler) handler(side, step);
}

void StagingLights::StageBoth(Lights step) {
    Stage(Side::Left, step);
    Stage(Side::Right, step);
}

std::optional<Lights> StagingLights::SharedStage() const {
    return stage_[0] == stage_[1] ? std::optional(stage_[0]) : std::nullopt;
}

bool StagingLights::HasLasted(double seconds) const {
    return !lastStageEntered_ || Time::Reached(*lastStageEntered_ + seconds);
}

void StagingLights::PreStage(float delay) { Call(&StagingLights::PreStageDelayed, delay); }
void StagingLights::PreStageDelayed() {
    StageBoth(Lights::PreStage);
    startedStaging_ = Time::Now();
}

void StagingLights::Light(Lights step, bool lit) {
    Shine(Side::Left, step, lit);
    Shine(Side::Right, step, lit);
}

void StagingLights::PutOut() {
    for (int step = 0; step < int(Lights::None); step++) HideLight(Lights(step));
    stage_.fill(Lights::None);
    lastStageEntered_.reset();
}

void StagingLights::Describe(Type<StagingLights>& t) {
    t.Name("StagingLights").Base<Menu>();
    t.Field("leftLights", &StagingLights::leftLights);
    t.Field("rightLights", &StagingLights::rightLights);
}

// ---- UILights: the tree of races

void UILights::After(float delay, std::function<void()> action) {
    GetObject().SetActive(true);
    Delayed::Seconds(*this, delay, std::move(action));
}

void UILights::Show(float delay) {
    After(delay, [this] { SetShown(true); });
}
void UILights::Hide(float delay) {
    After(delay, [this] { SetShown(false); });
}
void UILights::SetShown(bool shown) {
    background->Hide(!shown);
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->Hud().SetVisible(DriveControl::Respawn, !shown);
    SetVisibility(shown);
}

void UILights::Drag(float delay) {
    After(delay, [this] { begin_ = true; });
}

void UILights::OnUpdate() {
    if (!begin_) return;
    for (const Step& step : kQuickSteps) {
        if (SharedStage() != step.from || !HasLasted(step.wait)) continue;
        HideLight(step.from);
        return StageBoth(step.to);
    }
}

void UILights::React(bool good) {
    reactionGood->Hide(!good);
    reactionBad->Hide(good);
    After(kReactionSeconds, [this] { HideReaction(); });
}
void UILights::HideReaction() {
    reactionGood->Hide(true);
    reactionBad->Hide(true);
}

void UILights::Flash(float time) {
    GetObject().SetActive(true);
    StartRoutine(FlashUntil(Time::Now() + time));
}
Task<> UILights::FlashUntil(double flashTime) {
    for (bool lit = true;; lit = !lit) {
        Light(Lights::Go, lit);
        if (Time::Reached(flashTime)) co_return;
        co_await GameSeconds(kBlink);
    }
}

void UILights::Reset() {
    StopRoutines();
    CancelCalls();
    HideReaction();
    begin_ = false;
    PutOut();
    background->Hide(true);
    SetVisibility(false);
}

void UILights::Describe(Type<UILights>& t) {
    t.Name("UILights").Base<StagingLights>();
    t.Field("reactionGood", &UILights::reactionGood);
    t.Field("reactionBad", &UILights::reactionBad);
    t.Field("background", &UILights::background);
}

// ---- UIDragLights: the slower tree

void UIDragLights::OnAwake() {
    StagingLights::OnAwake();
    if (const auto* placement = Get<ui::sprite::Placement>()) originalPosition_ = placement->offset;
}

void UIDragLights::Slide(float pixels, float duration, float delay) {
    auto* const placement = Get<ui::sprite::Placement>();
    if (!placement) return;
    ui::StopTweens(*this);
    ui::Animate(*this, originalPosition_, originalPosition_ + Vec3{pixels, 0, 0},
                {.seconds = duration, .ease = ui::Ease::Linear, .delay = delay}, [placement](Vec3 offset) {
                    placement->offset = offset;
                    placement->Apply();
                });
}

void UIDragLights::PreStageDelayed() {
    StagingLights::PreStageDelayed();
    ShowDescription(LightDescriptions::PreStage);
}

void UIDragLights::Staged(Side side) {
    if (StageOf(side) != Lights::PreStage) return;
    Stage(side, Lights::Staged);
    if (side != Side::Right) return;
    const float seconds = float(Time::Now() - startedStaging_);
    earntBhp = RoundToInt(seconds * 1000);
    descriptions.at(std::size_t(LightDescriptions::Staged))->Set(fmt::format("STAGED IN {:.3f}s", seconds));
    descriptions.at(std::size_t(LightDescriptions::BhpGained))->Set(fmt::format("+{} BHP!", earntBhp));
    ShowDescription(LightDescriptions::Staged);
    ShowDescription(LightDescriptions::BhpGained);
}

void UIDragLights::OnUpdate() {
    for (const Step& step : kSlowSteps) {
        if (SharedStage() != step.from || !HasLasted(step.wait)) continue;
        StageBoth(step.to);
        // + 1, since the bonus stands between these steps in LightDescriptions
        return ShowDescription(LightDescriptions(int(step.to) + 1));
    }
}

void UIDragLights::ShowDescription(LightDescriptions description) {
    ui::sprite::Label& caption = *descriptions.at(std::size_t(description));
    caption.Hide(false);
    const auto fade = [&caption](float alpha) { caption.SetColour(Colour::White().WithAlpha(alpha)); };
    ui::Sequence()
        .Then(ui::Bounce(caption.GetTransform(), Vec3::One() * 0.1f, {.seconds = 1, .delay = 0.1f}))
        .Then(ui::Animate(caption, 1.f, 0.f, {.seconds = 0.6f, .ease = ui::Ease::Linear, .delay = 0.1f}, fade,
                          [&caption, fade] {
                              caption.Hide(true);
                              fade(1);
                          }))
        .Start();
}

void UIDragLights::Describe(Type<UIDragLights>& t) {
    t.Name("UIDragLights").Base<StagingLights>();
    t.Field("descriptions", &UIDragLights::descriptions);
}

}  // namespace game
