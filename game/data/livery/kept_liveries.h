#pragma once

#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "game/data/records/unlocks.h"

// Painted trucks belong to players. So they outlast the store when another career comes into its place: all of them, whoever
// owns them, with what has not reached the server yet.
namespace game::Database {

struct KeptLivery {
    LiveryUnlocked record;
    engine::Bytes look, state;  // empty: as it came
};
std::vector<KeptLivery> KeepLiveries();

// A digest of its name, its paint and how it is customised, for LiveryUnlocked::copiedLook.
std::string LookOf(const LiveryUnlocked&);

// The career may know some of them by other numbers. It keeps those, since its results and favourites name them.
// `areAll`: it has waited on this machine, and what else it knows has been deleted since.
void BringLiveriesBack(const std::vector<KeptLivery>&, bool areAll);

// Who takes a copy of a career gets copies of its player's painted trucks. A truck of which they have one already is brought up
// to date; if both of its players have painted it anew since, they get another one. Owners are those that Ownership knows.
void CopyLiveries(const std::string& from, const std::string& to);

}  // namespace game::Database
