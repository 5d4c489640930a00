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
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

TrickAir::TrickAir() : Trick("AIR", GameUnits::DistanceLabel()) {}
TrickBigAir::TrickBigAir() : Trick("BIG AIR", GameUnits::DistanceLabel()) {}

void TrickAir::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const auto scores = [&](int index) { return machine.tricks[index]->phase >= TrickPhase::Activated; };
    if (!machine.allWheelsOffGround || machine.onGroundBody || scores(kSlapWheelieTrick) || scores(kWheelieJumpTrick)) {
        if (phase == TrickPhase::Tricking) EndJump(machine);
        return End(machine);
    }
    const float distance = Distance(positionStarted, machine.playerPosition);
    const auto score = [&](float points) {
        SetDistanceStat(distance);
        this->score += float(RoundToInt(points));
        machine.Tricking(*this, float(RoundToInt(points)));
    };
    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.airActivateTime) || distance > settings.airActivateDistance)
            ChangePhase(machine, TrickPhase::Activated, false);
    } else if (phase == TrickPhase::Activated) {
        score(settings.airInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        score(distance * settings.airDistanceMulti);
        ReportBeyond(machine, 200, distance, "200AIR");
    }
}

void TrickBigAir::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool flies = machine.allWheelsOffGround, lands = std::exchange(airborne_, flies) && !flies;
    const Vec3 way = machine.playerPosition - machine.tookOffAt;
    const float distance = Length(Vec3{way.x, 0, way.z}), height = machine.flightHeight;
    if (!lands || height < settings.bigAirMinHeight || distance < settings.bigAirMinDistance) return;
    SetDistanceStat(height);
    ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(
        *this, settings.bigAirInitialScore + height * settings.bigAirHeightMulti + distance * settings.bigAirDistanceMulti);
    ChangePhase(machine, TrickPhase::Tricking);
    ChangePhase(machine, TrickPhase::None);
}

// ---- Save

void TrickSave::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const TruckRoot& truck = machine.player;
    if (truck.isCyclone || truck.isLastResort) return Reset(machine);

    const float roll = std::abs(Folded(truck.zAngle)), pitch = std::abs(Folded(truck.xAngle)), speed = machine.Speed();
    if (!inDanger_) {
        const bool tips = roll > settings.saveDangerRoll || pitch > settings.saveDangerPitch;
        inDanger_ = tips && Length(truck.chassis->Spin()) > settings.saveOutOfControlAngVel && speed > settings.saveMinSpeed;
        if (!inDanger_) return;
        dangerStart_ = Time::Now();
        maxRoll_ = roll, maxPitch_ = pitch;
        bodyTouched_ = steerUsed_ = throttleUsed_ = false;
        ChangePhase(machine, TrickPhase::PreActivated);
        return;
    }
    maxRoll_ = std::max(maxRoll_, roll), maxPitch_ = std::max(maxPitch_, pitch);
    bodyTouched_ |= machine.onGroundBody;
    steerUsed_ |= std::abs(truck.pedals.steering) > settings.saveActiveSteer;
    throttleUsed_ |= std::abs(truck.pedals.throttle) > settings.saveActiveThrottle;
    if (speed < 0.3f * settings.saveMinSpeed || Since(dangerStart_, settings.saveMaxDanger)) return Reset(machine);

    const bool safe = roll < settings.saveSafeRoll && pitch < settings.saveSafePitch;
    if (safe && machine.onGroundWheels >= 3 && !machine.onGroundBody) Judge(machine, speed);
}

void TrickSave::Judge(TrickMachine& machine, float speed) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool wasClose = maxRoll_ > settings.saveCommitRoll || maxPitch_ > settings.saveCommitPitch;
    if (!Since(dangerStart_, settings.saveMinDanger) || !wasClose || speed <= settings.saveMinExitSpeed || !steerUsed_ ||
        !throttleUsed_)
        return;
    const int angle = RoundToInt(std::max(maxRoll_, maxPitch_));
    const float points = settings.saveInitialScore + settings.saveAngleMulti * float(angle);
    name = bodyTouched_ ? "SAVE" : "PERFECT SAVE";
    stat = std::to_string(angle) + "°";
    ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, bodyTouched_ ? points : points * float(settings.savePerfectMulti));
    ChangePhase(machine, TrickPhase::Tricking);
    Reset(machine);
}

void TrickSave::Reset(TrickMachine& machine) {
    inDanger_ = bodyTouched_ = steerUsed_ = throttleUsed_ = false;
    maxRoll_ = maxPitch_ = 0;
    if (Active()) ChangePhase(machine, TrickPhase::None);
}

// ---- Transfer

void TrickTransfer::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = Folded(machine.player.xAngle);  // below 0: the nose points up
    const bool rolls = machine.Speed() >= settings.transferMinSpeed && !machine.onGroundBody;
    const bool allDown = machine.onGroundWheels == 4;
    const bool rearDown = machine.onGroundRL && machine.onGroundRR && machine.onGroundWheels == 2;
    const bool up = rolls && allDown && pitch <= -settings.transferInclineAngleMin;
    const bool down = rolls && (allDown || rearDown) && pitch >= settings.transferDeclineAngleMin;
    const bool flat = allDown && std::abs(pitch) <= settings.transferFlatAngleMax;

    switch (stage_) {
        case Stage::Idle:
            if (up) stage_ = Stage::OnIncline;
            break;
        case Stage::OnIncline:
            if (flat) stage_ = Stage::Idle;
            else if (machine.allWheelsOffGround) stage_ = Stage::OverPeak, airStartTime_ = Time::Now();
            else if (down) FireTransfer(machine);
            break;
        case Stage::OverPeak:
            if (Since(airStartTime_, settings.transferMaxAirTime) || (flat && !down)) stage_ = Stage::Idle;
            else if (down) FireTransfer(machine);
            break;
        case Stage::OnDecline:
            if (!down) stage_ = Stage::Idle;
            break;
    }
}

void TrickTransfer::FireTransfer(TrickMachine& machine) {
    stage_ = Stage::OnDecline;
    ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, TrickSettings::Instance().transferInitialScore);
    ChangePhase(machine, TrickPhase::Tricking);
    ChangePhase(machine, TrickPhase::None);
}

// ---- Destruction

void TrickDamage::Set(TrickMachine& machine, float damage, int reporter) {
    if (machine.player.replayDriven) return;  // a replay doesn't score again: this counted when the run was driven
    const TrickSettings& settings = TrickSettings::Instance();
    // Where a truck rests on something, the contact begins anew several times a second. That is no blow.
    constexpr float kBlow = 100;  // points: as much as a prop is worth at 1 m/s
    if (machine.TooSlowOrLow() && settings.damageMultiplier * damage < kBlow) return;
    for (const Recent& hit : recent_)
        if (hit.id == reporter && !Since(hit.time, settings.damageColliderCooldownTime)) return;
    if (Since(lastCollision_, settings.damageConsecutiveTime)) ChangePhase(machine, TrickPhase::None);
    lastCollision_ = Time::Now();
    recent_[recentIndex_] = {reporter, lastCollision_};
    recentIndex_ = (recentIndex_ + 1) % RECENT_HIT_SLOTS;
    stat = std::to_string(RoundToInt(damage));
    machine.biggestDamage = std::max(machine.biggestDamage, damage);
    if (phase != TrickPhase::Activated) ChangePhase(machine, TrickPhase::Activated);
    machine.Tricking(*this, settings.damageMultiplier * damage);
}

}  // namespace game
