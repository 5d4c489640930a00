#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/maths.h"

namespace game::speed {

class LonePinata;

// A level in which the cameras are tested.
struct CameraPlace {
    engine::Vec3 start;
    engine::Quat heading;
    std::vector<engine::Vec3> television;
    std::vector<engine::Vec3> targets;  // the positions of things to ram and to back into, and of corners
    std::shared_ptr<LonePinata> pinata = {};
};

// Opens "level_07" or another arena; "free_roam", where a piñata hangs; or "woods", which the editor creates, saves and
// loads. Runs frames until the level is ready.
CameraPlace OpenCameraPlace(const std::string& name);

}  // namespace game::speed
