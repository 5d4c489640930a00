#pragma once

// What players do with their trucks while they wait for a match. All see it.
namespace game::RoomTruck {

void Change();  // for another of theirs
void AskRepair();
bool IsDamaged();

}  // namespace game::RoomTruck
