#include "game/driving/vehicle/truck_cameras.h"
#include "engine/render/camera.h"
#include "game/data/store/settings.h"
#include "game/driving/cameras/camera_follow.h"
#include "game/driving/cameras/camera_look_at.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"

using namespace engine;
using game::Generator::Cameras;

namespace game {

using Database::SystemPropertyEnum;

void TruckCameras::SetCameraAngles(std::vector<std::string> names) {
    if (names.empty()) return;
    currentCamera_ = {0, int(names.size()) - 1};
    cameraAngles_ = std::move(names);
}

void TruckCameras::ChangeCamera(int index, bool playerChanged) {
    if (cameraAngles_.empty()) return;
    currentCamera_.SetValue(index);
    const bool found = Cameras::EnableCamera(cameraAngles_[currentCamera_.Value()]);
    const Camera* const view = found ? Cameras::CurrentRenderCamera() : nullptr;
    if (UIButtonDrive* controls = UIButtonDrive::Instance(); controls && view)
        controls->ChangeForwardObject(view->GetObject());
    if (playerChanged) Database::SetSystemProperty(SystemPropertyEnum::PreferredCamera, currentCamera_.Value());
}

void TruckCameras::ChangePreferredCamera() {
    const auto preferred = Database::GetSystemProperty(SystemPropertyEnum::PreferredCamera);
    ChangeCamera(preferred ? preferred->valInt : 0, true);
}

// Skips cameras of this kind, but never goes round more than once.
template <class Kind> void TruckCameras::SkipCameras(int (lint::*step)()) {
    for (size_t tried = 1; tried < cameraAngles_.size(); tried++) {
        if (!dynamic_cast<Kind*>(Cameras::Find(cameraAngles_[currentCamera_.Value()]))) return;
        (currentCamera_.*step)();
    }
}

void TruckCameras::NextCamera(bool skipLookAtIndividualCameras, bool skipLookAtGroupCamera) {
    currentCamera_.Next();
    if (skipLookAtIndividualCameras) SkipCameras<CameraLookAt>(&lint::Next);
    if (skipLookAtGroupCamera) SkipCameras<CameraLookAtGroup>(&lint::Next);
    ChangeCamera(currentCamera_.Value(), true);
}

void TruckCameras::PreviousCamera(bool skipLookAtIndividualCameras) {
    currentCamera_.Previous();
    if (skipLookAtIndividualCameras) SkipCameras<CameraLookAt>(&lint::Previous);
    else SkipCameras<CameraLookAtGroup>(&lint::Previous);
    ChangeCamera(currentCamera_.Value(), true);
}

void TruckCameras::NextCameraScreenshot() {
    currentCamera_.Next();
    SkipCameras<CameraFollow>(&lint::Next);
    ChangeCamera(currentCamera_.Value(), false);
}

}  // namespace game
