// What a tick keeps of a truck, besides its poses.
#include <algorithm>

#include "game/driving/damage/damage_controller.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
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

int ReplayRecorder::DamageOf(const CarController& car) {
    return car.damageController ? std::max(0, RoundToInt(Clamp01(car.damageController->Total()) * ReplayTruck::DamageScale))
                                : 0;
}

void ReplayRecorder::SampleTruck(int truck, float now) {
    TruckSource& source = _trucks[truck];
    ReplayTruck& data = Recording->Trucks[truck];
    const CarController& car = *source.Car;
    const Drivetrain* const drivetrain = car.drivetrain.Get();
    data.Rpm.push_back(drivetrain ? uint16_t(std::clamp(RoundToInt(drivetrain->rpm), 0, 65535)) : 0);
    data.Speed.push_back(drivetrain ? drivetrain->velo : 0);
    data.Throttle.push_back(Byte(car.pedals.throttle));
    data.Brake.push_back(Byte(car.pedals.braking));
    uint8_t grounded = 0;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++) {
        const Wheel* const wheel = source.Wheels[corner].Get();
        data.WheelSpin[corner].push_back(wheel ? wheel->rotation : 0);
        data.WheelSteer[corner].push_back(wheel ? SteerAngle(*wheel) : 0);
        data.WheelDust[corner].push_back(wheel ? Byte(wheel->dustIntensity) : 0);
        if (wheel) grounded |= (wheel->broken ? 0x10 : wheel->onGroundDown) << corner;
    }
    data.Grounded.push_back(grounded);

    SampleScore(truck);
    if (std::exchange(source.LastRespawn, car.respawnTime) != car.respawnTime) AddEvent(ReplayEventType::Respawn, truck);
    if (source.DamageDirty && now - source.LastDamageSample >= DamageInterval) SampleDamage(truck, now);
    SampleFinish(truck);
}

void ReplayRecorder::SampleScore(int truck) {
    CarController& car = *_trucks[truck].Car;
    TrickMachine* const tricks = car.trickController.get();
    if (tricks != _trucks[truck].Tricks) ListenToTricks(truck, tricks);
    ReplayTruck& data = Recording->Trucks[truck];
    data.Score.Record(_tick, _score ? _score(car) : tricks ? tricks->Total : 0);
    data.Combo.Record(_tick, tricks ? tricks->Score * tricks->Multiplier : 0);
}

void ReplayRecorder::SampleDamage(int truck, float now) {
    TruckSource& source = _trucks[truck];
    source.DamageDirty = false;
    source.LastDamageSample = now;
    Recording->Trucks[truck].Damage.Record(_tick, DamageOf(*source.Car));
}

void ReplayRecorder::SampleFinish(int truck) {
    TruckSource& source = _trucks[truck];
    const RacingLine* const line = source.Car->inputController->dragRacingLine.Get();
    const bool finished = line && line->Finished;
    if (std::exchange(source.WasFinished, finished) || !finished || _tick == 0) return;
    source.FinishOrder = ++_finishCount;
    float& seconds = Recording->Trucks[truck].FinishTime;
    if (seconds > 0) return;
    for (int split : line->splits) seconds += line->nodes[split].checkpointSplitSpan;
}

void ReplayRecorder::SamplePositions() {
    _racers.clear();
    for (int truck = 0; truck < int(_trucks.size()); truck++) {
        CarController* const car = _trucks[truck].Car.Get();
        if (!car) continue;
        if (const int position = _position ? _position(*car) : 0; position > 0)
            Recording->Trucks[truck].Position.Record(_tick, position);
        if (!_position && _timed && car->inputController->dragRacingLine) _racers.push_back(truck);
    }
    if (_racers.size() < 2) return;
    std::ranges::sort(_racers, {}, [&](int truck) {
        const TruckSource& racer = _trucks[truck];
        return std::tuple(racer.FinishOrder ? racer.FinishOrder : INT32_MAX, -racer.Car->inputController->trackPercentage,
                          truck);
    });
    for (int position = 0; int truck : _racers) Recording->Trucks[truck].Position.Record(_tick, ++position);
}

}  // namespace game
