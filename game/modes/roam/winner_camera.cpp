#include "game/modes/roam/winner_camera.h"

#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"

namespace game {

CameraRotate& CreateWinnerCamera(engine::Object& owner, engine::Transform& truck) {
    CameraRotate& camera = Generator::Cameras::CreateRotate(kWinnerCamera, owner, truck, false);
    camera.autoRotate = true;
    camera.rotateXSpeed = 0.02f;  // one round in 18 seconds
    camera.distance = 11;
    camera.lookAtHeight = 2.5f;  // leaves room for the mark over the truck, below the winner's name
    camera.staysBeforeWalls = true;
    camera.y = camera.idealYAngle = 14, camera.useIdealYAngle = true;
    return camera;
}

}  // namespace game
