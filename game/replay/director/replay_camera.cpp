#include "game/replay/director/replay_camera.h"

#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/replay/director/filming/borrowed_camera.h"
#include "game/replay/director/filming/camera_moves.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

using namespace directing;

constexpr float kOrbitMinDistance = 4, kOrbitMaxDistance = 40, kOrbitLowestPitch = -10, kFreeMoveSpeed = 0.05f;
constexpr float kTransitionEpsilon = 0.001f;

constexpr float RatioOf(ReplayAspect aspect) {
    return aspect == ReplayAspect::Portrait ? 9 / 16.f : aspect == ReplayAspect::Square ? 1 : 16 / 9.f;
}

}  // namespace

ReplayCamera::ReplayCamera() = default;
ReplayCamera::~ReplayCamera() = default;

ReplayCamera& ReplayCamera::Attach(ReplayPlayer& player) {
    auto& director = player.GetObject().Add<ReplayCamera>();
    director._player = &player;
    director._borrowed = std::make_unique<BorrowedCamera>();
    director._free = director._borrowed->Now();
    director._set.emplace(player.Recording(), Lens{.originalFov = director._free.fov}, director._free.position);
    director._onCameraTruck = director.FocusTruck = director._set->focusTruck;
    if (player.Edit().CameraRegions.empty() && !player.Edit().CameraKeys.empty())
        director.Mode = ReplayCameraMode::Keyframed;
    director._compositor = &director.Camera()->GetObject().Add<ReplayCompositor>();
    director._compositor->Bind(player, director);
    return director;
}

void ReplayCamera::Release() {
    OnDestroy();
    Destroy(this);
}

void ReplayCamera::OnDestroy() {
    DestroyNow(_compositor.Get());
    _borrowed.reset();
}

Camera* ReplayCamera::Camera() const { return _borrowed ? _borrowed->Get() : nullptr; }
ReplayCompositor* ReplayCamera::Compositor() const { return _compositor.Get(); }

void ReplayCamera::Direct(ReplayEdit& edit, float start, float end) {
    MeasureLens();
    _set->lens.aspect = RatioOf(edit.Aspect);  // whatever window it is directed in
    _set->focusTruck = FocusTruck;
    _voices.recent = RecentVoices;
    _repeatAngles.Clear();
    _main.Cut();
    directing::Direct(*_set, _voices, edit, start, end);
}

void ReplayCamera::MeasureLens() {
    if (Camera()) _set->lens.aspect = Camera()->Aspect(), _set->lens.near = Camera()->Near();
}

// ---- Filming

void ReplayCamera::OnLateUpdate() {
    if (!_player || !Camera()) return;
    const float t = _player->CurrentTime();
    if (_pose && (Mode != ReplayCameraMode::Keyframed || t != _pose->time)) EndPose();
    FitViewport();
    MeasureLens();

    const ReplayCameraRegion* region =
        Mode == ReplayCameraMode::Cinematic
            ? _player->Edit().CameraRegionAt(std::min(t, _player->EndTime() - kTransitionEpsilon))
            : nullptr;
    _onCameraTruck = region ? region->Truck : FocusTruck;
    const View view = _pose ? ShootPosed() : ShootAt(_main, t, region);
    ShootOutgoing(t, view);
    _borrowed->Show(view);

    if (_compositor) _compositor->FocusDistance = Distance(view.position, _set->footage.Focus(_onCameraTruck, t));
    if (_player->Recording().HasTruck(_onCameraTruck))
        if (const CarController* truck = _player->Recording().Trucks[_onCameraTruck].Live.Get())
            _borrowed->Shade(truck->GetTransform());
}

View ReplayCamera::ShootAt(OperatorState& camera, float t, const ReplayCameraRegion* region) {
    View view = Shoot(camera, t, region);
    ApplyLensEffects(_set->footage, _player->Edit(), t, region ? region->Truck : FocusTruck, view);
    return view;
}

View ReplayCamera::Shoot(OperatorState& camera, float t, const ReplayCameraRegion* region) {
    const ReplayEdit& edit = _player->Edit();
    Assignment job{region ? region->Mode : Mode, region ? region->Truck : FocusTruck};
    if (job.mode == ReplayCameraMode::Orbit) {
        const Vec3 focus = _set->footage.SmoothedFocus(job.truck, t);
        const Quat turn = Quat::Euler({_orbitPitch, _orbitYaw, 0});
        View view{focus - turn * Vec3::Forward() * _orbitDistance, turn, _set->lens.originalFov};
        camera.Cut(), camera.KeepInSight(*_set, t, focus, view);
        return view;
    }
    if (job.mode == ReplayCameraMode::Free)
        return camera.Cut(), View{_free.position, _free.rotation, _set->lens.originalFov};
    if (job.mode == ReplayCameraMode::Keyframed)
        if (const auto keyed = Keyframed(_set->footage, edit.CameraKeys, t)) return camera.Cut(), *keyed;

    if (region && region->Shot != ReplayShot::None) job.directed = region;
    if (job.directed && edit.Replaying && StationShot(region->Shot) && region->Anchor == Vec3{}) {
        const int number = int(std::ranges::find(edit.Repeats, *edit.Replaying) - edit.Repeats.begin());
        job.directed = &_repeatAngles.RepeatAngle(*_set, edit, number, *region);
    }
    View view = camera.Operate(*_set, t, job);
    if (!job.directed || job.directed->Shot != ReplayShot::Crowd) camera.KeepTruckInView(*_set, t, job.truck, view);
    return view;
}

