// Tricks on some of the wheels, or with the tail out.
#include <fmt/format.h>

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

TrickBicycle::TrickBicycle() : Trick("BICYCLE", GameUnits::DistanceLabel()) {}
TrickStoppie::TrickStoppie() : Trick("STOPPIE", GameUnits::DistanceLabel()) {}
TrickMoonwalk::TrickMoonwalk() : Trick("MOONWALK", GameUnits::DistanceLabel()) {}
TrickDrift::TrickDrift() : Trick("DRIFT", GameUnits::DistanceLabel()) {}
TrickPopper::TrickPopper(Way way) : Trick(way == Reverse ? "REVERSE POPPER" : "FORWARD POPPER", "ROT"), way_(way) {}

static bool Within(float value, float least, float most) { return value >= least && value <= most; }

void TrickBicycle::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float roll = std::abs(Folded(machine.player.zAngle));
    const bool left = machine.onGroundFL || machine.onGroundRL, right = machine.onGroundFR || machine.onGroundRR;
    if (!Within(roll, settings.bicycleAngleMin, settings.bicycleAngleMax) || left == right || machine.onGroundBody ||
        machine.Speed() < settings.bicycleMinSpeed) {
        const bool wobbles = roll >= settings.bicycleSafeAngle && !Since(lastInPatternTime_, settings.bicycleResetGrace);
        if (!wobbles) End(machine);
        return;
    }
    lastInPatternTime_ = Time::Now();
    const float distance = Travelled(machine);
    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.bicycleActivateTime)) ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        machine.Tricking(*this, settings.bicycleInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        SetDistanceStat(distance);
        machine.Tricking(*this, distance * settings.bicycleDistanceMulti + roll * settings.bicycleAngleMulti);
    }
}

static bool OnlyFrontDown(const TrickMachine& machine) {
    return (machine.onGroundFL || machine.onGroundFR) && !machine.onGroundRL && !machine.onGroundRR;
}

void TrickStoppie::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool standing = Within(machine.player.xAngle, settings.stoppieAngleMin, settings.stoppieAngleMax) &&
                          OnlyFrontDown(machine) && !machine.onGroundBody && machine.Speed() >= settings.stoppieMinSpeed;
    const bool held = std::exchange(isHolding_, standing);
    if (!standing) {
        if (held) ChangePhase(machine, TrickPhase::None);
        return;
    }
    if (!held) {
        heldSince_ = Time::Now();
        ChangePhase(machine, TrickPhase::PreActivated);
        return;
    }
    const float seconds = float(Time::Now() - heldSince_);
    stat = fmt::format("{:.1f}s", seconds);
    if (phase == TrickPhase::PreActivated) {
        if (Since(heldSince_, settings.stoppieMinHoldTime)) ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        machine.Tricking(*this, settings.stoppieInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        machine.Tricking(*this, float(RoundToInt(seconds * settings.stoppieScorePerSecond)));
    }
}

void TrickMoonwalk::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.player.xAngle, backwards = -machine.ForwardSpeed();
    if (!Within(pitch, settings.moonwalkAngleMin, settings.moonwalkAngleMax) || !OnlyFrontDown(machine) || backwards <= 0.5f)
        return End(machine);
    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.moonwalkActivationDelay)) ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        const float seconds = float(Time::Now() - timeStarted);
        const int points =
            RoundToInt(seconds * settings.moonwalkTimeScoreMulti + backwards * settings.moonwalkSpeedScoreMulti +
                       (90 - std::abs(pitch - 90)) * settings.moonwalkAngleScoreMulti);
        stat = std::to_string(RoundToInt(seconds)) + "s";
        score += float(points);
        machine.Tricking(*this, float(points));
    }
}

// ---- Poppers

bool TrickPopper::Arms(const TrickMachine& machine) const {
    const Pedals& pedals = machine.player.pedals;
    const bool planted = machine.onGroundWheels > 1 && !machine.onGroundBody;
    const float ahead = machine.ForwardSpeed();
    const bool rolls = way_ == Forward ? ahead > 1 : pedals.throttle < -0.1f || ahead < -1;
    return planted && rolls && pedals.braking > TrickSettings::Instance().popperBrakeMin;
}

bool TrickPopper::Pops(const TrickMachine& machine) const {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = Folded(machine.player.xAngle), rate = machine.playerAngularVelocity.x;
    if (way_ == Forward)
        return rate > settings.popperAngularVelMin && !machine.onGroundRL && !machine.onGroundRR &&
               pitch > settings.popperFwdExitAngleMin;
    return rate < -settings.popperAngularVelMin && !machine.onGroundFL && !machine.onGroundFR &&
           pitch < -settings.popperRevExitAngleMin;
}

void TrickPopper::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = std::abs(Folded(machine.player.xAngle));
    if (!armed_ && Arms(machine)) {
        if (pitch >= settings.popperEntryAngleMax) return;
        armed_ = true;
        entryTime_ = Time::Now();
    }
    if (!armed_) return;
    if (Since(entryTime_, settings.popperWindow + 0.001f)) {
        armed_ = false;
    } else if (Pops(machine)) {
        stat = std::to_string(RoundToInt(pitch)) + "°";
        ChangePhase(machine, TrickPhase::Activated);
        machine.Tricking(*this, settings.popperInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
        ChangePhase(machine, TrickPhase::None);
        armed_ = false;
    }
}

// ---- Drift

void TrickDrift::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const TruckRoot& truck = machine.player;
    const float turning = std::abs(truck.back->Spin().y);
    if (turning <= settings.driftYAngle || Length(truck.back->Velocity()) <= settings.driftVelocity ||
        float(machine.onGroundWheels) < settings.driftWheelGroundCount || truck.isCyclone || machine.onGroundBody ||
        std::abs(Folded(truck.zAngle)) > 30)
        return End(machine);

    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.driftActivateTime)) ChangePhase(machine, TrickPhase::Activated, false);
    } else {
        SetDistanceStat(Travelled(machine));
        ReportBeyond(machine, 100, Travelled(machine), "100DRIFT");
        machine.Tricking(*this, turning * settings.driftMultiplier);
        if (phase == TrickPhase::Activated) ChangePhase(machine, TrickPhase::Tricking);
    }
}

}  // namespace game
