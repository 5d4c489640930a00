#include "game/screens/posing/truck_live_preview_renderer.h"

#include <algorithm>
#include <cmath>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/layers.h"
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
    renderer.truck_ = &truck;
    renderer.anchorRotation_ =
        TruckPosePreview::Instance() ? TruckPosePreview::Instance()->OriginalRotation() : truck.Rotation();
    renderer.target = &RenderTexture::Create("TruckLivePreview", {width, height, Format::Colour, 24});

    auto& camera = object.Add<Camera>();
    camera.SetTarget(renderer.target.Get());
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground({0.5f, 0.5f, 0.5f, 0});
    camera.SetMask(engine::Layers::Mask({"Studio"}));
    camera.SetNear(0.1f);
    camera.SetOrder(100);
    return renderer;
}

void TruckLivePreviewRenderer::OnDestroy() { Destroy(target.Get()); }

void TruckLivePreviewRenderer::AdjustOrbit(float yaw, float pitch) {
    orbitEasing_.Stop();
    orbit_ = {std::clamp(orbit_.x + yaw, -OrbitMaxDeg, OrbitMaxDeg),
              std::clamp(orbit_.y + pitch, -OrbitMaxDeg, OrbitMaxDeg)};
}

void TruckLivePreviewRenderer::ResetOrbit() {
    ClearOrbitPivot();
    orbitEasing_.Stop();
    orbitEasing_ = StartRoutine(EaseBack());
}

Task<> TruckLivePreviewRenderer::EaseBack() {
    const Vec2 from = orbit_;
    for (float t = 0; t < 1;) {
        co_await NextFrame();
        t = Clamp01(t + Time::UnscaledDelta() / OrbitLerpSeconds);
        orbit_ = from * (1 - t * t * (3 - 2 * t));
    }
}

void TruckLivePreviewRenderer::SetOrbitPivot(Vec3 point) {
    pivot_ = {point, Distance(GetTransform().Position(), point) / Framing().distanceMul};
}

void TruckLivePreviewRenderer::OnLateUpdate() {
    const auto bounds = truck_ ? SolidBounds(truck_->GetObject()) : std::nullopt;
    if (!bounds) return;
    if (!frameRadius_) frameRadius_ = Length(bounds->half);

    Camera& camera = *Get<Camera>();
    const TruckPosePreview::Pose framing = Framing();
    const Quat turn = anchorRotation_ * Quat::Euler({orbit_.y, orbit_.x, 0}) * Quat::Look({-1, 0, 0});
    const float fit = *frameRadius_ / (std::tan(framing.fov / 2 * kRadians) * std::min(camera.Aspect(), 1.f));
    const Pivot aim =
        pivot_.value_or(Pivot{bounds->centre + turn * Vec3{pivotBias.x, pivotBias.y, 0} * *frameRadius_, 1.1f * fit});
    const float distance = aim.distance * framing.distanceMul;
    GetTransform().SetPose(aim.point - turn * Vec3::Forward() * distance, turn);
    camera.SetFieldOfView(framing.fov);
    camera.SetFar(std::max(5 * distance, 50.f));
}

void TruckLivePreviewRenderer::Describe(Type<TruckLivePreviewRenderer>& t) {
    t.Name("TruckLivePreviewRenderer").Base<Behaviour>();
}

}  // namespace game
