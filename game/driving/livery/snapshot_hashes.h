#pragma once

#include <string>
#include <string_view>

namespace engine {
class SceneObject;
}

// Short texts that change when a truck does. Empty: nothing to tell, or it failed.
namespace game::ZOZizizaClient {

std::string ComputeTruckSnapshotHash(const engine::SceneObject* truckRoot);  // covers everything that is saved of the truck
// Covers only what shows on the truck's icon
std::string ComputeTruckRewardSnapshotHash(const engine::SceneObject* truckRoot);
std::string ComputeLiverySourceSignature(std::string_view eventObjectId);  // describes the paint in the file cache
// Combines the hash of what an icon shows with the signature of the paint
std::string ComputeIconGateHash(const engine::SceneObject* truckRoot, std::string_view eventObjectId);

}  // namespace game::ZOZizizaClient
