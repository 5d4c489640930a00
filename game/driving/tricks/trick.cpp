#include "game/driving/tricks/trick.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "game/data/store/achievements.h"
#include "game/data/store/game_units.h"
#include "game/driving/tricks/trick_machine.h"

using namespace engine;

namespace game {

bool Since(double then, float seconds) { return Time::Reached(then + seconds); }

void Trick::ChangePhase(TrickMachine& machine, TrickPhase to, bool multi) {
    machine.Announce(*this, Phase, to);
    const bool starts = to == TrickPhase::PreActivated || to == TrickPhase::Activated;
    if (starts && Phase == TrickPhase::None) UpdateCount = 0, Score = 0;
    if (to == TrickPhase::Activated) {
        ID = machine.NewTrickID();
        machine.TrickStarted(*this, multi);
    }
    if (to == TrickPhase::PreActivated) TimeStarted = Time::Now();
    if (to == TrickPhase::None) TimeEnded = Time::Now();
    Phase = to;
}

bool Trick::Lasts(float seconds) const { return Since(TimeStarted, seconds); }

void Trick::Begin(TrickMachine& machine) {
    PositionStarted = machine.PlayerPosition;
    ChangePhase(machine, TrickPhase::PreActivated);
}

void Trick::End(TrickMachine& machine) {
    if (!Active()) return;
    if (Phase == TrickPhase::Tricking) PositionEnded = machine.PlayerPosition;
    ChangePhase(machine, TrickPhase::None);
}

void Trick::MeasureJump() {
    const Vec3 way = PositionEnded - PositionStarted;
    HighestJump = std::max(HighestJump, std::abs(way.y));
    LongestJump = std::max(LongestJump, Length(Vec3{way.x, 0, way.z}));
}

void Trick::SetDistanceStat(float metres) {
    Stat = std::to_string(GameUnits::DistanceFromMetres(metres));
    StatType = GameUnits::DistanceLabel();
}

void Trick::ReportBeyond(float feet, float metres, const char* achievement) {
    if (metres * 3.28f > feet) Database::ReportAchievement(achievement);
}

float Trick::Travelled(const TrickMachine& machine) const {
    const Vec3 way = machine.PlayerPosition - PositionStarted;
    return Length(Vec3{way.x, 0, way.z});
}

}  // namespace game
