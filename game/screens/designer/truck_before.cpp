#include "game/screens/designer/truck_before.h"

#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/livery/snapshot_hashes.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

void TruckBefore::Remember(const TruckRoot& truck) {
    const int oid = truck.truckInfo->oid;
    snapshotHash_ = ZOZizizaClient::ComputeTruckSnapshotHash(&truck.GetObject());
    liveryEventId_ = Database::GetLiveryEventObjectId(oid);
    name_ = Database::GetTruckNameOverride(oid).value_or("");
    const auto reward = Database::GetTruckReward(oid);
    reward_ = reward ? std::optional(reward->data) : std::nullopt;
}

bool TruckBefore::IsStill(const TruckRoot& truck) const {
    return ZOZizizaClient::ComputeTruckSnapshotHash(&truck.GetObject()) == snapshotHash_;
}

void TruckBefore::Restore(int truckOID) const {
    Database::SetLiveryEventObjectId(truckOID, liveryEventId_, false);
    Database::SaveTruckNameOverride(truckOID, name_, false);
    if (reward_) return Database::SaveTruckReward(truckOID, *reward_, true);
    Database::DeleteRewardInfoForTruck(truckOID);
    Database::UploadLiveryAsync(truckOID);
}

}  // namespace game
