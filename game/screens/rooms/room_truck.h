#pragma once

// Lets players play with their trucks while they wait for a match. Everybody in the room sees it.
namespace game::RoomTruck {

void Change();  // lets the player choose another truck
void AskRepair();
bool IsDamaged();

}  // namespace game::RoomTruck
