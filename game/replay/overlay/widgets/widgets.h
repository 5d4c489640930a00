#pragma once

#include "game/replay/overlay/entry.h"
#include "game/replay/overlay/widgets/broadcast.h"

// Graphics that follow the replay. Each builder clones its document into the entry, and leaves a function in its `live`,
// which keeps the widget's state. The broadcast outlives that; the overlay does not.
namespace game::overlays {

void BuildLive(const Broadcast&, Entry&, const ReplayOverlay&);  // builds a live graphic for its channel; lower_thirds.cpp
void BuildChip(const Broadcast&, Entry&, const ReplayOverlay&);  // shows a single value; chips.cpp
void BuildMinimap(const Broadcast&, Entry&, const ReplayOverlay&);    // instruments.cpp
void BuildTelemetry(const Broadcast&, Entry&, const ReplayOverlay&);  // instruments.cpp
void BuildInset(const Broadcast&, Entry&, const ReplayOverlay&);      // instruments.cpp
void BuildBoard(const Broadcast&, Entry&, const ReplayOverlay&);      // boards.cpp

// Which standings a board of so many rows shows: the best, and the player in the last row if they are not among them.
struct Placed {
    int place;  // 1 leads
    ReplayStanding standing;
};
std::vector<Placed> BoardPlaces(std::vector<ReplayStanding>, int rows);

inline const std::string& Or(const std::string& own, const std::string& otherwise) { return own.empty() ? otherwise : own; }

}  // namespace game::overlays
