#include "game/driving/cameras/camera_static.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void CameraStatic::Init() { originalRotation = GetTransform().EulerAngles(); }

void CameraStatic::OnLateUpdate() {
    if (!parent) return;
    const Vec3 theirs = parent->EulerAngles();
    const Vec3 angles{lockAxis.x == 1 ? originalRotation.x : theirs.x, lockAxis.y == 1 ? originalRotation.y : theirs.y,
                      lockAxis.z == 1 ? originalRotation.z : theirs.z};
    GetTransform().SetPose(parent->Position() + position, Quat::Euler(angles));
}

void CameraStatic::Describe(Type<CameraStatic>& t) {
    t.Name("CameraStatic").Base<CameraBase>();
    t.Field("parent", &CameraStatic::parent);
    t.Field("position", &CameraStatic::position);
    t.Field("lockAxis", &CameraStatic::lockAxis);
}

}  // namespace game
