#pragma once

#include <optional>
#include <span>
#include <vector>

#include "game/data/records/championship.h"
#include "game/data/store/trucks.h"

// Championships, each a ladder of events on eight levels against eleven trucks. The mode that plays one makes and stores the
// run and its entrants; here they are found again, and get their points.
namespace game::Database {

std::vector<EventInfo> Events(int championship);  // in their order; races side by side don't count
const ChampionshipInfo* Championship(int oid);    // nullptr: there is none

// ---- The best trophies that were ever won: 3 for the first place, 2, 1, 0 for none

ChampionshipProgress GetChampionshipProgress(int championship);  // one trophy for each event

// ---- One run of a championship

std::optional<ChampionshipResults> FindUnfinishedChampionship(int championship);
bool HasDriven(int championship);                                        // whether the player has finished it at least once
std::vector<ChampionshipEntrant> FindChampionshipEntrants(int results);  // most points first

// The trucks of the other entrants, in the order of Trucks. Each gets the difficulty that its entrant has. Without the
// player's truck, if that is given.
TruckAssets FindChampionshipTrucks(int results, const TruckAsset* profileTruck = nullptr);

// An event is over: trophy, points, and on to the next. `positions` are trucks, the winner first.
void AddChampionshipResults(ChampionshipResults& results, std::span<const int> positions);

// ---- How hard the opponents drive, from the first to the last

void SetDifficulties(std::span<TruckAsset* const> competitors);
void SetDifficultiesDrag(std::span<TruckAsset* const> competitors);

}  // namespace game::Database
