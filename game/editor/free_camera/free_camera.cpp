#include "game/editor/free_camera/free_camera.h"

#include "engine/core/time.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/free_camera/camera_mouse_icon_drawer.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/util/vectors.h"

using namespace engine;

namespace game {

void FreeCamera::OnLateUpdate() {
    if (!IsFocusing()) {
        input_.Read(input, Eye().GetTransform().Forward());
        if (auto* icons = Get<CameraMouseIconDrawer>()) icons->SetMode(input_.mode);
        if (input_.doubleTap) TryFocusFromDoubleTap(*input_.doubleTap);
    }
    if (IsFocusing()) {
        ZeroInput();
        return StepGlide();
    }
    Turn();
    Move();
    Fade();
}

void FreeCamera::OnDisable() {
    keepsKeys_.reset();
    input_ = {};
    focusRoutine_.reset();
}

void FreeCamera::Enable(bool on) { GetObject().SetActive(on); }

void FreeCamera::Turn() {
    const Vec2 turn = input_.rotationInput * (input_.orbits ? Vec2{orbitSpeed, -orbitSpeed} : Vec2{lookSpeed, lookSpeed});
    if (turn != Vec2{}) Eye().GetTransform().SetRotation(AddRotation(Eye().GetTransform().Rotation(), turn.x, turn.y));
}

Quat FreeCamera::AddRotation(Quat rotation, float yaw, float pitch) {
    constexpr float kSteepest = 86;
    const Vec3 angles = rotation.Angles();
    return Quat::Euler({std::clamp(DeltaAngle(0, angles.x) - pitch, -kSteepest, kSteepest), angles.y + yaw, 0});
}

void FreeCamera::Move() {
    if (input_.movementInput == Vec3{}) return;
    Transform &transform = GetTransform(), &eye = Eye().GetTransform();
    const Vec3 move = input_.movementInput * (input_.useDeltaTimeForMovement ? Time::UnscaledDelta() : 1) * moveSpeed;
    const Vec3 right = RemoveY(eye.Right());
    const Vec3 step = input_.glides ? right * move.x + Cross(Vec3::Up(), right) * move.y : eye.DirectionToWorld(move);

    const std::optional<float> before = TryGetTerrainHeight();
    transform.SetPosition(transform.Position() + step);
    const std::optional<float> after = TryGetTerrainHeight();
    if (!before || !after) return;
    const float wanted = minGroundClearance > 0 ? std::max(*before + step.y, minGroundClearance) : *before + step.y;
    transform.SetPosition(transform.Position() + Vec3::Up() * (wanted - *after));
}

void FreeCamera::Fade() {
    const auto fade = [&](auto& input, float damping) {
        input *= smoothInput && Dot(input, input) > FreeCameraInput::kLeastSquare ? 1 - damping : 0;
    };
    fade(input_.movementInput, smoothMovementDamping);
    fade(input_.rotationInput, smoothRotationDamping);
}

std::optional<float> FreeCamera::TryGetTerrainHeight() const {
    if (terrainCastMaxDistance <= 0) return {};
    const Vec3 at = GetTransform().Position();
    const Filter terrain{.layers = terrainLayerMask};
    if (const auto below = Physics::Raycast({at, -Vec3::Up()}, terrainCastMaxDistance, terrain)) return below->distance;
    const float half = terrainCastMaxDistance / 2;
    if (const auto above = Physics::Raycast({at + Vec3::Up() * half, -Vec3::Up()}, half, terrain))
        return above->distance - half;
    return {};
}

void FreeCamera::TryFocusFromDoubleTap(Vec2 screen) {
    constexpr float kDistance = 10;
    const Camera& camera = Eye();
    if (const auto hit = Physics::Raycast(camera.RayAt(screen), camera.Far() - camera.Near(), {.layers = terrainLayerMask}))
        Focus(hit->point, kDistance);
}

void FreeCamera::Focus(const Bounds& box) {
    Focus(box.centre, CameraUtility::CalculateDistanceRequiredToViewBounds(box, Eye(), boundsFocusViewportRegion));
}

void FreeCamera::Focus(Vec3 point, float distance) {
    const Camera& camera = Eye();
    const Vec3 start = GetTransform().Position(), goal = point - Eye().GetTransform().Forward() * distance;
    focusRoutine_ =
        Glide{start, goal, Lerp(focusLerpTime.x, focusLerpTime.y, Distance(start, goal) / (camera.Far() - camera.Near()))};
    if (focusRoutine_->seconds <= 0) StepGlide();
}

void FreeCamera::StepGlide() {
    focusRoutine_->done =
        focusRoutine_->seconds > 0 ? focusRoutine_->done + Time::UnscaledDelta() / focusRoutine_->seconds : 1;
    GetTransform().SetPosition(Lerp(focusRoutine_->start, focusRoutine_->goal, focusRoutine_->done));
    if (focusRoutine_->done >= 1) focusRoutine_.reset();
}

void FreeCamera::Describe(Type<FreeCamera>& t) {
    t.Name("VYRGames.RuntimeEditor.FreeCamera").Base<Behaviour>();
    t.Field("m_input", &FreeCamera::input);
    t.Field("m_smoothInput", &FreeCamera::smoothInput);
    t.Field("m_smoothMovementDamping", &FreeCamera::smoothMovementDamping);
    t.Field("m_smoothRotationDamping", &FreeCamera::smoothRotationDamping);
    t.Field("m_boundsFocusViewportRegion", &FreeCamera::boundsFocusViewportRegion);
    t.Field("m_focusLerpTime", &FreeCamera::focusLerpTime);
    t.Field("m_moveSpeed", &FreeCamera::moveSpeed);
    t.Field("m_lookSpeed", &FreeCamera::lookSpeed);
    t.Field("m_orbitSpeed", &FreeCamera::orbitSpeed);
    t.Field("m_terrainLayerMask", &FreeCamera::terrainLayerMask);
    t.Field("m_terrainCastMaxDistance", &FreeCamera::terrainCastMaxDistance);
    t.Field("m_minGroundClearance", &FreeCamera::minGroundClearance);
    t.Method("Enable", &FreeCamera::Enable);
    t.Method("ZeroInput", &FreeCamera::ZeroInput);
}

}  // namespace game