View ReplayCamera::ShootPosed() {
    std::vector<ReplayCameraKey>& keys = _player->Edit().CameraKeys;
    if (_pose->key >= 0 && _pose->key < std::ssize(keys))
        keys[_pose->key] = {keys[_pose->key].Time, _free.position, _free.rotation, _free.fov};
    return _free;
}

// During a transition the shot before it runs on, with a camera operator of its own.
void ReplayCamera::ShootOutgoing(float t, View view) {
    const ReplayEdit& edit = _player->Edit();
    float progress = 0;
    const ReplayTransition* transition = edit.TransitionAt(t, progress);
    const auto now = transition ? std::optional(*transition) : std::nullopt;
    if (std::exchange(_outgoingTransition, now) != now) _outgoing = {};
    if (!transition || !_compositor || transition->Time <= _player->StartTime() + kTransitionEpsilon) return;
    const float before = transition->Time - kTransitionEpsilon;
    if (Mode == ReplayCameraMode::Keyframed) view = Keyframed(_set->footage, edit.CameraKeys, before).value_or(view);
    if (Mode == ReplayCameraMode::Cinematic) view = ShootAt(_outgoing, t, edit.CameraRegionAt(before));
    _borrowed->Draw(view, _compositor->Outgoing(), _compositor.Get());
}

void ReplayCamera::FitViewport() {
    const Vec2 screen{float(Screen::Width()), float(Screen::Height())};
    if (Camera()->Target() || screen.x <= 0 || screen.y <= 0 || PreviewRect.width <= 0 || PreviewRect.height <= 0)
        return _borrowed->SetViewport(BorrowedCamera::kFullViewport);
    const float ratio = RatioOf(_player->Edit().Aspect), width = std::min(PreviewRect.width, PreviewRect.height * ratio);
    const Vec2 size{width, width / ratio}, corner = PreviewRect.Centre() - size / 2;
    _borrowed->SetViewport({corner.x / screen.x, corner.y / screen.y, size.x / screen.x, size.y / screen.y});
}

void ReplayCamera::RenderInset(int truck, std::string_view view, RenderTexture& target) {
    if (!_player || !Camera()) return;
    const float t = _player->CurrentTime();
    if (const auto pose = InsetPose(*_set, t, truck < 0 ? _set->footage.Partner(_onCameraTruck, t) : truck, view))
        _borrowed->Draw(*pose, target, _compositor.Get());
}

// ---- By hand

void ReplayCamera::Look(float dx, float dy) {
    if (Mode == ReplayCameraMode::Orbit) {
        _orbitYaw += 0.3f * dx;
        _orbitPitch = std::clamp(_orbitPitch - 0.3f * dy, kOrbitLowestPitch, kSteepestPitch);
    } else if (FreeLook()) {
        const auto [yaw, pitch] = AimAngles(_free.rotation * Vec3::Forward());
        _free.rotation = Quat::Euler({std::clamp(pitch - 0.2f * dy, -kSteepestPitch, kSteepestPitch), yaw + 0.2f * dx, 0});
    }
}

void ReplayCamera::Zoom(float delta) {
    if (Mode == ReplayCameraMode::Orbit)
        _orbitDistance = std::clamp((1 - 0.01f * delta) * _orbitDistance, kOrbitMinDistance, kOrbitMaxDistance);
    else if (FreeLook()) _free.position += _free.rotation * Vec3::Forward() * (delta * kFreeMoveSpeed * 4);
}

void ReplayCamera::Pan(float dx, float dy) {
    if (FreeLook()) _free.position += _free.rotation * Vec3{-dx, -dy, 0} * kFreeMoveSpeed;
}

void ReplayCamera::EnterFree() {
    _free = _borrowed->Now();
    Mode = ReplayCameraMode::Free;
}

void ReplayCamera::EnterOrbit() {
    const Vec3 way = _set->footage.SmoothedFocus(FocusTruck, _player->CurrentTime()) - _borrowed->Now().position;
    const auto [yaw, pitch] = AimAngles(way);
    _orbitYaw = yaw, _orbitPitch = std::max(pitch, kOrbitLowestPitch);
    _orbitDistance = std::clamp(Length(way), kOrbitMinDistance, kOrbitMaxDistance);
    Mode = ReplayCameraMode::Orbit;
}

void ReplayCamera::BeginPose(int key) {
    if (_pose) return;
    _pose = {_player->CurrentTime(), key};
    _free = _borrowed->Now();
}

ReplayCameraKey ReplayCamera::CaptureKey(float time, bool lookAtTruck) const {
    const View now = _borrowed->Now();
    return {time, now.position, now.rotation, now.fov, lookAtTruck ? FocusTruck : -1};
}

void ReplayCamera::Describe(Type<ReplayCamera>& t) { t.Name("ReplayCamera").Base<Behaviour>(); }

}  // namespace game
