#include "game/screens/posing/truck_pose_preview.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/truck_suspension.h"
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

using Pose = TruckPosePreview::Pose;

static Ref<TruckPosePreview> running;

TruckPosePreview* TruckPosePreview::Instance() { return running.Get(); }

// ---- Out of the game, and back

TruckPosePreview& TruckPosePreview::Begin(Transform& truck) {
    End();
    running = &SceneObject::Create("[TruckPosePreview]").Add<TruckPosePreview>();
    running->Take(truck);
    return *running;
}

void TruckPosePreview::End() {
    if (running) DestroyNow(&running->GetObject());
}

void TruckPosePreview::Take(Transform& truck) {
    _original = {&truck, truck.Position(), truck.Rotation()};
    if (const auto* suspension = truck.Get<TruckSuspension>(Where::Below, Inactive::Include)) {
        const Ref<Transform> corners[] = {suspension->flSuspension, suspension->frSuspension, suspension->rlSuspension,
                                          suspension->rrSuspension};
        std::ranges::transform(corners, _shocks.begin(), [](const Ref<Transform>& shock) {
            return Place{shock, shock ? shock->LocalPosition() : Vec3(), {}};
        });
    }
    for (const Transform* part : truck.GetAll<Transform>(Where::Below, Inactive::Include)) {
        _originalLayers.emplace_back(&part->GetObject(), part->GetObject().Layer());
        part->GetObject().SetLayer(kLayer);
    }
    if (const SceneObject* floor = Find::ByName("GarageFloor"))
        for (Collider* collider : floor->GetAll<Collider>(Where::Below))
            if (collider->Enabled()) collider->SetEnabled(false), _disabledFloorColliders.push_back(collider);

    _carController = truck.Get<CarController>(Where::Below, Inactive::Include);
    if (!_carController) return;
    _carController->SetPosePreviewPhysicsActive(true);
    for (const Body* axle : {_carController->front.Get(), _carController->back.Get()})
        if (axle)
            _axles.push_back({&axle->GetTransform(), axle->GetTransform().Position(), axle->GetTransform().Rotation()});
}

void TruckPosePreview::Restore() {
    Apply({}, true);
    for (const auto& [object, layer] : _originalLayers)
        if (object) object->SetLayer(layer);
    for (const Ref<Collider>& collider : _disabledFloorColliders)
        if (collider) collider->SetEnabled(true);
    if (_carController) _carController->SetPosePreviewPhysicsActive(false);
}

// ---- Posing

void TruckPosePreview::Apply(const Pose& pose, bool alignChassis) const {
    if (!_original.transform) return;
    const Quat turn = _original.rotation * Quat::Euler(pose.euler) * Inverse(_original.rotation);
    const Vec3 origin = _original.position + _original.rotation * pose.offset;
    const auto move = [&](const Place& part) {
        if (part.transform)
            part.transform->SetPose(origin + turn * (part.position - _original.position), turn * part.rotation);
    };
    if (alignChassis || _axles.empty()) move(_original);
    std::ranges::for_each(_axles, move);
    for (std::size_t i = 0; i < _shocks.size(); i++)
        if (_shocks[i].transform) _shocks[i].transform->SetLocalPosition(_shocks[i].position + Vec3::Up() * pose.wheels[i]);
    Physics::Sync();
}

// The chassis goes along with a jump, which its joints could not follow.
void TruckPosePreview::Change(Pose next) {
    next.distanceMul = std::clamp(next.distanceMul, MinDistanceMul, MaxDistanceMul);
    next.fov = std::clamp(next.fov, MinFov, MaxFov);
    const bool jumps = Distance(next.euler, _current.euler) > 5 || Distance(next.offset, _current.offset) > 0.1f;
    _current = next;
    Apply(_current, jumps);
    OnStateChanged.Raise();
}

template <class T> static Pose With(Pose pose, T Pose::* member, T value) { return pose.*member = value, pose; }

void TruckPosePreview::SetEuler(Vec3 euler) { Change(With(_current, &Pose::euler, euler)); }
void TruckPosePreview::SetPositionOffset(Vec3 offset) { Change(With(_current, &Pose::offset, offset)); }
void TruckPosePreview::SetDistanceMul(float multiplier) { Change(With(_current, &Pose::distanceMul, multiplier)); }
void TruckPosePreview::SetFov(float fov) { Change(With(_current, &Pose::fov, fov)); }

