#include "game/screens/posing/truck_live_preview_renderer.h"

#include <algorithm>
#include <cmath>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/screens/garage/garage_view.h"
#include "game/screens/posing/truck_pose_preview.h"

using namespace engine;

namespace game {

static TruckPosePreview::Pose Framing() {
    return TruckPosePreview::Instance() ? TruckPosePreview::Instance()->Current() : TruckPosePreview::Pose();
}

TruckLivePreviewRenderer& TruckLivePreviewRenderer::Begin(Transform& truck, int width, int height) {
    SceneObject& object = SceneObject::Create("[TruckLivePreviewRenderer]");
    auto& renderer = object.Add<TruckLivePreviewRenderer>();
    renderer._truck = &truck;
    renderer._anchorRotation =
        TruckPosePreview::Instance() ? TruckPosePreview::Instance()->OriginalRotation() : truck.Rotation();
    renderer.Target = &RenderTexture::Create("TruckLivePreview", {width, height, Format::Colour, 24});

    auto& camera = object.Add<Camera>();
    camera.SetTarget(renderer.Target.Get());
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground({0.5f, 0.5f, 0.5f, 0});
    camera.SetMask(1u << TruckPosePreview::kLayer);
    camera.SetNear(0.1f);
    camera.SetOrder(100);
    return renderer;
}

void TruckLivePreviewRenderer::OnDestroy() { Destroy(Target.Get()); }

void TruckLivePreviewRenderer::AdjustOrbit(float yaw, float pitch) {
    _orbitEasing.Stop();
    _orbit = {std::clamp(_orbit.x + yaw, -OrbitMaxDeg, OrbitMaxDeg),
              std::clamp(_orbit.y + pitch, -OrbitMaxDeg, OrbitMaxDeg)};
}

void TruckLivePreviewRenderer::ResetOrbit() {
    ClearOrbitPivot();
    _orbitEasing.Stop();
    _orbitEasing = StartRoutine(EaseBack());
}

Task<> TruckLivePreviewRenderer::EaseBack() {
    const Vec2 from = _orbit;
    for (float t = 0; t < 1;) {
        co_await NextFrame();
        t = Clamp01(t + Time::UnscaledDelta() / OrbitLerpSeconds);
        _orbit = from * (1 - t * t * (3 - 2 * t));
    }
}

void TruckLivePreviewRenderer::SetOrbitPivot(Vec3 point) {
    _pivot = {point, Distance(GetTransform().Position(), point) / Framing().distanceMul};
}

void TruckLivePreviewRenderer::OnLateUpdate() {
    const auto bounds = _truck ? SolidBounds(_truck->GetObject()) : std::nullopt;
    if (!bounds) return;
    if (!_frameRadius) _frameRadius = Length(bounds->half);

    Camera& camera = *Get<Camera>();
    const TruckPosePreview::Pose framing = Framing();
    const Quat turn = _anchorRotation * Quat::Euler({_orbit.y, _orbit.x, 0}) * Quat::Look({-1, 0, 0});
    const float fit = *_frameRadius / (std::tan(framing.fov / 2 * kRadians) * std::min(camera.Aspect(), 1.f));
    const Pivot aim =
        _pivot.value_or(Pivot{bounds->centre + turn * Vec3{PivotBias.x, PivotBias.y, 0} * *_frameRadius, 1.1f * fit});
    const float distance = aim.distance * framing.distanceMul;
    GetTransform().SetPose(aim.point - turn * Vec3::Forward() * distance, turn);
    camera.SetFieldOfView(framing.fov);
    camera.SetFar(std::max(5 * distance, 50.f));
}

void TruckLivePreviewRenderer::Describe(Type<TruckLivePreviewRenderer>& t) {
    t.Name("TruckLivePreviewRenderer").Base<Behaviour>();
}

}  // namespace game
