// The cameras that the driver steps through. His choice is kept for the next run.
#include "engine/render/camera.h"
#include "game/data/store/settings.h"
#include "game/driving/cameras/camera_follow.h"
#include "game/driving/cameras/camera_look_at.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;
using game::Generator::Cameras;

namespace game {

using Database::SystemPropertyEnum;

void CarController::SetCameraAngles(std::vector<std::string> names) {
    if (names.empty()) return;
    currentCamera_ = {0, int(names.size()) - 1};
    cameraAngles_ = std::move(names);
}

void CarController::ChangeCamera(int index, bool playerChanged) {
    if (cameraAngles_.empty()) return;
    currentCamera_.SetValue(index);
    const bool found = Cameras::EnableCamera(cameraAngles_[currentCamera_.Value()]);
    const Camera* const view = found ? Cameras::CurrentRenderCamera() : nullptr;
    if (UIButtonDrive* controls = UIButtonDrive::Instance(); controls && view)
        controls->ChangeForwardObject(view->GetObject());
    if (playerChanged) Database::SetSystemProperty(SystemPropertyEnum::PreferredCamera, currentCamera_.Value());
}

void CarController::ChangePreferredCamera() {
    const auto preferred = Database::GetSystemProperty(SystemPropertyEnum::PreferredCamera);
    ChangeCamera(preferred ? preferred->valInt : 0, true);
}

// Goes on over cameras of a kind, but never further than once round.
template <class Kind> void CarController::SkipCameras(int (game::lint::*step)()) {
    for (size_t tried = 1; tried < cameraAngles_.size(); tried++) {
        if (!dynamic_cast<Kind*>(Cameras::Find(cameraAngles_[currentCamera_.Value()]))) return;
        (currentCamera_.*step)();
    }
}

void CarController::NextCamera(bool skipLookAtIndividualCameras, bool skipLookAtGroupCamera) {
    currentCamera_.Next();
    if (skipLookAtIndividualCameras) SkipCameras<CameraLookAt>(&lint::Next);
    if (skipLookAtGroupCamera) SkipCameras<CameraLookAtGroup>(&lint::Next);
    ChangeCamera(currentCamera_.Value(), true);
}

void CarController::PreviousCamera(bool skipLookAtIndividualCameras) {
    currentCamera_.Previous();
    if (skipLookAtIndividualCameras) SkipCameras<CameraLookAt>(&lint::Previous);
    else SkipCameras<CameraLookAtGroup>(&lint::Previous);
    ChangeCamera(currentCamera_.Value(), true);
}

void CarController::NextCameraScreenshot() {
    currentCamera_.Next();
    SkipCameras<CameraFollow>(&lint::Next);
    ChangeCamera(currentCamera_.Value(), false);
}

}  // namespace game
