// Tricks with the nose up.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/data/store/game_units.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

TrickSlapWheelie::TrickSlapWheelie() : Trick("SLAP WHEELIE", GameUnits::DistanceLabel()) {}
TrickWheelieJump::TrickWheelieJump() : Trick("WHEELIE JUMP", GameUnits::DistanceLabel()) {}
TrickSkyWheelie::TrickSkyWheelie() : Trick("SKY WHEELIE", GameUnits::DistanceLabel()) {}

// The pitch counts down from 360 as the nose rises.
static bool NoseIsUp(const TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.player.xAngle;
    return pitch >= settings.slapWheelieActivateAngleEnd && pitch <= settings.slapWheelieActivateAngleStart;
}
static bool FrontWheelDown(const TrickMachine& machine) { return machine.onGroundFL || machine.onGroundFR; }

void TrickSlapWheelie::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool onTail = !Since(machine.onGroundRearWheels, settings.slapWheelieOffGroundAllowance * trickingOffset_);
    if (!onTail || FrontWheelDown(machine) || !NoseIsUp(machine) || machine.player.veloKmh <= 0.5f) {
        End(machine);
        trickingOffset_ = 1;
        return;
    }
    const float distance = Travelled(machine);
    if (phase == TrickPhase::None) {
        if (Since(machine.allWheelsLastAirTime, settings.slapWheelieTimeFromBounce)) Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.slapWheelieActivateTime) && distance > settings.slapWheelieActivateDistance)
            ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        machine.Tricking(*this, settings.slapWheelieInitialScore);
        trickingOffset_ = 5;
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        SetDistanceStat(distance);
        ReportBeyond(machine, 200, distance, "200SLAP");
        machine.Tricking(*this, distance * settings.slapWheelieDistanceMulti +
                                    std::abs(360 - machine.player.xAngle) * settings.slapWheelieAngleMulti);
    }
}

void TrickWheelieJump::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool flying = machine.onGroundWheels == 0 && !machine.onGroundBody;
    if (!flying || !Since(machine.onGroundFrontWheels, settings.jumpWheelieFrontWheelsOff) || !NoseIsUp(machine)) {
        if (phase == TrickPhase::Tricking) EndJump(machine);
        return End(machine);
    }
    const auto score = [&](float points) {
        this->score += float(RoundToInt(points));
        machine.Tricking(*this, float(RoundToInt(points)));
    };
    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (!Lasts(settings.jumpWheelieAirActivate)) return;
        score(settings.airInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        score((machine.Speed() + machine.playerPosition.y) * settings.airDistanceMulti);
    }
}

void TrickSkyWheelie::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.player.xAngle;
    const bool upright = pitch >= settings.skyWheelieActivateAngleEnd && pitch <= settings.skyWheelieActivateAngleStart;
    if (machine.onGroundWheels > 0 || !upright) return End(machine);

    const float along = Travelled(machine), up = std::abs(positionStarted.y - machine.playerPosition.y);
    const auto score = [&](int points) {
        SetDistanceStat(along);
        this->score += float(points);
        machine.Tricking(*this, float(points));
    };
    if (phase == TrickPhase::None) {
        Begin(machine);
    } else if (phase == TrickPhase::PreActivated) {
        if (Lasts(settings.skyWheelieActivateTime)) ChangePhase(machine, TrickPhase::Activated);
    } else if (phase == TrickPhase::Activated) {
        score(RoundToInt(settings.skyWheelieInitialScore));
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        score(RoundToInt(up * settings.skyWheelieDistanceMulti + along * settings.skyWheelieHeightMulti) +
              RoundToInt(pitch * settings.skyWheelieAngleMulti));
    }
}

// ---- In a rhythm

// A beat between the shortest and the longest time adds to the count; after a longer pause it starts anew.
static bool Counts(int& count, double since, float shortest, float longest) {
    if (Since(since, longest + 0.001f)) count = 1;
    else if (Since(since, shortest)) return ++count, true;
    return false;
}

void TrickPogo::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool noseUp = Folded(machine.player.xAngle) <= -settings.pogoActivateAngleMin;
    if (noseUp && !FrontWheelDown(machine) && machine.Speed() >= settings.pogoMinSpeed) {
        const bool rearDown = (machine.onGroundRL || machine.onGroundRR) && !machine.onGroundBody;
        if (rearDown && !wasGrounded_) Bounce(machine);
        wasGrounded_ = rearDown;
    }
    if (!Active() || !Since(lastBounceTime_, settings.pogoMaxIdle)) return;
    bounceCount_ = 0;
    wasGrounded_ = false;
    ChangePhase(machine, TrickPhase::None);
}

void TrickPogo::Bounce(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool inTime = Counts(bounceCount_, lastBounceTime_, settings.pogoBounceMinTime, settings.pogoBounceMaxTime);
    lastBounceTime_ = Time::Now();
    if (!inTime || bounceCount_ < settings.pogoMinBounces) return;
    if (phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
        machine.Tricking(*this, settings.pogoInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        machine.Tricking(*this, settings.pogoBounceScore);
    }
    stat = std::to_string(bounceCount_) + "x";
}

void TrickWalkIt::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool noseUp = Folded(machine.player.xAngle) <= -settings.walkItActivateAngleMin;
    const int side = int(machine.onGroundRR) - int(machine.onGroundRL);
    if (noseUp && !FrontWheelDown(machine) && !machine.onGroundBody && machine.Speed() >= settings.walkItMinSpeed &&
        side != 0) {
        if (lastSide_ == -side) Rock(machine);
        lastSide_ = side;
    }
    if (!Active() || !Since(lastRockTime_, settings.walkItMaxIdle)) return;
    rockCount_ = lastSide_ = 0;
    ChangePhase(machine, TrickPhase::None);
}

void TrickWalkIt::Rock(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool inTime = Counts(rockCount_, lastRockTime_, settings.walkItRockMinTime, settings.walkItRockMaxTime);
    lastRockTime_ = Time::Now();
    if (!inTime || rockCount_ < settings.walkItMinRocks) return;
    if (phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
        machine.Tricking(*this, settings.walkItInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        machine.Tricking(*this, settings.walkItRockScore);
    }
    stat = std::to_string(rockCount_) + "x";
}

}  // namespace game
