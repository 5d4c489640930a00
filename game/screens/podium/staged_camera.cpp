#include "game/screens/podium/staged_camera.h"

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/factory/cameras.h"
#include "game/screens/menus/camera_wave.h"

using namespace engine;

namespace game {

using Generator::Cameras;

StagedCamera::StagedCamera(std::string name, Object& owner) : name_(std::move(name)) {
    if (const CameraBase* const now = Cameras::CurrentCamera()) before_ = now->displayName;
    camera_ = &Cameras::CreateStatic(name_, owner, nullptr, FieldOfView, false);
    camera_->selectedCamera->SetOrder(100);  // drawn over the level editor's camera
    Cameras::EnableCamera(name_);
    alive_++;
}

void StagedCamera::LeaveRoom(Vec2 share) {
    if (camera_) camera_->selectedCamera->SetLensShift(Vec2{-share.x, share.y} / 2);
}

StagedCamera::~StagedCamera() {
    alive_--;
    if (!camera_) return;
    const bool shown = Cameras::CurrentCamera() == camera_.Get();
    Cameras::Remove(name_);
    if (shown) Cameras::EnableCamera(before_);
}

void StagedCamera::Look(Vec3 from, Vec3 at, float positionFloat, float rotationFloat) {
    if (!camera_) return;
    camera_->GetObject().GetOrAdd<CameraWave>().Configure(from, Quat::Look(at - from).Angles(), positionFloat,
                                                          rotationFloat);
}

}  // namespace game
