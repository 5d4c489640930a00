#include "game/driving/tricks/trick.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/data/store/game_units.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/feats.h"

using namespace engine;

namespace game {

bool Since(double then, float seconds) { return Time::Reached(then + seconds); }

std::string_view Trick::Unit() const {
    const bool bare = !stat.empty() && stat.back() >= '0' && stat.back() <= '9';
    return bare ? std::string_view(statType) : "";
}

void Trick::ChangePhase(TrickMachine& machine, TrickPhase to, bool multi) {
    machine.Announce(*this, phase, to);
    const bool starts = to == TrickPhase::PreActivated || to == TrickPhase::Activated;
    if (starts && phase == TrickPhase::None) updateCount = 0, score = 0;
    if (to == TrickPhase::PreActivated) stat.clear();  // tricks that begin with Activated have been measured already
    if (to == TrickPhase::Activated) {
        id = machine.NewTrickID();
        machine.TrickStarted(*this, multi);
    }
    if (to == TrickPhase::PreActivated) timeStarted = Time::Now();
    if (to == TrickPhase::None) timeEnded = Time::Now();
    phase = to;
}

bool Trick::Lasts(float seconds) const { return Since(timeStarted, seconds); }

void Trick::Begin(TrickMachine& machine) {
    positionStarted = machine.playerPosition;
    ChangePhase(machine, TrickPhase::PreActivated);
}

void Trick::End(TrickMachine& machine) {
    if (!Active()) return;
    if (phase == TrickPhase::Tricking) positionEnded = machine.playerPosition;
    ChangePhase(machine, TrickPhase::None);
}

void Trick::EndJump(const TrickMachine& machine) {
    positionEnded = machine.playerPosition;
    highestJump = std::max(highestJump, machine.flightHeight);
    longestJump = std::max(longestJump, Travelled(machine));
}

void Trick::SetDistanceStat(float metres) {
    stat = std::to_string(GameUnits::DistanceFromMetres(metres));
    statType = GameUnits::DistanceLabel();
}

void Trick::ReportBeyond(const TrickMachine& machine, float feet, float metres, const char* achievement) {
    if (metres * 3.28f > feet) ReportFeat(machine.player, achievement);
}

float Trick::Travelled(const TrickMachine& machine) const {
    const Vec3 way = machine.playerPosition - positionStarted;
    return Length(Vec3{way.x, 0, way.z});
}

}  // namespace game
