#pragma once

#include "engine/core/task.h"

// What the main menu tells the player once. See league_podiums.h for the rest of the namespace.
namespace game::GamePopups {

engine::Task<> Show();  // the first that is due, if any

void MarkTrucksAnnounced();  // all there are now
void NotePopupShown();       // the next one has to wait

}  // namespace game::GamePopups
