#include "game/run/drag/finish_camera.h"

#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_smooth_look.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

void WatchFinishOf(TruckRoot& competitor, TruckRoot& player) {
    using Generator::Cameras;
    CameraSmoothLookFrame& camera = Cameras::CreateLookFrame("Look Frame", competitor, competitor.chassis->GetTransform(),
                                                             player.chassis->GetTransform(), *player.chassis, false);
    camera.distance = 5;
    camera.height = 3;
    camera.damping = 1.2f;
    camera.rotationDamping = 3;
    camera.trackingLead = 0.5f;
    if (const CameraBase* before = Cameras::CurrentCamera())
        camera.GetTransform().SetPose(before->GetTransform().Position(), before->GetTransform().Rotation());
    Cameras::EnableCamera("Look Frame");
}

}  // namespace game
