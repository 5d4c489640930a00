#include "game/data/livery/truck_rewards.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/worn_livery.h"
#include "game/data/store/database.h"
#include "game/framework/saving/serialization_helper.h"

using namespace engine;

namespace game::Database {

void SaveTruck(const SceneObject& truckRoot, int oid) {
    if (const auto* livery = truckRoot.Get<WornLivery>(Where::Below, Inactive::Include)) {
        if (!livery->eventObjectId.empty()) SetLiveryEventObjectId(oid, livery->eventObjectId, false);
        if (!livery->liveryTruckName.empty()) SaveTruckNameOverride(oid, livery->liveryTruckName, false);
    }
    const auto parts = truckRoot.GetAll<ISaveableComponentData>(Where::Below, Inactive::Include);
    SaveTruckReward(oid, ToBinary(SerializationHelper::SaveDataToPropertyMaps(parts)), true);
}

static void LogFailure(int truckOID) {
    Log::Warning(fmt::format("[Database] RewardInfo of truck {} failed:", truckOID));
    Log::Exception(std::current_exception());
}

std::optional<RewardInfo> GetTruckReward(int truckOID) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    try {
        std::vector<RewardInfo> found = store->WithKey<RewardInfo>(std::to_string(truckOID));
        if (!found.empty()) return std::move(found.front());
    } catch (const FormatError&) {  // this record will never be readable. Other failures may pass, so they are thrown on
        LogFailure(truckOID);
        DeleteRewardInfoForTruck(truckOID);
    } catch (const std::exception&) {
        LogFailure(truckOID);
    }
    return {};
}

void SaveTruckReward(int truckOID, Bytes rewardData, bool upload) {
    const auto kept = GetTruckReward(truckOID);
    if (!kept || kept->data != rewardData) {
        RewardInfo reward;
        reward.truckOID = truckOID;
        reward.data = std::move(rewardData);
        try {
            ReplaceObject(reward);
            LiveryLookChanged(truckOID, kCustomised);
        } catch (const std::exception&) {
            LogFailure(truckOID);
        }
    }
    if (upload) UploadLiveryAsync(truckOID);
}

void DeleteRewardInfoForTruck(int truckOID) {
    try {
        if (RecordStore* store = ObjectDb()) store->RemoveWithKey<RewardInfo>(std::to_string(truckOID));
        LiveryLookChanged(truckOID, kCustomised);
    } catch (const std::exception&) {
        LogFailure(truckOID);
    }
}

}  // namespace game::Database
