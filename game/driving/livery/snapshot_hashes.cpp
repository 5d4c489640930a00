#include "game/driving/livery/snapshot_hashes.h"

#include <fmt/format.h>

#include <filesystem>
#include <vector>

#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/codec.h"
#include "game/driving/livery/truck_dress.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::ZOZizizaClient {

static std::string HashOf(SerializationHelper::Saveables parts) {
    try {
        return Sha256(ToBinary(SerializationHelper::SaveDataToPropertyMaps(parts)));
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[ZOZizizaClient] The truck's hash failed: {}", error.what()));
        return {};
    }
}

std::string ComputeTruckSnapshotHash(const SceneObject* truckRoot) {
    return truckRoot ? HashOf(truckRoot->GetAll<ISaveableComponentData>(Where::Below, Inactive::Include)) : "";
}

std::string ComputeTruckRewardSnapshotHash(const SceneObject* truckRoot) {
    if (!truckRoot) return {};
    List<ISaveableComponentData*> worn;
    for (ITruckDress* part : truckRoot->GetAll<ITruckDress>(Where::Below, Inactive::Include))
        if (auto* saved = dynamic_cast<ISaveableComponentData*>(part); saved && part->IsUnlocked()) worn.push_back(saved);
    return HashOf(worn);
}

std::string ComputeLiverySourceSignature(std::string_view eventObjectId) {
    if (eventObjectId.empty()) return {};
    const CacheEntry entry = FileCache::Get(TierFor(eventObjectId), CacheKeys::LiverySkinKtx2(eventObjectId));
    const auto path = entry.ExistingPath();
    if (!path) return {};
    std::error_code failure;
    const auto size = std::filesystem::file_size(*path, failure);
    return failure ? "" : fmt::format("{}:{}", size, entry.LastWriteTimeUtc().ticks);
}

std::string ComputeIconGateHash(const SceneObject* truckRoot, std::string_view eventObjectId) {
    const std::string worn = ComputeTruckRewardSnapshotHash(truckRoot), paint = ComputeLiverySourceSignature(eventObjectId);
    return worn.empty() && paint.empty() ? "" : worn + "|" + paint;
}

}  // namespace game::ZOZizizaClient
