// Jumps, narrow escapes, and what is hit on the way.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "game/data/store/game_units.h"
#include "game/driving/input/input_base.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

TrickAir::TrickAir() : Trick("AIR", GameUnits::DistanceLabel()) {}
TrickBigAir::TrickBigAir() : Trick("BIG AIR", GameUnits::DistanceLabel()) {}

void TrickAir::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const auto scores = [&](int index) { return machine.Tricks[index]->Phase >= TrickPhase::Activated; };
    if (!machine.AllWheelsOffGround || machine.OnGroundBody || scores(kSlapWheelieTrick) || scores(kWheelieJumpTrick)) {
        if (Phase == TrickPhase::Tricking) {
            PositionEnded = machine.PlayerPosition;
            MeasureJump();
        }
        return End(machine);
    }
    const float distance = Distance(PositionStarted, machine.PlayerPosition);
    const auto score = [&](float points) {
        SetDistanceStat(distance);
        Score += float(RoundToInt(points));
        machine.Tricking(*this, float(RoundToInt(points)));
    };
    if (Phase == TrickPhase::None) {
        Begin(machine);
    } else if (Phase == TrickPhase::PreActivated) {
        if (Lasts(settings.airActivateTime) || distance > settings.airActivateDistance)
            ChangePhase(machine, TrickPhase::Activated, false);
    } else if (Phase == TrickPhase::Activated) {
        score(settings.airInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        score(distance * settings.airDistanceMulti);
        ReportBeyond(200, distance, "200AIR");
    }
}

void TrickBigAir::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const Vec3 here = machine.PlayerPosition;
    if (machine.AllWheelsOffGround) {
        if (!std::exchange(airborne, true)) launchPos = here, maxHeight = 0;
        maxHeight = std::max(maxHeight, here.y - launchPos.y);
        lastAirTime = Time::Now();
        return;
    }
    if (!airborne || !Since(lastAirTime, 0.05f)) return;
    const float distance = Length(Vec3{here.x - launchPos.x, 0, here.z - launchPos.z});
    if (maxHeight >= settings.bigAirMinHeight && distance >= settings.bigAirMinDistance) {
        SetDistanceStat(maxHeight);
        ChangePhase(machine, TrickPhase::Activated);
        machine.Tricking(*this, settings.bigAirInitialScore + maxHeight * settings.bigAirHeightMulti +
                                    distance * settings.bigAirDistanceMulti);
        ChangePhase(machine, TrickPhase::Tricking);
        ChangePhase(machine, TrickPhase::None);
    }
    airborne = false;
    maxHeight = 0;
}

// ---- Save

void TrickSave::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const CarController& truck = machine.Player;
    if (truck.isCyclone || truck.isLastResort) return Reset(machine);

    const float roll = std::abs(Folded(truck.zAngle)), pitch = std::abs(Folded(truck.xAngle)), speed = machine.Speed();
    if (!inDanger) {
        const bool tips = roll > settings.saveDangerRoll || pitch > settings.saveDangerPitch;
        inDanger = tips && Length(truck.chassis->Spin()) > settings.saveOutOfControlAngVel && speed > settings.saveMinSpeed;
        if (!inDanger) return;
        dangerStart = Time::Now();
        maxRoll = roll, maxPitch = pitch;
        bodyTouched = steerUsed = throttleUsed = false;
        ChangePhase(machine, TrickPhase::PreActivated);
        return;
    }
    maxRoll = std::max(maxRoll, roll), maxPitch = std::max(maxPitch, pitch);
    bodyTouched |= machine.OnGroundBody;
    steerUsed |= std::abs(truck.pedals.steering) > settings.saveActiveSteer;
    throttleUsed |= std::abs(truck.pedals.throttle) > settings.saveActiveThrottle;
    if (speed < 0.3f * settings.saveMinSpeed || Since(dangerStart, settings.saveMaxDanger)) return Reset(machine);

    const bool safe = roll < settings.saveSafeRoll && pitch < settings.saveSafePitch;
    if (safe && machine.OnGroundWheels >= 3 && !machine.OnGroundBody) Judge(machine, speed);
}

void TrickSave::Judge(TrickMachine& machine, float speed) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool wasClose = maxRoll > settings.saveCommitRoll || maxPitch > settings.saveCommitPitch;
    if (!Since(dangerStart, settings.saveMinDanger) || !wasClose || speed <= settings.saveMinExitSpeed || !steerUsed ||
        !throttleUsed)
        return;
    const int angle = RoundToInt(std::max(maxRoll, maxPitch));
    const float points = settings.saveInitialScore + settings.saveAngleMulti * float(angle);
    Name = bodyTouched ? "SAVE" : "PERFECT SAVE";
    Stat = std::to_string(angle) + "°";
    ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, bodyTouched ? points : points * float(settings.savePerfectMulti));
    ChangePhase(machine, TrickPhase::Tricking);
    Reset(machine);
}

void TrickSave::Reset(TrickMachine& machine) {
    inDanger = bodyTouched = steerUsed = throttleUsed = false;
    maxRoll = maxPitch = 0;
    if (Active()) ChangePhase(machine, TrickPhase::None);
}

// ---- Transfer

void TrickTransfer::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = Folded(machine.Player.xAngle);  // the nose is up below 0
    const bool rolls = machine.Speed() >= settings.transferMinSpeed && !machine.OnGroundBody;
    const bool allDown = machine.OnGroundWheels == 4;
    const bool rearDown = machine.OnGroundRL && machine.OnGroundRR && machine.OnGroundWheels == 2;
    const bool up = rolls && allDown && pitch <= -settings.transferInclineAngleMin;
    const bool down = rolls && (allDown || rearDown) && pitch >= settings.transferDeclineAngleMin;
    const bool flat = allDown && std::abs(pitch) <= settings.transferFlatAngleMax;

    switch (stage) {
        case Stage::Idle:
            if (up) stage = Stage::OnIncline;
            break;
        case Stage::OnIncline:
            if (flat) stage = Stage::Idle;
            else if (machine.AllWheelsOffGround) stage = Stage::OverPeak, airStartTime = Time::Now();
            else if (down) FireTransfer(machine);
            break;
        case Stage::OverPeak:
            if (Since(airStartTime, settings.transferMaxAirTime) || (flat && !down)) stage = Stage::Idle;
            else if (down) FireTransfer(machine);
            break;
        case Stage::OnDecline:
            if (!down) stage = Stage::Idle;
            break;
    }
}

void TrickTransfer::FireTransfer(TrickMachine& machine) {
    stage = Stage::OnDecline;
    ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, TrickSettings::Instance().transferInitialScore);
    ChangePhase(machine, TrickPhase::Tricking);
    ChangePhase(machine, TrickPhase::None);
}

// ---- Destruction

void TrickDamage::Set(TrickMachine& machine, float damage, int reporter) {
    const TrickSettings& settings = TrickSettings::Instance();
    for (const Recent& hit : recent)
        if (hit.id == reporter && !Since(hit.time, settings.damageColliderCooldownTime)) return;
    if (Since(lastCollision, settings.damageConsecutiveTime)) ChangePhase(machine, TrickPhase::None);
    lastCollision = Time::Now();
    recent[recentIndex] = {reporter, lastCollision};
    recentIndex = (recentIndex + 1) % RECENT_HIT_SLOTS;
    Stat = std::to_string(RoundToInt(damage));
    machine.BiggestDamage = std::max(machine.BiggestDamage, damage);
    if (Phase != TrickPhase::Activated) ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, settings.damageMultiplier * damage);
}

}  // namespace game
