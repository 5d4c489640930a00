#include "game/screens/customisation/exhaust_effects.h"

#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/effects/exhaust.h"
#include "game/editor/inspector/attributes.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr float kYaw = 30, kPitch = 10;  // degrees from which the exhaust is seen from the side
static constexpr float kClose = 3.8f, kWhole = 5.1f;

static LanguageKey PreviewLabel() { return {"preview_label", "PREVIEW"}; }

// ---- Flames

void Reward_ExhaustFlames::OnAwake() {
    TruckEngine* const own = Get<TruckEngine>(Where::Above);
    if (!own) return;
    own->onEngineRev.Add(this, &Reward_ExhaustFlames::TriggerFlamesParticles);
    own->onGearShift.Add(this, &Reward_ExhaustFlames::TriggerFlamesParticles);
}

void Reward_ExhaustFlames::ApplyPropertyChanges() {
    for (const ExhaustFlame* flame : GetAll<ExhaustFlame>(Where::Below))
        flame->SetFlameColors(baseFlameColor, outerFlameColor);
    if (ChangeReason() != ApplyChangeReason::DataLoaded) TriggerFlamesParticles();
}

void Reward_ExhaustFlames::TriggerFlamesParticles() {
    // looked for once a second: engines rev more often than that, and a truck has hundreds of objects
    if (Time::Reached(nextLook_)) {
        nextLook_ = Time::Now() + 1;
        flames_.clear();
        for (ExhaustFlame* flame : GetAll<ExhaustFlame>(Where::Below)) flames_.push_back(flame);
    }
    for (const Ref<ExhaustFlame>& flame : flames_)
        if (flame && flame->GetObject().ActiveInHierarchy()) flame->FireVFX();
}

void Reward_ExhaustFlames::PreviewFlames() {
    previewRoutine_.Stop();
    previewRoutine_ = StartRoutine(Preview());
}

Task<> Reward_ExhaustFlames::Preview() {
    FocusCameraExhaust(true);
    for (int i = 0; i < 5; i++) {
        TriggerFlamesParticles();
        co_await GameSeconds(0.5);
    }
    co_await GameSeconds(2);
    FocusCameraExhaust(false);
}

void Reward_ExhaustFlames::FocusCamera() { FocusCameraExhaust(true); }

void Reward_ExhaustFlames::FocusCameraExhaust(bool close) {
    const ExhaustFlame* const pipe = close ? Get<ExhaustFlame>(Where::Below) : nullptr;
    if (pipe) ChangeCameraMode(pipe->GetTransform(), {kYaw, kPitch, kClose});
    else ShowTruck({kYaw, kPitch, kWhole});
}

void Reward_ExhaustFlames::CreateRows(RowParent rows) {
    const ColorOptions watched{.onShowHidePopup = [this](bool shown) { FocusCameraExhaust(shown); }};
    ColorProperty(*this, "Base Color", "m_baseFlameColor", rows, watched);
    ColorProperty(*this, "Outer Color", "m_outerFlameColor", rows, watched);
    Button(*this, "PreviewFlames", PreviewLabel(), rows);
}

void Reward_ExhaustFlames::Describe(Type<Reward_ExhaustFlames>& t) {
    using T = Reward_ExhaustFlames;
    t.Name("Reward_ExhaustFlames").Base<SocialTruckReward>().With(InspectableGroupingAttribute{"exhaust_effects"});
    t.Field("m_outerFlameColor", &T::outerFlameColor).With(Saveable{"exhaustOuterFlameColor"});
    t.Field("m_baseFlameColor", &T::baseFlameColor).With(Saveable{"exhaustBaseFlameColor"});
    t.Method("PreviewFlames", &T::PreviewFlames);
}

// ---- Smoke

void Reward_ExhaustSmoke::ApplyPropertyChanges() {
    for (ExhaustSmoke* smoke : GetAll<ExhaustSmoke>(Where::Below)) smoke->SetSmokeColor(smokeColor);
}

void Reward_ExhaustSmoke::TriggerSmokeParticles() {
    for (ExhaustSmoke* smoke : GetAll<ExhaustSmoke>(Where::Below)) smoke->EmitBoost(1, 0.5f);
}

void Reward_ExhaustSmoke::PreviewSmoke() {
    previewRoutine_.Stop();
    previewRoutine_ = StartRoutine(Preview());
}

Task<> Reward_ExhaustSmoke::Preview() {
    FocusCameraExhaust(true);
    for (int i = 0; i < 10; i++) {
        TriggerSmokeParticles();
        co_await GameSeconds(0.15);
    }
    co_await GameSeconds(4);
    FocusCameraExhaust(false);
}

void Reward_ExhaustSmoke::FocusCamera() { FocusCameraExhaust(true); }

void Reward_ExhaustSmoke::FocusCameraExhaust(bool close) {
    const ExhaustSmoke* const pipe = close ? Get<ExhaustSmoke>(Where::Below) : nullptr;
    if (pipe) ChangeCameraMode(pipe->SmokeOrigin(), {kYaw, kPitch, kClose});
    else ShowTruck({kYaw, kPitch, kWhole});
}

void Reward_ExhaustSmoke::CreateRows(RowParent rows) {
    ColorProperty(*this, "Smoke Color", "m_smokeColor", rows,
                  // shows a puff in the new colour
                  {.onValueChange = [this] { ApplyPropertyChanges(), TriggerSmokeParticles(); },
                   .onShowHidePopup = [this](bool shown) { FocusCameraExhaust(shown); }});
    Button(*this, "PreviewSmoke", PreviewLabel(), rows);
}

void Reward_ExhaustSmoke::Describe(Type<Reward_ExhaustSmoke>& t) {
    using T = Reward_ExhaustSmoke;
    t.Name("Reward_ExhaustSmoke").Base<TruckReward>().With(InspectableGroupingAttribute{"exhaust_effects"});
    t.Field("m_smokeColor", &T::smokeColor).With(Saveable{"exhaustSmokeColor"});
    t.Method("PreviewSmoke", &T::PreviewSmoke);
}

}  // namespace game
