#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/scene/transform.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

float RecentTurns::Total() const { return std::accumulate(turns_.begin(), turns_.end(), 0.f); }

struct TrickFlip::Kind {
    const char* name;
    int turns;
    float TrickSettings::*window, TrickSettings::*angle, TrickSettings::*score;
    float TrickSettings::* factor;  // the angle must also be this many times as large; nullptr: no such condition
    bool (*turning)(const TrickMachine&);
    bool keeps = false;  // true: until the trick is recognised, turns from before the window count as well
};

namespace {

using S = TrickSettings;
using Machine = TrickMachine;

bool NoseUp(const Machine& m) { return m.playerAngularVelocity.x < -0.5f; }
// Uses the speed over the ground, since on its roof every truck flies tail first.
bool NoseDown(const Machine& m) { return m.playerAngularVelocity.x > 0.5f && m.GroundSpeed() > 1; }
bool NoseDownFast(const Machine& m) { return m.playerAngularVelocity.x > 1 && m.GroundSpeed() > 1; }

// The nose drops while the truck flies backwards: from outside it looks like a back flip.
bool Backwards(const Machine& m) {
    const Trick& backFlip = *m.tricks[kBackFlipTrick];
    return m.Speed() > 5 && m.GroundSpeed() < -2 && m.playerAngularVelocity.x > 0.5f && backFlip.phase == TrickPhase::None &&
           Since(backFlip.timeEnded, 1);
}

constexpr auto kBackWindow = &S::backFlipTimeActivate, kBackAngle = &S::backFlipAngleActivate,
               kBackScore = &S::backFlipScore;
constexpr auto kFrontWindow = &S::forwardFlipTimeActivate, kFrontAngle = &S::forwardFlipAngleActivate,
               kFrontScore = &S::forwardFlipScore;

constexpr TrickFlip::Kind kFlips[] = {
    {"BACK FLIP", 1, kBackWindow, kBackAngle, kBackScore, nullptr, NoseUp, true},
    {"REVERSE BACK FLIP", 1, kBackWindow, kBackAngle, kBackScore, nullptr, Backwards, true},
    {"DOUBLE BACK FLIP", 2, kBackWindow, kBackAngle, kBackScore, nullptr, NoseUp},
    {"TRIPLE BACK FLIP", 3, kBackWindow, kBackAngle, kBackScore, &S::tripleBackFlipMulti, NoseUp},
    {"QUAD BACK FLIP", 4, kBackWindow, kBackAngle, kBackScore, &S::quadBackFlipMulti, NoseUp},
    {"FRONT FLIP", 1, kFrontWindow, kFrontAngle, kFrontScore, nullptr, NoseDownFast},
    {"DOUBLE FORWARD FLIP", 2, kFrontWindow, kFrontAngle, kFrontScore, nullptr, NoseDown},
    {"TRIPLE FRONT FLIP", 3, kFrontWindow, kFrontAngle, kFrontScore, &S::tripleFrontFlipMulti, NoseDown},
    {"QUAD FRONT FLIP", 4, kFrontWindow, kFrontAngle, kFrontScore, &S::quadFrontFlipMulti, NoseDown},
};

// Several turns need nearly all of their 360 degrees each; a single one is taken for whole earlier.
float Threshold(const TrickFlip::Kind& kind, const S& settings) {
    const float single = settings.*kind.angle;
    if (kind.turns == 1) return single;
    const float factor = kind.factor ? settings.*kind.factor : 0;
    return std::max({single * factor, float(kind.turns) * single, float(kind.turns) * 360 - 90});
}

}  // namespace

std::unique_ptr<Trick> NewFlip(std::string_view name, const TrickMachine& machine) {
    return std::make_unique<TrickFlip>(*std::ranges::find(kFlips, name, &TrickFlip::Kind::name), machine);
}

TrickFlip::TrickFlip(const Kind& kind, const TrickMachine& machine)
    : Trick(kind.name, "SPD"), kind_(kind), turned_(TrickSettings::Instance().*kind.window, machine.updateInterval) {}

void TrickFlip::Update(TrickMachine& machine) {
    if (turned_.Off()) return;
    const TrickSettings& settings = TrickSettings::Instance();
    const float pitch = machine.player.xAngle;
    if (machine.allWheelsOffGround && kind_.turning(machine)) turned_.Put(std::abs(DeltaAngle(lastAngle_, pitch)));
    else if (!kind_.keeps || Active()) turned_.Put(0);
    turned_.Next();
    lastAngle_ = pitch;

    if (turned_.Total() < Threshold(kind_, settings)) {
        if (!Active()) return;
        ChangePhase(machine, TrickPhase::None);
        turned_.Clear();
        return;
    }
    const float points = settings.*kind_.score * float(kind_.turns);
    if (phase == TrickPhase::None) {
        ChangePhase(machine, TrickPhase::PreActivated);
    } else if (phase == TrickPhase::PreActivated) {
        if (!Since(machine.allWheelsLastAirTime, 0.5f)) machine.Tricking(*this, points);
        ChangePhase(machine, TrickPhase::Activated);
    } else if (!machine.TooSlowOrLow()) {
        stat = std::to_string(RoundToInt(10 * Length(machine.playerAngularVelocity)));
        if (phase == TrickPhase::Tricking) return;
        machine.Tricking(*this, points);
        ChangePhase(machine, TrickPhase::Tricking);
    }
}

}  // namespace game
