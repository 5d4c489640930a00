#include "game/driving/cameras/cameras.h"

#include "engine/scene/find.h"
#include "game/driving/cameras/camera_follow.h"

using namespace engine;

namespace game {

void Cameras::SetFollow(bool freeRotation, Transform& target, float smoothTime) {
    for (CameraFollow* camera : Find::All<CameraFollow>()) camera->SetFollowTarget(&target, freeRotation, smoothTime);
}

}  // namespace game
