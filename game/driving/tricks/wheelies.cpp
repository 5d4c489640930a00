// Tricks with the nose up.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/data/store/game_units.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

TrickSlapWheelie::TrickSlapWheelie() : Trick("SLAP WHEELIE", GameUnits::DistanceLabel()) {}
TrickWheelieJump::TrickWheelieJump() : Trick("WHEELIE JUMP", GameUnits::DistanceLabel()) {}
TrickSkyWheelie::TrickSkyWheelie() : Trick("SKY WHEELIE", GameUnits::DistanceLabel()) {}

// The pitch counts down from 360 as the nose rises.
static bool NoseIsUp(const TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.Player.xAngle;
    return pitch >= settings.slapWheelieActivateAngleEnd && pitch <= settings.slapWheelieActivateAngleStart;
}
static bool FrontWheelDown(const TrickMachine& machine) { return machine.OnGroundFL || machine.OnGroundFR; }

void TrickSlapWheelie::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool onTail = !Since(machine.OnGroundRearWheels, settings.slapWheelieOffGroundAllowance * trickingOffset);
    if (!onTail || FrontWheelDown(machine) || !NoseIsUp(machine) || machine.Player.veloKmh <= 0.5f) {
        End(machine);
        trickingOffset = 1;
        return;
    }
    const float distance = Travelled(machine);
    if (Phase == TrickPhase::None) {
        if (Since(machine.AllWheelsLastAirTime, settings.slapWheelieTimeFromBounce)) Begin(machine);
    } else if (Phase == TrickPhase::PreActivated) {
        if (Lasts(settings.slapWheelieActivateTime) && distance > settings.slapWheelieActivateDistance)
            ChangePhase(machine, TrickPhase::Activated);
    } else if (Phase == TrickPhase::Activated) {
        machine.Tricking(*this, settings.slapWheelieInitialScore);
        trickingOffset = 5;
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        SetDistanceStat(distance);
        ReportBeyond(200, distance, "200SLAP");
        machine.Tricking(*this, distance * settings.slapWheelieDistanceMulti +
                                    std::abs(360 - machine.Player.xAngle) * settings.slapWheelieAngleMulti);
    }
}

void TrickWheelieJump::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool flying = machine.OnGroundWheels == 0 && !machine.OnGroundBody;
    if (!flying || !Since(machine.OnGroundFrontWheels, settings.jumpWheelieFrontWheelsOff) || !NoseIsUp(machine)) {
        if (Phase == TrickPhase::Tricking) {
            PositionEnded = machine.PlayerPosition;
            MeasureJump();
        }
        return End(machine);
    }
    const auto score = [&](float points) {
        Score += float(RoundToInt(points));
        machine.Tricking(*this, float(RoundToInt(points)));
    };
    if (Phase == TrickPhase::None) {
        Begin(machine);
    } else if (Phase == TrickPhase::PreActivated) {
        if (!Lasts(settings.jumpWheelieAirActivate)) return;
        score(settings.airInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
    } else if (Phase == TrickPhase::Activated) {
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (!machine.TooSlowOrLow()) {
        score((machine.Speed() + machine.PlayerPosition.y) * settings.airDistanceMulti);
    }
}

void TrickSkyWheelie::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.Player.xAngle;
    const bool upright = pitch >= settings.skyWheelieActivateAngleEnd && pitch <= settings.skyWheelieActivateAngleStart;
    if (machine.OnGroundWheels > 0 || !upright) return End(machine);

    const float along = Travelled(machine), up = std::abs(PositionStarted.y - machine.PlayerPosition.y);
    const auto score = [&](int points) {
        SetDistanceStat(along);
        Score += float(points);
        machine.Tricking(*this, float(points));
    };
    if (Phase == TrickPhase::None) {
        Begin(machine);
    } else if (Phase == TrickPhase::PreActivated) {
        if (Lasts(settings.skyWheelieActivateTime)) ChangePhase(machine, TrickPhase::Activated);
    } else if (Phase == TrickPhase::Activated) {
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
    const bool noseUp = Folded(machine.Player.xAngle) <= -settings.pogoActivateAngleMin;
    if (noseUp && !FrontWheelDown(machine) && machine.Speed() >= settings.pogoMinSpeed) {
        const bool rearDown = (machine.OnGroundRL || machine.OnGroundRR) && !machine.OnGroundBody;
        if (rearDown && !wasGrounded) Bounce(machine);
        wasGrounded = rearDown;
    }
    if (!Active() || !Since(lastBounceTime, settings.pogoMaxIdle)) return;
    bounceCount = 0;
    wasGrounded = false;
    ChangePhase(machine, TrickPhase::None);
}

void TrickPogo::Bounce(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool inTime = Counts(bounceCount, lastBounceTime, settings.pogoBounceMinTime, settings.pogoBounceMaxTime);
    lastBounceTime = Time::Now();
    if (!inTime || bounceCount < settings.pogoMinBounces) return;
    if (Phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
        machine.Tricking(*this, settings.pogoInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        machine.Tricking(*this, settings.pogoBounceScore);
    }
    Stat = std::to_string(bounceCount) + "x";
}

void TrickWalkIt::Update(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool noseUp = Folded(machine.Player.xAngle) <= -settings.walkItActivateAngleMin;
    const int side = int(machine.OnGroundRR) - int(machine.OnGroundRL);
    if (noseUp && !FrontWheelDown(machine) && !machine.OnGroundBody && machine.Speed() >= settings.walkItMinSpeed &&
        side != 0) {
        if (lastSide == -side) Rock(machine);
        lastSide = side;
    }
    if (!Active() || !Since(lastRockTime, settings.walkItMaxIdle)) return;
    rockCount = lastSide = 0;
    ChangePhase(machine, TrickPhase::None);
}

void TrickWalkIt::Rock(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const bool inTime = Counts(rockCount, lastRockTime, settings.walkItRockMinTime, settings.walkItRockMaxTime);
    lastRockTime = Time::Now();
    if (!inTime || rockCount < settings.walkItMinRocks) return;
    if (Phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
        machine.Tricking(*this, settings.walkItInitialScore);
        ChangePhase(machine, TrickPhase::Activated);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        machine.Tricking(*this, settings.walkItRockScore);
    }
    Stat = std::to_string(rockCount) + "x";
}

}  // namespace game
