#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// Lets a camera that stands still drift a little, as if somebody held it. No parent may move the camera.
class CameraWave final : public engine::Behaviour {
public:
    bool active = true;
    float positionFrequency = 0.045f, rotationFrequency = 0.035f;
    // The pose around which it drifts: a position, and angles in degrees
    engine::Vec3 positionStrength, rotationStrength;
    float positionAmplitude = 1, rotationAmplitude = 1;

    void Configure(engine::Vec3 anchorPos, engine::Vec3 anchorEuler, float positionAmplitude, float rotationAmplitude);
    void Apply();

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<CameraWave>&);

private:
    float seed_ = 0;
};

}  // namespace game
