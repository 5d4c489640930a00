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
    if (seconds <= 0 || !_wheel) return;
    _sway.Step(_wheel->GetTransform(), seconds);
    _sway.angles = {std::clamp(_sway.angles.x, -MaxSway, MaxSway), std::clamp(_sway.angles.y, -MaxSway, MaxSway)};

    const float spin = Spin();
    _flopPhase += seconds * (std::min(spin, 25.f) * 0.4f + 2.5f);
    const float flop = Clamp01(spin * 0.125f + 0.15f) * std::sin(_flopPhase) * IdleFlop;
    const float bob = std::min(spin / 9 + 0.3f, 1.f) * _wheel->radius * std::sin(0.82f * _flopPhase + 0.7f) * 0.075f;
    Show({{_sway.angles.x + flop, 0.6f * flop, _sway.angles.y}, bob});
    _wheel->damageRaycastOffset = bob;
}

void LooseWheelWobble::OnDestroy() {
    TyreMover::OnDestroy();
    if (_wheel) _wheel->damageRaycastOffset = 0;
}

void LooseWheelWobble::Describe(Type<LooseWheelWobble>& t) { t.Name("LooseWheelWobble").Base<TyreMover>(); }

}  // namespace game
