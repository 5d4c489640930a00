#include "game/driving/failures/wheels/brake_fade_failure.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/effects/smoke_fx.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr struct {
    float heat, torque;
    int puffs;
} kStages[] = {{1.7f, 0.15f, 9}, {3.25f, 0, 16}};

Subscription BrakeFadeFailure::Watch() {
    return coordinator_->wheelSampled.Add([this](Wheel& wheel) { OnWheelSample(wheel); });
}

void BrakeFadeFailure::OnWheelSample(const Wheel& wheel) {
    const int corner = CornerOf(wheel);
    if (corner < 0 || wheel.broken) return;
    const float braking = Clamp01(Truck().pedals.braking);
    const float speed = std::abs(wheel.angularVelocity) * std::max(wheel.radius, 0.1f);
    Brake& brake = brakes_[corner];
    if (braking > 0.1f && speed > 1.5f && wheel.contact.onGroundDown) {
        const float load = 0.75f + 0.75f * Ramp(wheel.CompressionLoad(), 0.5f, 4);
        brake.heat += Time::Delta() * braking * Ramp(speed, 1.5f, 12) * load * 4.5f * Fragility(corner);
    } else {
        brake.heat = std::max(brake.heat - Time::Delta() * (std::min(speed, 18.f) * 0.006f + 0.025f), 0.f);
    }
    const int next = latch_.StageOf(corner) + 1;
    if (next < int(std::size(kStages)) && brake.heat >= brake.jitter(0.85f, 1.12f) * kStages[next].heat) Raise(corner, next);
}

void BrakeFadeFailure::ApplyFailure(int param) {
    const auto [corner, stage] = Unpack(param);
    Wheel* const wheel = WheelAt(corner);
    if (!wheel || !latch_.TryEscalate(corner, stage)) return;
    wheel->damageBrakeTorqueScale = kStages[stage > 0].torque;

    Owned<SceneObject>& pivot = brakes_[corner].smoke;
    if (!pivot) {
        Transform& hub = wheel->GetTransform();
        const Vec3 inwards = Normalise(Truck().GetTransform().Position() - hub.Position());
        pivot = SceneObject::Create("BrakeSmokePivot_" + std::to_string(corner), &hub);
        pivot->GetTransform().SetPosition(hub.Position() + inwards * std::clamp(wheel->width * 0.35f, 0.12f, 0.4f));
        pivot->Add<MechanicalSmokeFx>().Init(MechanicalSmokeMode::Brake, Truck(), wheel, stage);
    }
    auto& smoke = *pivot->Get<MechanicalSmokeFx>();
    smoke.SetSeverity(stage);
    smoke.Burst(kStages[stage > 0].puffs);
}

void BrakeFadeFailure::Mend() {
    for (int corner = 0; corner < kCorners; corner++)
        if (Wheel* wheel = WheelAt(corner)) wheel->damageBrakeTorqueScale = 1;
    brakes_ = {};
}

}  // namespace game
