#include "game/qa/remote/material_preview.h"

#include <algorithm>

#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/rendering/eclipse.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/preview_shapes.h"

using namespace engine;

namespace game {
namespace {

struct PreviewShape {
    std::string_view name;
    Vec3 turn;
    float scale;
};
constexpr PreviewShape kShapes[] = {
    {"sphere", {}, 1},
    {"cube", {20, 35, 0}, 0.85f},
    {"cylinder", {15, 25, 0}, 0.85f},
    {"capsule", {15, 25, 0}, 0.7f},
    {"plane", {-60, 0, 0}, 0.18f},
    {"quad", {}, 1.4f},
};

const PreviewShape& NormalizeShape(std::string_view name) {
    std::string small(name);
    std::ranges::transform(small, small.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    const auto* const shape = std::ranges::find(kShapes, small, &PreviewShape::name);
    return shape == std::end(kShapes) ? kShapes[0] : *shape;
}

// A small studio far below the world. It is there only while a picture is taken, since its lights would reach the level.
struct Rig {
    Ref<SceneObject> root;
    MeshFilter* filter = nullptr;
    MeshRenderer* renderer = nullptr;
    Camera* camera = nullptr;
};

SceneObject& Place(const char* name, Transform& root, Vec3 at) {
    SceneObject& object = SceneObject::Create(name, &root);
    object.GetTransform().SetLocalPosition(at);
    object.GetTransform().LookAt(root.Position());
    return object;
}

void AddLight(const char* name, Transform& root, Vec3 at, float intensity, Colour tint) {
    Light& light = Place(name, root, at).Add<Light>();
    light.kind = LightKind::Sun, light.intensity = intensity, light.tint = tint;
}

Rig& EnsureRig() {
    static Rig& rig = *new Rig;
    if (rig.root) return rig;
    rig.root = &SceneObject::Create("__SnagwireMaterialPreview__");
    rig.root->KeepAcrossLoads();
    rig.root->SetActive(false);
    rig.root->SetHidden(HideFlags::HiddenAndNeverSaved);
    Transform& root = rig.root->GetTransform();
    root.SetPosition({0, -10'000, 0});
    SceneObject& object = SceneObject::Create("PreviewObject", &root);
    rig.filter = &object.Add<MeshFilter>();
    rig.renderer = &object.Add<MeshRenderer>();
    rig.camera = &Place("PreviewCam", root, {0, 0, -2.2f}).Add<Camera>();
    rig.camera->SetEnabled(false);
    rig.camera->SetClearing(ClearWith::Colour);
    rig.camera->SetBackground(Colour(0.18f, 0.18f, 0.18f));
    rig.camera->SetFieldOfView(30);
    rig.camera->SetNear(0.1f);
    rig.camera->SetFar(10);
    AddLight("PreviewLight", root, {1.5f, 2, -1.5f}, 1, Colour::White());
    AddLight("PreviewFillLight", root, {-1, -0.5f, -2}, 0.4f, Colour(0.8f, 0.85f, 1));
    return rig;
}

void ApplyShape(Rig& rig, const PreviewShape& shape) {
    rig.filter->SetSharedMesh(&PreviewMesh(shape.name));
    Transform& place = rig.filter->GetTransform();
    place.SetLocalRotation(Quat::Euler(shape.turn));
    place.SetLocalScale(Vec3::One() * shape.scale);
}

}  // namespace

Task<Image> MaterialPreviewRenderer::Render(Material& material, int size, std::string shape) {
    Rig& rig = EnsureRig();
    ApplyShape(rig, NormalizeShape(shape));
    rig.renderer->SetSharedMaterial(&material);
    Task<Image> picture;
    {
        const Eclipse dark;
        rig.root->SetActive(true);
        picture = PictureOf(*rig.camera, {.width = size, .height = size, .depthBits = 24, .samples = 4});
        rig.root->SetActive(false);  // the picture has been drawn, though perhaps not read yet
    }
    co_return co_await std::move(picture);
}

}  // namespace game
