#include "game/replay/director/filming/borrowed_camera.h"

#include "engine/audio/source.h"
#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/framework/rendering/projected_shadow.h"

using namespace engine;

namespace game {
namespace {

constexpr Colour kBarsColour{17 / 255.f, 17 / 255.f, 17 / 255.f};
constexpr float kBarsDepth = -100;

Camera& MakeBars() {
    Camera& bars = SceneObject::Create("ReplayBars").Add<Camera>();
    bars.SetClearing(ClearWith::Colour), bars.SetBackground(kBarsColour);
    bars.SetMask(0), bars.SetOrder(kBarsDepth), bars.SetEnabled(false);
    return bars;
}

}  // namespace

BorrowedCamera::BorrowedCamera() : bars_(&MakeBars()), shadow_(Find::First<ProjectedShadow>()) {
    if (CameraBase* controller = Generator::Cameras::CurrentCamera(); controller && controller->selectedCamera) {
        controller_ = controller, controllerWasEnabled_ = controller->Enabled();
        controller->SetEnabled(false);
        camera_ = controller->selectedCamera, cameraParent_ = camera_->GetTransform().Parent();
        camera_->GetTransform().SetParent(nullptr, Keep::World);
    } else {
        camera_ = &SceneObject::Create("ReplayCamera").Add<Camera>();
        camera_->GetObject().Add<AudioListener>();
    }
    originalFov_ = camera_->FieldOfView();
    wasReduced_ = camera_->Reduced();
    camera_->SetReduced(false);  // the broadcast's texts are part of the picture, and must stay sharp
    camera_->SetEnabled(true);
    if (shadow_) shadowWasOn_ = shadow_->Target();
}

BorrowedCamera::~BorrowedCamera() {
    if (bars_) Destroy(&bars_->GetObject());
    if (shadow_) shadow_->SetTarget(shadowWasOn_.Get());
    if (!camera_) return;
    if (controller_.IsNull()) {
        Destroy(&camera_->GetObject());
        return;
    }
    camera_->SetPart(kFullViewport), camera_->SetFieldOfView(originalFov_), camera_->SetReduced(wasReduced_);
    if (cameraParent_) camera_->GetTransform().SetParent(cameraParent_.Get(), Keep::World);
    if (controller_) controller_->SetEnabled(controllerWasEnabled_);
}

Camera* BorrowedCamera::Get() const { return camera_.Get(); }

directing::View BorrowedCamera::Now() const {
    return {camera_->GetTransform().Position(), camera_->GetTransform().Rotation(), camera_->FieldOfView()};
}

void BorrowedCamera::Show(const directing::View& view) {
    camera_->GetTransform().SetPose(view.position, view.rotation);
    camera_->SetFieldOfView(view.fov);
}

void BorrowedCamera::SetViewport(const Rect& part) {
    camera_->SetPart(part);
    if (bars_) bars_->SetEnabled(part != kFullViewport);
}

void BorrowedCamera::Shade(Transform& truck) {
    if (shadow_ && shadow_->Target() != &truck) shadow_->SetTarget(&truck);
}

void BorrowedCamera::Draw(const directing::View& view, RenderTexture& into, Behaviour* without) {
    struct Restore {
        BorrowedCamera& self;
        Behaviour* step;
        directing::View view = self.Now();
        Rect part = self.camera_->Part();
        RenderTexture* target = self.camera_->Target();

        ~Restore() {
            self.Show(view), self.camera_->SetTarget(target), self.camera_->SetPart(part);
            if (step) step->SetEnabled(true);
        }
    } const restore{*this, without && without->Enabled() ? without : nullptr};
    if (without) without->SetEnabled(false);
    Show(view), camera_->SetTarget(&into), camera_->SetPart(kFullViewport);
    camera_->Draw();
}

}  // namespace game
