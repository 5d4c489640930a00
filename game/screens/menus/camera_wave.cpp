#include "game/screens/menus/camera_wave.h"

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void CameraWave::OnAwake() {
    seed_ = Random::Shared().Range(0.f, 1.f);
    positionStrength = GetTransform().LocalPosition();
    rotationStrength = GetTransform().LocalRotation().Angles();
}

void CameraWave::Configure(Vec3 anchorPos, Vec3 anchorEuler, float position, float rotation) {
    positionStrength = anchorPos;
    rotationStrength = anchorEuler;
    positionAmplitude = position;
    rotationAmplitude = rotation;
    active = true;
    Apply();
}

void CameraWave::Apply() {
    const auto drift = [this](float row, float frequency) {
        const auto along = [&](float axis) { return Noise(seed_ + row + axis, float(Time::Now()) * frequency) - 0.75f; };
        return Vec3{along(0), along(1), along(2)};
    };
    GetTransform().SetPosition(positionStrength + drift(0, positionFrequency) * positionAmplitude);
    GetTransform().SetLocalRotation(Quat::Euler(rotationStrength + drift(3, rotationFrequency) * rotationAmplitude));
}

void CameraWave::OnLateUpdate() {
    if (active) Apply();
}

void CameraWave::Describe(Type<CameraWave>& t) { t.Name("CameraWave").Base<Behaviour>(); }

}  // namespace game
