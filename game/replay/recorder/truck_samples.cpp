// What the recorder keeps of a truck in each tick, besides its poses.
#include <algorithm>

#include "game/driving/damage/damage_controller.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/replay/recorder/replay_recorder.h"

using namespace engine;

namespace game {

static uint8_t Byte(float share) { return uint8_t(std::clamp(RoundToInt(share * 255), 0, 255)); }

static float SteerAngle(const Wheel& wheel) {
    if (!wheel.ModelTransform()) return 0;
    const Vec3 axle = wheel.ModelTransform()->LocalRotation() * Vec3::Right();
    return std::atan2(-axle.z, axle.x) / kRadians;
}

int ReplayRecorder::DamageOf(const TruckRoot& car) {
    return car.damageController ? std::max(0, RoundToInt(Clamp01(car.damageController->Total()) * ReplayTruck::DamageScale))
                                : 0;
}

void ReplayRecorder::SampleTruck(int truck, float now) {
    TruckSource& source = trucks_[truck];
    ReplayTruck& data = recording->trucks[truck];
    const TruckRoot& car = *source.car;
    const Drivetrain* const drivetrain = car.drivetrain.Get();
    data.rpm.push_back(drivetrain ? uint16_t(std::clamp(RoundToInt(drivetrain->rpm), 0, 65535)) : 0);
    data.speed.push_back(drivetrain ? drivetrain->velo : 0);
    data.throttle.push_back(Byte(car.pedals.throttle));
    data.brake.push_back(Byte(car.pedals.braking));
    uint8_t grounded = 0;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++) {
        const Wheel* const wheel = source.wheels[corner].Get();
        data.wheelSpin[corner].push_back(wheel ? wheel->rotation : 0);
        data.wheelSteer[corner].push_back(wheel ? SteerAngle(*wheel) : 0);
        data.wheelDust[corner].push_back(wheel ? Byte(wheel->contact.dustIntensity) : 0);
        if (wheel) grounded |= (wheel->broken ? 0x10 : wheel->contact.onGroundDown) << corner;
    }
    data.grounded.push_back(grounded);

    SampleScore(truck);
    if (std::exchange(source.lastRespawn, car.respawnTime) != car.respawnTime) AddEvent(ReplayEventType::Respawn, truck);
    if (source.damageDirty && now - source.lastDamageSample >= DamageInterval) SampleDamage(truck, now);
    SampleFinish(truck);
}

void ReplayRecorder::SampleScore(int truck) {
    TruckRoot& car = *trucks_[truck].car;
    TrickMachine* const tricks = car.trickController.get();
    if (tricks != trucks_[truck].tricks) ListenToTricks(truck, tricks);
    ReplayTruck& data = recording->trucks[truck];
    if (const auto score = score_ ? score_(car) : tricks ? tricks->total : 0) data.score.Record(tick_, *score);
    data.combo.Record(tick_, tricks ? tricks->score * tricks->multiplier : 0);
}

void ReplayRecorder::SampleDamage(int truck, float now) {
    TruckSource& source = trucks_[truck];
    source.damageDirty = false;
    source.lastDamageSample = now;
    recording->trucks[truck].damage.Record(tick_, DamageOf(*source.car));
}

void ReplayRecorder::SampleFinish(int truck) {
    TruckSource& source = trucks_[truck];
    const RacingLine* const line = source.car->inputController->dragRacingLine.Get();
    const bool finished = line && line->finished;
    if (std::exchange(source.wasFinished, finished) || !finished || tick_ == 0) return;
    source.finishOrder = ++finishCount_;
    float& seconds = recording->trucks[truck].finishTime;
    if (seconds > 0) return;
    for (int split : line->splits) seconds += line->nodes[split].checkpointSplitSpan;
}

void ReplayRecorder::SamplePositions() {
    racers_.clear();
    for (int truck = 0; truck < int(trucks_.size()); truck++) {
        TruckRoot* const car = trucks_[truck].car.Get();
        if (!car) continue;
        if (const int position = position_ ? position_(*car) : 0; position > 0)
            recording->trucks[truck].position.Record(tick_, position);
        if (!position_ && timed_ && car->inputController->dragRacingLine) racers_.push_back(truck);
    }
    if (racers_.size() < 2) return;
    std::ranges::sort(racers_, {}, [&](int truck) {
        const TruckSource& racer = trucks_[truck];
        return std::tuple(racer.finishOrder ? racer.finishOrder : INT32_MAX, -racer.car->inputController->trackPercentage,
                          truck);
    });
    for (int position = 0; int truck : racers_) recording->trucks[truck].position.Record(tick_, ++position);
}

}  // namespace game
