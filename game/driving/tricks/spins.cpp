#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/time.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

// ---- Corkscrew

TrickCorkscrew::TrickCorkscrew(const TrickMachine& machine)
    : Trick("CORKSCREW", "ROT"),
      rolled_(TrickSettings::Instance().corkscrewTimeActivate, machine.updateInterval),
      directions_(rolled_),
      turning_(rolled_) {}

void TrickCorkscrew::ResetRollTracking() {
    rolled_.Clear(), directions_.Clear(), turning_.Clear();
    hasScoredThisTrick_ = false;
    trickStartTime_ = 0;
}

// How far the recorded turns agree: 0.5 is to and fro, 1 all one way.
float TrickCorkscrew::DirectionConsistency() const {
    const float all = turning_.Total();
    return all == 0 ? 0 : (all + std::abs(directions_.Total())) / (2 * all);
}

void TrickCorkscrew::Update(TrickMachine& machine) {
    if (rolled_.Off()) return;
    const TrickSettings& settings = TrickSettings::Instance();
    const float rate = std::abs(machine.playerAngularVelocity.z), roll = machine.player.zAngle;
    const bool flying = machine.allWheelsOffGround;
    const auto put = [&](float degrees, float way) {
        rolled_.Put(degrees), directions_.Put(way), turning_.Put(std::abs(way));
    };
    if (!flying) {
        put(0, 0);
    } else if (rate > 1.2f) {
        const float turned = DeltaAngle(lastRoll_, roll);
        if (!hasScoredThisTrick_) put(std::abs(turned), turned > 0.5f ? 1.f : turned < -0.5f ? -1.f : 0.f);
        if (trickStartTime_ == 0) trickStartTime_ = Time::Now();
    }
    rolled_.Next(), directions_.Next(), turning_.Next();
    lastRoll_ = roll;

    const bool rolling =
        DirectionConsistency() >= 0.7f && rolled_.Total() >= std::max(settings.corkscrewAngleActivate, 270.f);
    if (flying && rolling) {
        if (phase == TrickPhase::None) {
            ChangePhase(machine, TrickPhase::PreActivated);
        } else if (phase == TrickPhase::PreActivated) {
            if (trickStartTime_ > 0 && Since(trickStartTime_, 0.2f)) ChangePhase(machine, TrickPhase::Activated);
        } else if (phase == TrickPhase::Activated && machine.TooSlowOrLow()) {
            ResetRollTracking();
            ChangePhase(machine, TrickPhase::None);
        } else if (phase == TrickPhase::Activated && !hasScoredThisTrick_) {
            stat = std::to_string(RoundToInt(10 * rate));
            machine.Tricking(*this, settings.corkscrewScore);
            hasScoredThisTrick_ = true;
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
    const TruckRoot& truck = machine.player;
    if (machine.multiplier == 0) scoredThisCombo_ = false;
    if (truck.isCyclone) {
        totalAngle_ += DeltaAngle(lastAngle_, truck.yAngle);
        Spin(machine);
    } else {
        totalAngle_ = 0;
        End(machine);
    }
    lastAngle_ = truck.yAngle;
}

void TrickCyclone::Spin(TrickMachine& machine) {
    const TrickSettings& settings = TrickSettings::Instance();
    const float turned = std::abs(totalAngle_);
    if (phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
    } else if (phase == TrickPhase::PreActivated) {
        if (turned >= 270 && !std::exchange(scoredThisCombo_, true)) ChangePhase(machine, TrickPhase::Activated);
        machine.SetLastTrick();
    } else if (phase == TrickPhase::Activated) {
        score = settings.cycloneInitialScore;
        machine.Tricking(*this, settings.cycloneInitialScore);
        ChangePhase(machine, TrickPhase::Tricking);
    } else {
        if (Since(lastTricking_, 0.5f)) {
            const bool more = settings.cycloneMaxScore > score + settings.cycloneInitialScore;
            const float points = more ? settings.cycloneIncrementScore : 0;
            score += points;
            machine.Tricking(*this, points);
            if (more) lastTricking_ = Time::Now();
        }
        stat = std::to_string(int(turned / 360));
    }
}

// ---- Last resort

void TrickLastResort::Update(TrickMachine& machine) {
    if (!machine.player.isLastResort) return End(machine);
    const float points = TrickSettings::Instance().cycloneInitialScore;
    if (phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
    } else if (phase == TrickPhase::PreActivated) {
        ChangePhase(machine, TrickPhase::Activated);
        machine.SetLastTrick();
    } else if (phase == TrickPhase::Activated) {
        score = points;
        machine.Tricking(*this, points);
        ChangePhase(machine, TrickPhase::Tricking);
    } else if (Since(lastTricking_, 0.5f)) {
        machine.Tricking(*this, 0);
        lastTricking_ = Time::Now();
    }
}

}  // namespace game
