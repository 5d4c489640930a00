#include "game/screens/menus/keeps_width.h"

#include <algorithm>
#include <cmath>

#include "engine/render/camera.h"
#include "game/driving/cameras/camera_base.h"

using namespace engine;

namespace game {

void KeepsWidth::OnAwake() {
    const auto* const driver = Get<CameraBase>();
    fieldOfView_ = driver && driver->defaultFov > 0 ? driver->defaultFov : Get<Camera>()->FieldOfView();
}

void KeepsWidth::OnLateUpdate() {
    Camera& camera = *Get<Camera>();
    const float wider = std::max(leastAspect / camera.Aspect(), 1.f);
    const float fieldOfView = 2 * std::atan(wider * std::tan(fieldOfView_ / 2 * kRadians)) / kRadians;
    camera.SetFieldOfView(fieldOfView);
    if (auto* const driver = Get<CameraBase>()) driver->defaultFov = fieldOfView;
}

void KeepsWidth::Describe(Type<KeepsWidth>& t) {
    t.Name("KeepsWidth").Base<Behaviour>();
    t.Field("leastAspect", &KeepsWidth::leastAspect);
}

}  // namespace game
