#pragma once

#include "game/run/drag/fixture.h"

// Only the player's races are driven. All other times are drawn by lot.
namespace game {

struct LevelAsset;

// Multiplies the arena's shortest split times by a random factor each
Splits InventSplits(const LevelAsset&, const TruckAsset&);
Fixture::Run InventRun(const LevelAsset&, Fixture::Entrant);  // also invents a reaction time and a score

// Invents results until it is the player's turn, and returns their pair. Nothing: the round is over without them.
std::optional<Fixture::Pair> InventHeats(Fixture&, const LevelAsset&);

// A whole qualifying that nobody sees, of which the player's pair comes out first.
void AutomaticFinishQualifiers(Fixture&, const LevelAsset&);

}  // namespace game
