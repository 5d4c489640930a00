#include "game/screens/menus/keeps_width.h"

#include <algorithm>
#include <cmath>

#include "engine/render/camera.h"
#include "game/driving/cameras/camera_base.h"

using namespace engine;

namespace game {

void KeepsWidth::OnAwake() {
    const auto& camera = *Get<CameraBase>();
    fieldOfView_ = camera.defaultFov > 0 ? camera.defaultFov : camera.selectedCamera->FieldOfView();
}

void KeepsWidth::OnLateUpdate() {
    auto& camera = *Get<CameraBase>();
    const float wider = std::max(leastAspect / camera.selectedCamera->Aspect(), 1.f);
    camera.defaultFov = 2 * std::atan(wider * std::tan(fieldOfView_ / 2 * kRadians)) / kRadians;
    camera.selectedCamera->SetFieldOfView(camera.defaultFov);
}

void KeepsWidth::Describe(Type<KeepsWidth>& t) { t.Name("KeepsWidth").Base<Behaviour>(); }

}  // namespace game
