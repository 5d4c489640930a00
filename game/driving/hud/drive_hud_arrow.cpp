// The arrow of the drive HUD.
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/hud/drive_hud.h"

using namespace engine;

namespace game {

static constexpr float kArrowCameraPitch = 32.35f, kArrowCameraDistance = 2, kArrowCameraSize = 0.33f;
static constexpr int kArrowTextureSize = 512;

void UIButtonDriveHud::WireArrow() {
    arrow = hud->Find("drive-arrow");
    WireCallback<doc::TransitionEnd>(arrow, [this](doc::TransitionEnd&) {
        if (!arrowVisible && arrowCamera) arrowCamera->SetEnabled(false);
    });
}

void UIButtonDriveHud::SetArrowModel(Mesh* mesh, Material* material) {
    arrowMesh = mesh;
    arrowMaterial = material;
}
void UIButtonDriveHud::SetArrowVisible(bool visible) {
    arrowVisible = visible;
    ApplyArrow();
}
void UIButtonDriveHud::SetArrowBearing(float yaw) {
    arrowYaw = yaw;
    if (arrowModel) arrowModel->GetTransform().SetLocalEulerAngles({0, yaw, 0});
}

void UIButtonDriveHud::ApplyArrow() {
    if (!arrow) return;
    if (arrowVisible) {
        if (!arrowModel && arrowMesh && arrowMaterial) BuildArrow();
        if (arrowCamera) arrowCamera->SetEnabled(true);
    }
    if (arrowTexture) arrow->Inline().BackgroundImage(static_cast<Texture*>(arrowTexture.Get()));
    arrow->Class("arrow-faded", !arrowVisible);
}

void UIButtonDriveHud::BuildArrow() {
    const int layer = Layers::Index("Arrow");
    SceneObject& rig = SceneObject::Create("DriveArrowRig", &GetTransform());
    arrowModel = &SceneObject::Create("Arrow", &rig.GetTransform());
    arrowModel->SetLayer(layer);
    arrowModel->Add<MeshFilter>().SetSharedMesh(arrowMesh.Get());
    auto& renderer = arrowModel->Add<MeshRenderer>();
    renderer.SetSharedMaterial(arrowMaterial.Get());
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
    SetArrowBearing(arrowYaw);

    arrowTexture =
        &RenderTexture::Create("DriveArrow", {.width = kArrowTextureSize, .height = kArrowTextureSize, .depthBits = 16});
    SceneObject& eye = SceneObject::Create("ArrowCamera", &rig.GetTransform());
    eye.GetTransform().SetLocalEulerAngles({kArrowCameraPitch, 0, 0});
    eye.GetTransform().SetPosition(rig.GetTransform().Position() - eye.GetTransform().Forward() * kArrowCameraDistance);
    arrowCamera = &eye.Add<Camera>();
    arrowCamera->SetHalfHeight(kArrowCameraSize);
    arrowCamera->SetNear(0.1f);
    arrowCamera->SetFar(4);
    arrowCamera->SetClearing(ClearWith::Colour);
    arrowCamera->SetBackground({0.35f, 0, 0, 0});
    arrowCamera->SetMask(1u << layer);
    arrowCamera->SetTarget(arrowTexture.Get());
}

}  // namespace game
