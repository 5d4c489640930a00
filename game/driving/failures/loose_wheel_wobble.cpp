#include "game/driving/failures/loose_wheel_wobble.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float MaxSway = 12, IdleFlop = 4;  // degrees

void LooseWheelWobble::OnLateUpdate() {
    const float seconds = std::min(Time::Delta(), 0.05f);
    if (seconds <= 0 || !wheel_) return;
    sway_.Step(wheel_->GetTransform(), seconds);
    sway_.angles = {std::clamp(sway_.angles.x, -MaxSway, MaxSway), std::clamp(sway_.angles.y, -MaxSway, MaxSway)};

    const float spin = Spin();
    flopPhase_ += seconds * (std::min(spin, 25.f) * 0.4f + 2.5f);
    const float flop = Clamp01(spin * 0.125f + 0.15f) * std::sin(flopPhase_) * IdleFlop;
    const float bob = std::min(spin / 9 + 0.3f, 1.f) * wheel_->radius * std::sin(0.82f * flopPhase_ + 0.7f) * 0.075f;
    Show({{sway_.angles.x + flop, 0.6f * flop, sway_.angles.y}, bob});
    wheel_->damageRaycastOffset = bob;
}

void LooseWheelWobble::OnDestroy() {
    TyreMover::OnDestroy();
    if (wheel_) wheel_->damageRaycastOffset = 0;
}

void LooseWheelWobble::Describe(Type<LooseWheelWobble>& t) { t.Name("LooseWheelWobble").Base<TyreMover>(); }

}  // namespace game
