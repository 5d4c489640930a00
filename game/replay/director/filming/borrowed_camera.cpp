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

BorrowedCamera::BorrowedCamera() : _bars(&MakeBars()), _shadow(Find::First<ProjectedShadow>()) {
    if (CameraBase* controller = Generator::Cameras::CurrentCamera(); controller && controller->selectedCamera) {
        _controller = controller, _controllerWasEnabled = controller->Enabled();
        controller->SetEnabled(false);
        _camera = controller->selectedCamera, _cameraParent = _camera->GetTransform().Parent();
        _camera->GetTransform().SetParent(nullptr, Keep::World);
    } else {
        _camera = &SceneObject::Create("ReplayCamera").Add<Camera>();
        _camera->GetObject().Add<AudioListener>();
    }
    _originalFov = _camera->FieldOfView();
    _camera->SetEnabled(true);
    if (_shadow) _shadowWasOn = _shadow->Target();
}

BorrowedCamera::~BorrowedCamera() {
    if (_bars) Destroy(&_bars->GetObject());
    if (_shadow) _shadow->SetTarget(_shadowWasOn.Get());
    if (!_camera) return;
    if (_controller.IsNull()) {
        Destroy(&_camera->GetObject());
        return;
    }
    _camera->SetPart(kFullViewport), _camera->SetFieldOfView(_originalFov);
    if (_cameraParent) _camera->GetTransform().SetParent(_cameraParent.Get(), Keep::World);
    if (_controller) _controller->SetEnabled(_controllerWasEnabled);
}

Camera* BorrowedCamera::Get() const { return _camera.Get(); }

directing::View BorrowedCamera::Now() const {
    return {_camera->GetTransform().Position(), _camera->GetTransform().Rotation(), _camera->FieldOfView()};
}

void BorrowedCamera::Show(const directing::View& view) {
    _camera->GetTransform().SetPose(view.position, view.rotation);
    _camera->SetFieldOfView(view.fov);
}

void BorrowedCamera::SetViewport(const Rect& part) {
    _camera->SetPart(part);
    if (_bars) _bars->SetEnabled(part != kFullViewport);
}

void BorrowedCamera::Shade(Transform& truck) {
    if (_shadow && _shadow->Target() != &truck) _shadow->SetTarget(&truck);
}

void BorrowedCamera::Draw(const directing::View& view, RenderTexture& into, Behaviour* without) {
    struct Restore {
        BorrowedCamera& self;
        Behaviour* step;
        directing::View view = self.Now();
        Rect part = self._camera->Part();
        RenderTexture* target = self._camera->Target();

        ~Restore() {
            self.Show(view), self._camera->SetTarget(target), self._camera->SetPart(part);
            if (step) step->SetEnabled(true);
        }
    } const restore{*this, without && without->Enabled() ? without : nullptr};
    if (without) without->SetEnabled(false);
    Show(view), _camera->SetTarget(&into), _camera->SetPart(kFullViewport);
    _camera->Draw();
}

}  // namespace game
