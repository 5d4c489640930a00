#include "game/editor/viewport/view_camera.h"

#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/runtime_scene_editor.h"

using namespace engine;

namespace game {

Camera* ViewCamera::Active() {
    if (const auto* editor = RuntimeSceneEditor::Instance(); editor && editor->Camera())
        if (Camera& own = editor->Camera()->ActiveCamera(); own.ActiveAndEnabled()) return &own;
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

bool ViewCamera::Touches(const Mat4& toPicture, const Bounds& box) {
    const auto row = [&](int i) {
        return Vec4{toPicture.m[i], toPicture.m[4 + i], toPicture.m[8 + i], toPicture.m[12 + i]};
    };
    for (int axis = 0; axis < 3; axis++)
        for (const Vec4 side : {row(3) + row(axis), row(3) - row(axis)}) {
            const Vec3 normal{side.x, side.y, side.z}, reach{std::abs(side.x), std::abs(side.y), std::abs(side.z)};
            if (Dot(normal, box.centre) + Dot(reach, box.half) + side.w < 0) return false;
        }
    return true;
}

}  // namespace game
