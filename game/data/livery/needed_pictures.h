#pragma once

#include <string>

#include "engine/core/task.h"

// The pictures on the trucks and walls of all who play on this machine stay here: see NeededFiles.
namespace game::Database {

inline constexpr const char* kWaits = "that waits";  // in place of a name: the career was put aside for another one's

void NoteNeedsOfTruck(int truckOID);                  // after its look has changed
void NoteNeedsOfTrucks();                             // after another store was opened
void NoteNeedsOfPosters();                            // after any has changed
void NoteNeedsOfCopy(const std::string& filename);    // a copy of the open career was saved under this name, or as kWaits
void ForgetNeedsOfCopy(const std::string& filename);  // the player has deleted it
// The same for all careers that wait and all saved games that lie here, however they came. Older versions of the game have noted
// nothing. Each is read only once, so call it often.
engine::Task<> NoteNeedsOfCopiesHere();

}  // namespace game::Database
