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

namespace VYRGames::RuntimeEditor {

void FreeCamera::OnLateUpdate() {
    if (!IsFocusing()) {
        input_.Read(m_input, Eye().GetTransform().Forward());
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
    m_focusRoutine.reset();
}

void FreeCamera::Enable(bool on) { GetObject().SetActive(on); }

void FreeCamera::Turn() {
    const Vec2 turn =
        input_.m_rotationInput * (input_.orbits ? Vec2{m_orbitSpeed, -m_orbitSpeed} : Vec2{m_lookSpeed, m_lookSpeed});
    if (turn != Vec2{}) Eye().GetTransform().SetRotation(AddRotation(Eye().GetTransform().Rotation(), turn.x, turn.y));
}

Quat FreeCamera::AddRotation(Quat rotation, float yaw, float pitch) {
    constexpr float kSteepest = 86;
    const Vec3 angles = rotation.Angles();
    return Quat::Euler({std::clamp(DeltaAngle(0, angles.x) - pitch, -kSteepest, kSteepest), angles.y + yaw, 0});
}

void FreeCamera::Move() {
    if (input_.m_movementInput == Vec3{}) return;
    Transform &transform = GetTransform(), &eye = Eye().GetTransform();
    const Vec3 move = input_.m_movementInput * (input_.m_useDeltaTimeForMovement ? Time::UnscaledDelta() : 1) * m_moveSpeed;
    const Vec3 right = VYRFramework::RemoveY(eye.Right());
    const Vec3 step = input_.glides ? right * move.x + Cross(Vec3::Up(), right) * move.y : eye.DirectionToWorld(move);

    const std::optional<float> before = TryGetTerrainHeight();
    transform.SetPosition(transform.Position() + step);
    const std::optional<float> after = TryGetTerrainHeight();
    if (!before || !after) return;
    const float wanted = m_minGroundClearance > 0 ? std::max(*before + step.y, m_minGroundClearance) : *before + step.y;
    transform.SetPosition(transform.Position() + Vec3::Up() * (wanted - *after));
}

void FreeCamera::Fade() {
    const auto fade = [&](auto& input, float damping) {
        input *= m_smoothInput && Dot(input, input) > FreeCameraInput::kLeastSquare ? 1 - damping : 0;
    };
    fade(input_.m_movementInput, m_smoothMovementDamping);
    fade(input_.m_rotationInput, m_smoothRotationDamping);
}

std::optional<float> FreeCamera::TryGetTerrainHeight() const {
    if (m_terrainCastMaxDistance <= 0) return {};
    const Vec3 at = GetTransform().Position();
    const Filter terrain{.layers = m_terrainLayerMask};
    if (const auto below = Physics::Raycast({at, -Vec3::Up()}, m_terrainCastMaxDistance, terrain)) return below->distance;
    const float half = m_terrainCastMaxDistance / 2;
    if (const auto above = Physics::Raycast({at + Vec3::Up() * half, -Vec3::Up()}, half, terrain))
        return above->distance - half;
    return {};
}

void FreeCamera::TryFocusFromDoubleTap(Vec2 screen) {
    constexpr float kDistance = 10;
    const Camera& camera = Eye();
    if (const auto hit =
            Physics::Raycast(camera.RayAt(screen), camera.Far() - camera.Near(), {.layers = m_terrainLayerMask}))
        Focus(hit->point, kDistance);
}

void FreeCamera::Focus(const Bounds& box) {
    Focus(box.centre,
          VYRFramework::CameraUtility::CalculateDistanceRequiredToViewBounds(box, Eye(), m_boundsFocusViewportRegion));
}

void FreeCamera::Focus(Vec3 point, float distance) {
    const Camera& camera = Eye();
    const Vec3 start = GetTransform().Position(), goal = point - Eye().GetTransform().Forward() * distance;
    m_focusRoutine = Glide{
        start, goal, Lerp(m_focusLerpTime.x, m_focusLerpTime.y, Distance(start, goal) / (camera.Far() - camera.Near()))};
    if (m_focusRoutine->seconds <= 0) StepGlide();
}

void FreeCamera::StepGlide() {
    m_focusRoutine->done =
        m_focusRoutine->seconds > 0 ? m_focusRoutine->done + Time::UnscaledDelta() / m_focusRoutine->seconds : 1;
    GetTransform().SetPosition(Lerp(m_focusRoutine->start, m_focusRoutine->goal, m_focusRoutine->done));
    if (m_focusRoutine->done >= 1) m_focusRoutine.reset();
}

void FreeCamera::Describe(Type<FreeCamera>& t) {
    t.Name("VYRGames.RuntimeEditor.FreeCamera").Base<Behaviour>();
    t.Field("m_input", &FreeCamera::m_input);
    t.Field("m_smoothInput", &FreeCamera::m_smoothInput);
    t.Field("m_smoothMovementDamping", &FreeCamera::m_smoothMovementDamping);
    t.Field("m_smoothRotationDamping", &FreeCamera::m_smoothRotationDamping);
    t.Field("m_boundsFocusViewportRegion", &FreeCamera::m_boundsFocusViewportRegion);
    t.Field("m_focusLerpTime", &FreeCamera::m_focusLerpTime);
    t.Field("m_moveSpeed", &FreeCamera::m_moveSpeed);
    t.Field("m_lookSpeed", &FreeCamera::m_lookSpeed);
    t.Field("m_orbitSpeed", &FreeCamera::m_orbitSpeed);
    t.Field("m_terrainLayerMask", &FreeCamera::m_terrainLayerMask);
    t.Field("m_terrainCastMaxDistance", &FreeCamera::m_terrainCastMaxDistance);
    t.Field("m_minGroundClearance", &FreeCamera::m_minGroundClearance);
    t.Method("Enable", &FreeCamera::Enable);
    t.Method("ZeroInput", &FreeCamera::ZeroInput);
}

}  // namespace VYRGames::RuntimeEditor
