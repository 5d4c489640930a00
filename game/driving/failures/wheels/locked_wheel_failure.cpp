#include "game/driving/failures/wheels/locked_wheel_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/wheel_scrape_sparks.h"
#include "game/driving/failures/wheels/dangling_wheel.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr std::array<float, 3> LoadSpectacle{7, 12, 18}, LoadSim{4, 8, 12};  // the load at which each stage begins
static constexpr double kBetweenStages = 1.25;                                      // seconds

// ---- Strain

Subscription LockedWheelFailure::Watch() {
    return coordinator_->wheelSampled.Add([this](Wheel& wheel) { OnWheelSample(wheel); });
}

void LockedWheelFailure::OnImpact(const TruckImpact& impact) {
    if (impact.power < 2 || !LiveWheel(impact.wheelIndex)) return;
    float load = impact.power * (impact.wheelIndex < 2 ? 1 : 0.5f) * (1 + 2.25f * impact.offAxisLoad);
    if (impact.landing && impact.steer > 0.3f) load *= 1 + 2 * impact.steer;
    if (OnWall(impact)) load *= 1.25f + 1.75f * impact.steer + 1.5f * Ramp(impact.lateral, 1.5f, 9);
    AccumulateLoad(impact.wheelIndex, load);
}

void LockedWheelFailure::OnWheelSample(const Wheel& wheel) {
    const float steering = std::abs(wheel.steering);
    if (steering <= 0.55f || std::abs(wheel.contact.slipAngle) <= Tuned(9.f, 6.f) || wheel.broken) return;
    const int corner = CornerOf(wheel);
    if ((corner == 0 || corner == 1) && Truck().back && Length(Truck().back->Velocity()) >= 5)
        AccumulateLoad(corner, Tuned(4.f, 7.f) * steering * Time::Delta());
}

void LockedWheelFailure::AccumulateLoad(int corner, float amount) {
    if (corner < 2 && latch_.StageOf(1 - corner) >= 1)
        // Once one front wheel is locked, the other one locks later, so that the truck can mostly still steer
        amount *= 0.6f;
    Hub& hub = hubs_[corner];
    hub.load += std::min(amount * Fragility(corner), Tuned(8.f, 10.f));
    const int next = latch_.StageOf(corner) + 1;
    if (next > 2 || hub.load < Tuned(LoadSpectacle, LoadSim)[next] * hub.jitter() || !Time::Reached(hub.nextEscalate))
        return;
    hub.nextEscalate = Time::Now() + kBetweenStages;
    hub.jitter.Forget();
    Raise(corner, next);
}

// ---- Effects

void LockedWheelFailure::ApplyFailure(int param) {
    const auto [corner, stage] = Unpack(param);
    if (!WheelAt(corner) || !latch_.TryEscalate(corner, stage) || !LiveWheel(corner)) return;
    coordinator_->SetSteerFactor(Id(), corner, stage == 0 ? Tuned(0.4f, 0.28f) : 0);
    coordinator_->SetGripFactor(Id(), corner, stage < 2 ? Tuned(0.86f, 0.8f) : Tuned(0.32f, 0.22f));
    if (stage < 2) Bend(corner, *WheelAt(corner), stage);
    else if (!hubs_[corner].dragging) Seize(corner, *WheelAt(corner));
}

void LockedWheelFailure::Bend(int corner, Wheel& wheel, int stage) {
    if (!wheel.tireModel) return;
    Owned<LockedWheelBendVisual>& bend = hubs_[corner].bend;
    if (!bend) {
        bend = wheel.tireModel->Add<LockedWheelBendVisual>();
        bend->Init(wheel, -SideOf(corner));
        if (!LongAgo::Is()) SoundManager::PlayRandomMetalHitSmall(wheel.GetTransform().Position());
    }
    bend->SetStage(stage, Tuned(false, true));
}

void LockedWheelFailure::Seize(int corner, Wheel& wheel) {
    Hub& hub = hubs_[corner];
    hub.bend = {};
    wheel.damageDustIntensity = 1;
    wheel.damageHandbrake = 0.7f * Tuned(0.32f, 0.5f);
    hub.dragging = Undo([held = Ref(&wheel)] {
        if (held) held->damageDustIntensity = held->damageHandbrake = 0;
    });
    if (wheel.tireModel) {
        hub.hinge = wheel.tireModel->Add<SeizedWheelHinge>();
        hub.hinge->Init(wheel, -SideOf(corner) * Tuned(16.f, 26.f),
                        Random::Shared().Range(Tuned(8.f, 5.f), Tuned(20.f, 12.f)),
                        [this, corner] { hubs_[corner].tornOff = TearOffDangling(*coordinator_, corner); });
    }
    hub.scrape = WheelScrapeSparks::Create("LockedWheelScrape", wheel.GetTransform(),
                                           {.radius = wheel.radius, .dustScale = 6, .gate = &wheel});
    BreakawayPart::PlayBreakFx(wheel.GetTransform().Position());
}

void LockedWheelFailure::OnWheelRemoved(int corner) {
    if (!IsCorner(corner)) return;
    Hub& hub = hubs_[corner];
    hub.bend = {};
    hub.hinge = {};
    hub.scrape = {};
    hub.dragging = {};
}

}  // namespace game
