#include "game/RuntimeEditor/package_runtime_editor/viewport/view_camera.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

Camera* ViewCamera::Active() {
    if (Camera* main = Camera::Main()) return main;

    Camera* last = nullptr;
    for (Camera* camera : Camera::All())
        if (!camera->Target() && (!last || camera->Order() > last->Order())) last = camera;
    return last;
}

Mat4 ViewCamera::PickMatrix(const Camera& camera, const Rect& pixels) {
    const RectInt part = camera.PixelPart();
    const Vec2 scale{float(part.width) / pixels.width, float(part.height) / pixels.height};
    const Vec2 centre = pixels.Centre() - Vec2{float(part.x), float(part.y)};
    const Vec2 projected{2 * centre.x / float(part.width) - 1, 2 * centre.y / float(part.height) - 1};
    return Mat4::Pose({-projected.x * scale.x, -projected.y * scale.y, 0}, {}, {scale.x, scale.y, 1});
}

}  // namespace VYRGames::RuntimeEditor
