#include "game/driving/failures/failure_module.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

bool StageLatch::TryEscalate(int point, int stage) {
    if (StageOf(point) >= stage) return false;
    const auto held = std::ranges::find(stage_, point, &TruckFailureParam::Point);
    (held != stage_.end() ? *held : stage_.emplace_back()) = TruckFailureParam::Pack(point, stage);
    return true;
}

int StageLatch::StageOf(int point) const {
    const auto held = std::ranges::find(stage_, point, &TruckFailureParam::Point);
    return held != stage_.end() ? TruckFailureParam::Stage(*held) : -1;
}

void StageLatch::Remove(int point) {
    std::erase_if(stage_, [&](int param) { return TruckFailureParam::Point(param) == point; });
}

void FailureModule::Initialise(DamageController& coordinator) {
    coordinator_ = &coordinator;
    samples_ = Watch();
}

void FailureModule::ResetState() {
    Mend();
    coordinator_->ClearAxleSag(id_);
    latch_.Clear();
}

bool FailureModule::Raise(int point, int stage, bool bypassRarity) const {
    return coordinator_->TryRaiseFailure(id_, TruckFailureParam::Pack(point, stage), bypassRarity);
}

Drivetrain* FailureModule::Drive() const { return Truck().drivetrain.Get(); }

Wheel* FailureModule::WheelAt(int corner) const {
    return IsCorner(corner) && corner < int(coordinator_->wheels.size()) ? coordinator_->wheels[corner].Get() : nullptr;
}

Wheel* FailureModule::LiveWheel(int corner) const {
    Wheel* const wheel = WheelAt(corner);
    return wheel && !wheel->broken ? wheel : nullptr;
}

int FailureModule::CornerOf(const Wheel& wheel) const {
    for (int corner = 0; corner < kCorners; corner++)
        if (WheelAt(corner) == &wheel) return corner;
    return -1;
}

bool FailureModule::OnWall(const TruckImpact& impact) { return Layers::Instance().wall >> (impact.layer & 31) & 1; }

float FailureModule::JointLoad(const TruckSuspensionLoad& load) {
    const float weight = load.wheel && load.wheel->body ? load.wheel->body->Mass() * Length(Physics::Gravity()) : 0;
    return weight > 1 ? load.jointForce / weight : 0;
}

}  // namespace game
