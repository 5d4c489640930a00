#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/time.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

// ---- Corkscrew

TrickCorkscrew::TrickCorkscrew(const TrickMachine& machine)
    : Trick("CORKSCREW", "ROT"),
      rolled(TrickSettings::Instance().corkscrewTimeActivate, machine.UpdateInterval),
      directions(rolled),
      turning(rolled) {}

void TrickCorkscrew::ResetRollTracking() {
    rolled.Clear(), directions.Clear(), turning.Clear();
    hasScoredThisTrick = false;
    trickStartTime = 0;
}

// How far the recorded turns agree: 0.5 is to and fro, 1 all one way.
float TrickCorkscrew::DirectionConsistency() const {
    const float all = turning.Total();
    return all == 0 ? 0 : (all + std::abs(directions.Total())) / (2 * all);
}

void TrickCorkscrew::Update(TrickMachine& machine) {
    if (rolled.Off()) return;
    const TrickSettings& settings = TrickSettings::Instance();
    const float rate = std::abs(machine.PlayerAngularVelocity.z), roll = machine.Player.zAngle;
    const bool flying = machine.AllWheelsOffGround;
    const auto put = [&](float degrees, float way) { rolled.Put(degrees), directions.Put(way), turning.Put(std::abs(way)); };
    if (!flying) {
        put(0, 0);
    } else if (rate > 1.2f) {
        const float turned = DeltaAngle(lastRoll, roll);
        if (!hasScoredThisTrick) put(std::abs(turned), turned > 0.5f ? 1.f : turned < -0.5f ? -1.f : 0.f);
        if (trickStartTime == 0) trickStartTime = Time::Now();
    }
    rolled.Next(), directions.Next(), turning.Next();
    lastRoll = roll;

    const bool rolling =
        DirectionConsistency() >= 0.7f && rolled.Total() >= std::max(settings.corkscrewAngleActivate, 270.f);
    if (flying && rolling) {
        if (Phase == TrickPhase::None) {
            ChangePhase(machine, TrickPhase::PreActivated);
        } else if (Phase == TrickPhase::PreActivated) {
            if (trickStartTime > 0 && Since(trickStartTime, 0.2f)) ChangePhase(machine, TrickPhase::Activated);
        } else if (Phase == TrickPhase::Activated && machine.TooSlowOrLow()) {
            ResetRollTracking();
            ChangePhase(machine, TrickPhase::None);
        } else if (Phase == TrickPhase::Activated && !hasScoredThisTrick) {
            Stat = std::to_string(RoundToInt(10 * rate));
            machine.Tricking(*this, settings.corkscrewScore);
            hasScoredThisTrick = true;
            ChangePhase(machine, TrickPhase::Tricking);
        }
    } else if (Active()) {
        ChangePhase(machine, TrickPhase::None);
        ResetRollTracking();
    }
    if (!flying && !Active()) ResetRollTracking();
}

// ---- Cyclone

void TrickCyclone::Update(TrickMachine& machine) {
    const CarController& truck = machine.Player;
    if (machine.Multiplier == 0) scoredThisCombo = false;
    if (truck.isCyclone) {
        totalAngle += DeltaAngle(lastAngle, truck.yAngle);
        Spin(machine);
    } else {
        totalAngle = 0;
        End(machine);
    }
    lastAngle = truck.yAngle;
}

void TrickCyclone::Spin(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float turned = std::abs(totalAngle);
    if (Phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
    } else if (Phase == TrickPhase::PreActivated) {
        if (turned >= 270 && !std::exchange(scoredThisCombo, true)) ChangePhase(machine, TrickPhase::Activated);
        machine.SetLastTrick();
    } else if (Phase == TrickPhase::Activated) {
        Score = settings.cycloneInitialScore;
        machine.Tricking(*this, settings.cycloneInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        if (Since(lastTricking, 0.5f)) {
            const bool more = settings.cycloneMaxScore > Score + settings.cycloneInitialScore;
            const float points = more ? settings.cycloneIncrementScore : 0;
            Score += points;
            machine.Tricking(*this, points);
            if (more) lastTricking = Time::Now();
        }
        Stat = std::to_string(int(turned / 360));
    }
}

// ---- Last resort

void TrickLastResort::Update(TrickMachine& machine) {
    if (!machine.Player.isLastResort) return End(machine);
    const float points = TrickSettings::Instance().cycloneInitialScore;
    if (Phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
    } else if (Phase == TrickPhase::PreActivated) {
        ChangePhase(machine, TrickPhase::Activated);
        machine.SetLastTrick();
    } else if (Phase == TrickPhase::Activated) {
        Score = points;
        machine.Tricking(*this, points);
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (Since(lastTricking, 0.5f)) {
        machine.Tricking(*this, 0);
        lastTricking = Time::Now();
    }
}

}  // namespace game
