#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/maths.h"

namespace game::speed {

class LonePinata;

// Where trucks are driven to see how cameras fare there.
struct CameraPlace {
    engine::Vec3 start;
    engine::Quat heading;
    std::vector<engine::Vec3> television;
    std::vector<engine::Vec3> targets;  // things to ram and to back into, and corners
    std::shared_ptr<LonePinata> pinata = {};
};

// "level_07"; "free_roam", where a piñata hangs; or "woods", which the editor makes, saves and loads. Gives frames to the game
// until it is there.
CameraPlace OpenCameraPlace(const std::string& name);

}  // namespace game::speed
