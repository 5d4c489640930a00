#pragma once

#include <string>
#include <vector>

#include "game/framework/util/lint.h"

namespace game {

// The cameras that the driver steps through, by their names in Generator::Cameras. The choice is kept for the next run.
class TruckCameras {
public:
    // sets the cameras that the driver may use. The first is the current one
    void SetCameraAngles(std::vector<std::string>);
    const std::vector<std::string>& CameraAngles() const { return cameraAngles_; }
    void ChangeCamera(int index, bool playerChanged);  // what the player changes is kept for the next run
    void ChangePreferredCamera();                      // goes to the camera that the player had in the last run
    void NextCamera(bool skipLookAtIndividualCameras, bool skipLookAtGroupCamera);
    void PreviousCamera(bool skipLookAtIndividualCameras);  // false: skips groups instead
    void NextCameraScreenshot();                            // the next camera that doesn't follow the truck

private:
    template <class Kind> void SkipCameras(int (lint::*step)());

    std::vector<std::string> cameraAngles_;
    lint currentCamera_{0, 0};
};

}  // namespace game
