#pragma once

// What players do with their trucks while they wait for a match. All see it.
namespace game::RoomTruck {

void Change();  // lets the player choose another truck
void AskRepair();
bool IsDamaged();

}  // namespace game::RoomTruck
