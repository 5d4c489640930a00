#include "game/driving/failures/chassis/suspension_collapse_visual.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/chassis/suspension_failure.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void SuspensionCollapseVisual::Init(TruckRoot& car, int corner) {
    car_ = &car;
    wheel_ = SuspensionFailure::GetWheel(car, corner);
    corner_ = corner;
    // The truck aims and stretches the mount in each frame; the shocks on it are ours.
    if (const Transform* mount = SuspensionFailure::GetShock(car, corner))
        for (Transform* shock : mount->Children()) shocks_.push_back({shock, shock->LocalScale()});
}

void SuspensionCollapseVisual::SetStage(int stage, bool sim) {
    targetFraction_ = stage == 0 ? (sim ? 1.2f : 0.9f) : (sim ? 0.55f : 0.38f);
    targetCollapse_ = stage == 0 ? 0.22f : 0.02f;
    settle_ = stage == 0 ? 5 : 10;
    BreakawayPart::PlayBreakFx(ForcePoint());
}

void SuspensionCollapseVisual::SnapPin(bool sim) {
    if (std::exchange(pinSnapped_, true)) return;
    const Vec3 near = ForcePoint();
    std::vector<Renderer*> pins = TruckFailureUtility::SuspensionPins(car_->GetTransform());
    std::ranges::sort(pins, {}, [&](const Renderer* pin) { return Distance(pin->WorldBounds().centre, near); });
    pins.resize(std::min<std::size_t>(pins.size(), 2));

    Random& chance = Random::Shared();
    for (Renderer* pin : pins) {
        SceneObject& copy = TruckFailureUtility::CopyInPlace(pin->GetTransform(), "_ShearedPin");
        pins_.push_back({Hide(*pin), copy});
        const Vec3 impulse{SideOf(corner_) * chance.Range(0.35f, sim ? 1.5f : 0.9f), -chance.Range(0.15f, 0.6f),
                           chance.Range(-0.25f, 0.25f)};
        BreakawayPart::FallOff(copy.GetTransform(), car_->GetTransform().DirectionToWorld(impulse), 0.25f, 0);
    }
    BreakawayPart::PlayBreakFx(near);
}

Vec3 SuspensionCollapseVisual::ForcePoint() const { return (wheel_ ? wheel_->GetTransform() : GetTransform()).Position(); }

void SuspensionCollapseVisual::OnPhysics() {
    currentFraction_ = MoveTowards(currentFraction_, targetFraction_, settle_ * Time::Delta());
    Body* const chassis = car_ ? car_->chassis.Get() : nullptr;
    if (chassis && wheel_ && !wheel_->broken && wheel_->contact.onGroundDown)
        chassis->AddForceAt(car_->GetTransform().Up() * (-9.81f * chassis->Mass() * currentFraction_), ForcePoint());
}

void SuspensionCollapseVisual::OnLateUpdate() {
    currentCollapse_ = MoveTowards(currentCollapse_, targetCollapse_, settle_ * Time::Delta());
    Squash(currentCollapse_);
}

void SuspensionCollapseVisual::Squash(float length) const {
    for (const Shock& shock : shocks_)
        if (shock.shown) shock.shown->SetLocalScale(shock.baseScale * Vec3{1, 1, length});
}

void SuspensionCollapseVisual::OnDestroy() {
    Squash(1);
    pins_.clear();
}

void SuspensionCollapseVisual::Describe(Type<SuspensionCollapseVisual>& t) {
    t.Name("SuspensionCollapseVisual").Base<Behaviour>();
}

}  // namespace game
