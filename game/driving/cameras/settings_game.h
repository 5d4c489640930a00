#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"

namespace engine {
class Transform;
}

namespace game {

class CameraBase;
class TruckRoot;

// The cameras that a truck has in play: behind it, on it, beside the track, and around it.
struct SettingsGame {
    // Registers the cameras with the truck as their owner, and gives it the names that its player may step through. With
    // canUseLookAt the player may choose each camera beside the track, not only the director who cuts between them. In an
    // arena: the cameras stand where the first four children of `levelCameras` are.
    static std::vector<CameraBase*> CreateCameras(TruckRoot&, const engine::Transform& levelCameras, bool canUseLookAt);
    // Makes the cameras for a level that a player has built.
    static std::vector<CameraBase*> CreateCameras(TruckRoot&, std::span<const engine::Vec3> tvCameras, bool canUseLookAt);

    // Where a camera of this name sits on the truck. If there is no pivot for it, that is the chassis.
    static engine::Transform& GetTruckCameraPivot(TruckRoot&, std::string_view cameraName);
    static engine::Transform* FindCameraPivotInHierarchy(TruckRoot&, std::string_view cameraName);  // nullptr: none
};

}  // namespace game
