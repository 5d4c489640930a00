#pragma once

// What a player does with his truck while he waits for a match. All see it.
namespace game::RoomTruck {

void Change();  // for another of his
void AskRepair();
bool IsDamaged();

}  // namespace game::RoomTruck
