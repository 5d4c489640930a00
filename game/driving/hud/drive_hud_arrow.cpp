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
    arrow_ = hud_->Find("drive-arrow");
    WireCallback<doc::TransitionEnd>(arrow_, [this](doc::TransitionEnd&) {
        if (!arrowVisible_ && arrowCamera_) arrowCamera_->SetEnabled(false);
    });
}

void UIButtonDriveHud::SetArrowModel(Mesh* mesh, Material* material) {
    arrowMesh_ = mesh;
    arrowMaterial_ = material;
}
void UIButtonDriveHud::SetArrowVisible(bool visible) {
    arrowVisible_ = visible;
    ApplyArrow();
}
void UIButtonDriveHud::SetArrowBearing(float yaw) {
    arrowYaw_ = yaw;
    if (arrowModel_) arrowModel_->GetTransform().SetLocalEulerAngles({0, yaw, 0});
}

void UIButtonDriveHud::ApplyArrow() {
    if (!arrow_) return;
    if (arrowVisible_) {
        if (!arrowModel_ && arrowMesh_ && arrowMaterial_) BuildArrow();
        if (arrowCamera_) arrowCamera_->SetEnabled(true);
    }
    if (arrowTexture_) arrow_->Inline().BackgroundImage(static_cast<Texture*>(arrowTexture_.Get()));
    arrow_->Class("arrow-faded", !arrowVisible_);
}

void UIButtonDriveHud::BuildArrow() {
    const int layer = Layers::Index("Arrow");
    SceneObject& rig = SceneObject::Create("DriveArrowRig", &GetTransform());
    arrowModel_ = &SceneObject::Create("Arrow", &rig.GetTransform());
    arrowModel_->SetLayer(layer);
    arrowModel_->Add<MeshFilter>().SetSharedMesh(arrowMesh_.Get());
    auto& renderer = arrowModel_->Add<MeshRenderer>();
    renderer.SetSharedMaterial(arrowMaterial_.Get());
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
    SetArrowBearing(arrowYaw_);

    arrowTexture_ =
        &RenderTexture::Create("DriveArrow", {.width = kArrowTextureSize, .height = kArrowTextureSize, .depthBits = 16});
    SceneObject& eye = SceneObject::Create("ArrowCamera", &rig.GetTransform());
    eye.GetTransform().SetLocalEulerAngles({kArrowCameraPitch, 0, 0});
    eye.GetTransform().SetPosition(rig.GetTransform().Position() - eye.GetTransform().Forward() * kArrowCameraDistance);
    arrowCamera_ = &eye.Add<Camera>();
    arrowCamera_->SetHalfHeight(kArrowCameraSize);
    arrowCamera_->SetNear(0.1f);
    arrowCamera_->SetFar(4);
    arrowCamera_->SetClearing(ClearWith::Colour);
    arrowCamera_->SetBackground({0.35f, 0, 0, 0});
    arrowCamera_->SetMask(1u << layer);
    arrowCamera_->SetTarget(arrowTexture_.Get());
}

}  // namespace game