void TruckPosePreview::SetWheelOffset(int index, float offset) {
    if (index < 0 || index >= std::ssize(_current.wheels)) return;
    Pose next = _current;
    next.wheels[std::size_t(index)] = offset;
    Change(next);
}

static constexpr float MinPoseLerpSeconds = 0.05f, MaxPoseLerpSeconds = 1.5f, PoseDegreesPerSecond = 90;

void TruckPosePreview::SetFov(float fov, float seconds) {
    _easing = {_current, With(_current, &Pose::fov, fov), Time::Unscaled(), std::max(seconds, MinPoseLerpSeconds)};
}

void TruckPosePreview::SetPose(Vec3 euler, float seconds, float fov) {
    const float needed =
        std::min(Distance(euler, _current.euler) / PoseDegreesPerSecond, seconds > 0 ? seconds : MaxPoseLerpSeconds);
    _easing = {_current, {.euler = euler, .offset = {}, .fov = fov}, Time::Unscaled(), std::max(needed, MinPoseLerpSeconds)};
}

void TruckPosePreview::OnLateUpdate() {
    if (!_easing) return Apply(_current, false);
    const auto [from, to, start, seconds] = *_easing;
    const float t = Clamp01(float(Time::Unscaled() - start) / seconds);
    Pose now{Lerp(from.euler, to.euler, t), Lerp(from.offset, to.offset, t), Lerp(from.distanceMul, to.distanceMul, t),
             Lerp(from.fov, to.fov, t)};
    std::ranges::transform(from.wheels, to.wheels, now.wheels.begin(), [t](float a, float b) { return Lerp(a, b, t); });
    if (t >= 1) _easing.reset();
    Change(now);
}

// ---- Gestures

static constexpr float DegreesPerPixel = 0.35f, WorldUnitsPerPixel = 0.01f;

static void Turn(Pose& pose, Vec2 pixels) { pose.euler += Vec3{-pixels.y, pixels.x, 0} * DegreesPerPixel; }
static void Shift(Pose& pose, Vec2 pixels) { pose.offset += Vec3{pixels.x, pixels.y, 0} * WorldUnitsPerPixel; }

void TruckPosePreview::ReadMouse(Pose& pose) const {
    constexpr float DistancePerScrollNotch = 0.04f;
    const Vec2 way = Input::MouseDelta();
    const auto drags = [](Key button) { return Input::Held(button) && !Input::Pressed(button); };
    if (drags(Key::MouseLeft) && Input::Touches().empty()) Turn(pose, way);  // else it counts as a finger
    if (drags(Key::MouseRight)) Shift(pose, way);
    if (drags(Key::MouseMiddle)) pose.euler.z += DegreesPerPixel * way.x;
    pose.distanceMul -= DistancePerScrollNotch * Input::Scroll().y;
}

void TruckPosePreview::ReadFingers(Pose& pose) {
    constexpr float DistancePerPinchPixel = 0.00125f;
    const auto fingers = Input::Touches();
    if (fingers.size() == 1) Turn(pose, fingers[0].delta);
    if (fingers.size() < 2) return;
    const Vec2 now = fingers[1].position - fingers[0].position, before = now - (fingers[1].delta - fingers[0].delta);
    const auto degrees = [](Vec2 line) { return std::atan2(line.y, line.x) / kRadians; };
    pose.distanceMul -= DistancePerPinchPixel * (Length(now) - Length(before));
    pose.euler.z -= DeltaAngle(degrees(before), degrees(now));
    Shift(pose, (fingers[0].delta + fingers[1].delta) / 2);
}

void TruckPosePreview::OnUpdate() {
    Pose next = _current;
    if (GestureInputEnabled) ReadMouse(next), ReadFingers(next);
    if (next.euler != _current.euler || next.offset != _current.offset || next.distanceMul != _current.distanceMul)
        Change(next);
}

void TruckPosePreview::Describe(Type<TruckPosePreview>& t) { t.Name("TruckPosePreview").Base<Behaviour>(); }

}  // namespace game
