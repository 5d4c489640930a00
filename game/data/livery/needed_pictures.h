#pragma once

#include <string>

// The pictures on the trucks and walls of all who play on this machine stay here: see NeededFiles.
namespace game::Database {

void NoteNeedsOfTruck(int truckOID);                  // after its look has changed
void NoteNeedsOfTrucks();                             // after another store was opened
void NoteNeedsOfPosters();                            // after any has changed
void NoteNeedsOfCopy(const std::string& filename);    // a copy of the open career was saved under this name
void ForgetNeedsOfCopy(const std::string& filename);  // the player has deleted it

}  // namespace game::Database
