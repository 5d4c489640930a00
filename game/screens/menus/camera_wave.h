#pragma once

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// Lets a camera that stands still drift a little, as if somebody held it. It must have no parent that moves it.
class CameraWave final : public engine::Behaviour {
public:
    bool active = true;
    float positionFrequency = 0.045f, rotationFrequency = 0.035f;
    engine::Vec3 positionStrength, rotationStrength;  // what it drifts around: at first where it stood; degrees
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
