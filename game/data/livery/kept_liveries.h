#pragma once

#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "game/data/records/unlocks.h"

// Painted trucks belong to players, so they must survive when another career replaces the save store. These functions keep
// all of them, whoever owns them, with changes that haven't reached the server yet.
namespace game::Database {

struct KeptLivery {
    LiveryUnlocked record;
    engine::Bytes look, lookBefore, state;  // as in RewardInfo, and from PackTruckState
};
std::vector<KeptLivery> KeepLiveries();

// A digest of its name, its paint and how it is customised, for LiveryUnlocked::copiedLook.
std::string LookOf(const LiveryUnlocked&);

// Gives the open career its painted trucks back. If it knows a truck by another number, it keeps that, since its results and
// favourites use it. `areAll`: these are all; any others that the career knows have been deleted since.
void BringLiveriesBack(const std::vector<KeptLivery>&, bool areAll);

// When a player copies somebody's career, this copies the painted trucks that belong to it. A truck of which they already
// have a copy is updated; if both players have painted it since, they get another one. Owners are given as in Ownership.
enum class Along {
    Career,     // as above
    Paint,      // the player keeps their own career: their trucks get the new names and the paint, and new trucks come, too
    PaintOfOwn  // no new trucks come
};
void CopyLiveries(const std::string& from, const std::string& to, Along = Along::Career);

}  // namespace game::Database
