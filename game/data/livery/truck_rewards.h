#pragma once

#include <optional>

#include "engine/core/bytes.h"
#include "game/data/records/truck_state.h"

namespace engine {
class SceneObject;
}

// How players customised their trucks: the saved members of the trucks' parts, packed. One record for each truck.
namespace game::Database {

void SaveTruck(const engine::SceneObject& truckRoot, int oid);  // saves the truck's state with the livery that it wears

std::optional<RewardInfo> GetTruckReward(int truckOID);  // nothing: the truck is as it was bought
void SaveTruckReward(int truckOID, engine::Bytes rewardData, bool upload);
void DeleteRewardInfoForTruck(int truckOID);
// Another machine has customised the truck, too. Joins what was changed here with the rest of theirs.
void MergeTruckReward(int truckOID, const engine::Bytes& theirs);

}  // namespace game::Database
