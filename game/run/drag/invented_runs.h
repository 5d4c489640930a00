#pragma once

#include "game/run/drag/fixture.h"

// Only the player's races are driven. All other times are drawn by lot.
namespace game {

struct LevelAsset;

Splits InventSplits(const LevelAsset&, const TruckAsset&);    // each a SplitTime of the arena's least
Fixture::Run InventRun(const LevelAsset&, Fixture::Entrant);  // with a reaction and a score

// Goes on until it is the player's turn, and gives their pair. Nothing: the round is over without them.
std::optional<Fixture::Pair> InventHeats(Fixture&, const LevelAsset&);

// A whole qualifying that nobody sees, of which the player's pair comes out first.
void AutomaticFinishQualifiers(Fixture&, const LevelAsset&);

}  // namespace game
