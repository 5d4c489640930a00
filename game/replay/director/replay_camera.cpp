#include "game/replay/director/replay_camera.h"

#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/replay/director/automatic_edit.h"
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

}  // namespace

ReplayCamera::ReplayCamera() = default;
ReplayCamera::~ReplayCamera() = default;

ReplayCamera& ReplayCamera::Attach(ReplayPlayer& player) {
    auto& director = player.GetObject().Add<ReplayCamera>();
    director.player_ = &player;
    director.borrowed_ = std::make_unique<BorrowedCamera>();
    director.free_ = director.borrowed_->Now();
    director.set_.emplace(player.Recording(), Lens{.originalFov = director.free_.fov}, director.free_.position);
    director.onCameraTruck_ = director.focusTruck = director.set_->focusTruck;
    if (player.Edit().cameraRegions.empty() && !player.Edit().cameraKeys.empty())
        director.mode = ReplayCameraMode::Keyframed;
    director.compositor_ = &director.Camera()->GetObject().Add<ReplayCompositor>();
    director.compositor_->Bind(player, director);
    return director;
}

void ReplayCamera::Release() {
    OnDestroy();
    Destroy(this);
}

void ReplayCamera::OnDestroy() {
    DestroyNow(compositor_.Get());
    borrowed_.reset();
}

Camera* ReplayCamera::Camera() const { return borrowed_ ? borrowed_->Get() : nullptr; }
ReplayCompositor* ReplayCamera::Compositor() const { return compositor_.Get(); }

void ReplayCamera::Direct(ReplayEdit& edit, float start, float end) {
    MeasureLens();
    set_->focusTruck = focusTruck;
    repeatAngles_.Clear();
    main_.Cut();
    MakeEdit(*set_, edit, start, end);
}

void ReplayCamera::MeasureLens() {
    if (Camera()) set_->lens.aspect = Camera()->Aspect(), set_->lens.near = Camera()->Near();
}

// ---- Filming

void ReplayCamera::OnLateUpdate() {
    if (!player_ || !Camera()) return;
    const float t = player_->CurrentTime();
    if (pose_ && (mode != ReplayCameraMode::Keyframed || t != pose_->time)) EndPose();
    FitViewport();
    MeasureLens();

    const ReplayCameraRegion* region =
        mode == ReplayCameraMode::Cinematic
            ? player_->Edit().CameraRegionAt(std::min(t, player_->EndTime() - kTransitionEpsilon))
            : nullptr;
    onCameraTruck_ = region ? region->truck : focusTruck;
    const View view = pose_ ? ShootPosed() : ShootAt(main_, t, region);
    ShootOutgoing(t, view);
    borrowed_->Show(view);
    CameraBase::OpenViewOf(set_->footage.Focus(onCameraTruck_, t));

    if (compositor_) compositor_->focusDistance = Distance(view.position, set_->footage.Focus(onCameraTruck_, t));
    if (player_->Recording().HasTruck(onCameraTruck_))
        if (const TruckRoot* truck = player_->Recording().trucks[onCameraTruck_].live.Get())
            borrowed_->Shade(truck->GetTransform());
}

View ReplayCamera::ShootAt(OperatorState& camera, float t, const ReplayCameraRegion* region) {
    View view = Shoot(camera, t, region);
    ApplyLensEffects(set_->footage, player_->Edit(), t, region ? region->truck : focusTruck, view);
    return view;
}

View ReplayCamera::Shoot(OperatorState& camera, float t, const ReplayCameraRegion* region) {
    const ReplayEdit& edit = player_->Edit();
    Assignment job{region ? region->mode : mode, region ? region->truck : focusTruck};
    if (job.mode == ReplayCameraMode::Orbit) {
        const Vec3 focus = set_->footage.SmoothedFocus(job.truck, t);
        const Quat turn = Quat::Euler({orbitPitch_, orbitYaw_, 0});
        View view{focus - turn * Vec3::Forward() * orbitDistance_, turn, set_->lens.originalFov};
        camera.Cut(), camera.KeepInSight(*set_, t, focus, view);
        return view;
    }
    if (job.mode == ReplayCameraMode::Free)
        return camera.Cut(), View{free_.position, free_.rotation, set_->lens.originalFov};
    if (job.mode == ReplayCameraMode::Keyframed)
        if (const auto keyed = Keyframed(set_->footage, edit.cameraKeys, t)) return camera.Cut(), *keyed;

    if (region && region->shot != ReplayShot::None) job.directed = region;
    if (job.directed && edit.replaying && StationShot(region->shot) && region->anchor == Vec3{})
        job.directed = &repeatAngles_.RepeatAngle(*set_, edit, player_->RepeatIndex(), *region);
    View view = camera.Operate(*set_, t, job);
    if (!job.directed || job.directed->shot != ReplayShot::Crowd) camera.KeepTruckInView(*set_, t, job.truck, view);
    return view;
}

