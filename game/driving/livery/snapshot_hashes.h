#pragma once

#include <string>
#include <string_view>

namespace engine {
class SceneObject;
}

// Short texts that change when a truck does. Empty: nothing to tell, or it failed.
namespace game::ZOZizizaClient {

std::string ComputeTruckSnapshotHash(const engine::SceneObject* truckRoot);        // all that is saved of it
std::string ComputeTruckRewardSnapshotHash(const engine::SceneObject* truckRoot);  // what its icon shows of it
std::string ComputeLiverySourceSignature(std::string_view eventObjectId);          // of the paint in the file cache
std::string ComputeIconGateHash(const engine::SceneObject* truckRoot, std::string_view eventObjectId);  // the last two

}  // namespace game::ZOZizizaClient
