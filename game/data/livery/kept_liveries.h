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

// Gives the open career its painted trucks back. If it knows a truck by another number, it keeps that, since its results and
// favourites use it. `areAll`: these are all; any others that the career knows have been deleted since.
void BringLiveriesBack(const std::vector<KeptLivery>&, bool areAll);

// Who takes a copy of a career gets copies of its player's painted trucks. A truck of which they have one already is brought up
// to date; if both of its players have painted it anew since, they get another one. Owners are those that Ownership knows.
void CopyLiveries(const std::string& from, const std::string& to);

}  // namespace game::Database