View ReplayCamera::ShootPosed() {
    std::vector<ReplayCameraKey>& keys = player_->Edit().cameraKeys;
    if (pose_->key >= 0 && pose_->key < std::ssize(keys))
        keys[pose_->key] = {keys[pose_->key].time, free_.position, free_.rotation, free_.fov};
    return free_;
}

// During a transition the outgoing shot goes on, filmed by a camera operator of its own.
void ReplayCamera::ShootOutgoing(float t, View view) {
    const ReplayEdit& edit = player_->Edit();
    float progress = 0;
    const ReplayTransition* transition = edit.TransitionAt(t, progress);
    const auto now = transition ? std::optional(*transition) : std::nullopt;
    if (std::exchange(outgoingTransition_, now) != now) outgoing_ = {};
    if (!transition || !compositor_ || transition->time <= player_->StartTime() + kTransitionEpsilon) return;
    const float before = transition->time - kTransitionEpsilon;
    if (mode == ReplayCameraMode::Keyframed) view = Keyframed(set_->footage, edit.cameraKeys, before).value_or(view);
    if (mode == ReplayCameraMode::Cinematic) view = ShootAt(outgoing_, t, edit.CameraRegionAt(before));
    borrowed_->Draw(view, compositor_->Outgoing(), compositor_.Get());
}

void ReplayCamera::FitViewport() {
    const Vec2 screen{float(Screen::Width()), float(Screen::Height())};
    if (Camera()->Target() || screen.x <= 0 || screen.y <= 0 || previewRect.width <= 0 || previewRect.height <= 0)
        return borrowed_->SetViewport(BorrowedCamera::kFullViewport);
    const float ratio = RatioOf(player_->Edit().aspect), width = std::min(previewRect.width, previewRect.height * ratio);
    const Vec2 size{width, width / ratio}, corner = previewRect.Centre() - size / 2;
    borrowed_->SetViewport({corner.x / screen.x, corner.y / screen.y, size.x / screen.x, size.y / screen.y});
}

void ReplayCamera::RenderInset(int truck, std::string_view view, RenderTexture& target) {
    if (!player_ || !Camera()) return;
    const float t = player_->CurrentTime();
    if (const auto pose = InsetPose(*set_, t, truck < 0 ? set_->footage.Partner(onCameraTruck_, t) : truck, view))
        borrowed_->Draw(*pose, target, compositor_.Get());
}

// ---- By hand

void ReplayCamera::Look(float dx, float dy) {
    if (mode == ReplayCameraMode::Orbit) {
        orbitYaw_ += 0.3f * dx;
        orbitPitch_ = std::clamp(orbitPitch_ - 0.3f * dy, kOrbitLowestPitch, kSteepestPitch);
    } else if (FreeLook()) {
        const auto [yaw, pitch] = AimAngles(free_.rotation * Vec3::Forward());
        free_.rotation = Quat::Euler({std::clamp(pitch - 0.2f * dy, -kSteepestPitch, kSteepestPitch), yaw + 0.2f * dx, 0});
    }
}

void ReplayCamera::Zoom(float delta) {
    if (mode == ReplayCameraMode::Orbit)
        orbitDistance_ = std::clamp((1 - 0.01f * delta) * orbitDistance_, kOrbitMinDistance, kOrbitMaxDistance);
    else if (FreeLook()) free_.position += free_.rotation * Vec3::Forward() * (delta * kFreeMoveSpeed * 4);
}

void ReplayCamera::Pan(float dx, float dy) {
    if (FreeLook()) free_.position += free_.rotation * Vec3{-dx, -dy, 0} * kFreeMoveSpeed;
}

void ReplayCamera::EnterFree() {
    free_ = borrowed_->Now();
    mode = ReplayCameraMode::Free;
}

void ReplayCamera::EnterOrbit() {
    const Vec3 way = set_->footage.SmoothedFocus(focusTruck, player_->CurrentTime()) - borrowed_->Now().position;
    const auto [yaw, pitch] = AimAngles(way);
    orbitYaw_ = yaw, orbitPitch_ = std::max(pitch, kOrbitLowestPitch);
    orbitDistance_ = std::clamp(Length(way), kOrbitMinDistance, kOrbitMaxDistance);
    mode = ReplayCameraMode::Orbit;
}

void ReplayCamera::BeginPose(int key) {
    if (pose_) return;
    pose_ = {player_->CurrentTime(), key};
    free_ = borrowed_->Now();
}

ReplayCameraKey ReplayCamera::CaptureKey(float time, bool lookAtTruck) const {
    const View now = borrowed_->Now();
    return {time, now.position, now.rotation, now.fov, lookAtTruck ? focusTruck : -1};
}

void ReplayCamera::Describe(Type<ReplayCamera>& t) { t.Name("ReplayCamera").Base<Behaviour>(); }

}  // namespace game
