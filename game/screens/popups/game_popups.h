#pragma once

#include <functional>

#include "engine/core/task.h"

// What the main menu tells the player once. See league_podiums.h for the rest of the namespace.
namespace game::GamePopups {

// Functions that the main menu provides for these popups.
struct Showroom {
    // Whether the menu is still shown, since the player may have gone on while the server was asked
    std::function<bool()> isShown;
    std::function<void()> showNewestTrucks, paintTrucks;
};

engine::Task<> Show(Showroom);  // shows the first popup that is due, if any

void MarkAllSeen();     // marks everything as seen, as if the player had been told of all trucks and of this release
void NotePopupShown();  // the next popup has to wait for a while

}  // namespace game::GamePopups
