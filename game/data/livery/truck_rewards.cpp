#include "game/data/livery/truck_rewards.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/codec.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/needed_pictures.h"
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
        const auto livery = GetLiveryUnlockedRecord(truckOID);
        if (kept && livery) reward.before = UnsentLook(*livery) & kCustomised ? kept->before : kept->data;
        try {
            ReplaceObject(reward);
            LiveryLookChanged(truckOID, kCustomised);
            NoteNeedsOfTruck(truckOID);
        } catch (const std::exception&) {
            LogFailure(truckOID);
        }
    }
    if (upload) UploadLiveryAsync(truckOID);
}

void MergeTruckReward(int truckOID, const Bytes& theirs) {
    auto reward = GetTruckReward(truckOID);
    if (!reward) return;
    try {
        const auto read = [](const Bytes& data) { return data.empty() ? PropertyMaps() : FromBinary<PropertyMaps>(data); };
        const auto textOf = [](const PropertyMaps& maps, const std::string& part, const std::string& member) {
            const auto map = maps.find(part);
            const auto value = map == maps.end() ? PropertyMap::const_iterator() : map->second.find(member);
            return map == maps.end() || value == map->second.end() ? "" : ToJson(value->second);
        };
        const PropertyMaps before = read(reward->before);
        PropertyMaps joined = read(theirs);
        for (const auto& [part, members] : read(reward->data))
            for (const auto& [member, value] : members)
                if (ToJson(value) != textOf(before, part, member)) joined[part][member] = value;
        reward->data = ToBinary(joined);
        reward->before = theirs;
        ReplaceObject(*reward);
    } catch (const FormatError&) {  // theirs can't be read, so ours takes its place
        LogFailure(truckOID);
    }
    LiveryLookChanged(truckOID, kCustomised);
    NoteNeedsOfTruck(truckOID);
}

void DeleteRewardInfoForTruck(int truckOID) {
    try {
        if (RecordStore* store = ObjectDb()) store->RemoveWithKey<RewardInfo>(std::to_string(truckOID));
        LiveryLookChanged(truckOID, kCustomised);
        NoteNeedsOfTruck(truckOID);
    } catch (const std::exception&) {
        LogFailure(truckOID);
    }
}

}  // namespace game::Database
