#include "game/screens/posing/truck_pose_preview.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/truck_suspension.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

using Pose = TruckPosePreview::Pose;

static Ref<TruckPosePreview> running;

TruckPosePreview* TruckPosePreview::Instance() { return running.Get(); }

// ---- Taking the truck out of the game, and putting it back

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
    original_ = {&truck, truck.Position(), truck.Rotation()};
    if (const auto* suspension = truck.Get<TruckSuspension>(Where::Below, Inactive::Include)) {
        std::ranges::transform(suspension->GetSuspensionMeshes(), shocks_.begin(), [](MeshRenderer* shock) {
            return shock ? Place{&shock->GetTransform(), shock->GetTransform().LocalPosition(), {}} : Place{};
        });
    }
    for (const Transform* part : truck.GetAll<Transform>(Where::Below, Inactive::Include)) {
        originalLayers_.emplace_back(&part->GetObject(), part->GetObject().Layer());
        part->GetObject().SetLayer(engine::Layers::Index("Studio"));
    }
    constexpr float kReach = 6;  // metres in which floors are ignored, since a wheel that touched one would be flat there
    Collider* room[32];
    for (Collider* floor :
         Physics::Overlap(Volume::Ball(truck.Position(), kReach), room, {.layers = engine::Layers::Mask({"Ground"})}))
        floor->SetEnabled(false), disabledFloorColliders_.push_back(floor);

    carController_ = truck.Get<TruckRoot>(Where::Below, Inactive::Include);
    if (!carController_) return;
    carController_->hold->SetPosePreviewPhysicsActive(true);
    for (const Body* axle : {carController_->front.Get(), carController_->back.Get()})
        if (axle)
            axles_.push_back({&axle->GetTransform(), axle->GetTransform().Position(), axle->GetTransform().Rotation()});
}

void TruckPosePreview::Restore() {
    Apply({}, true);
    for (const auto& [object, layer] : originalLayers_)
        if (object) object->SetLayer(layer);
    for (const Ref<Collider>& collider : disabledFloorColliders_)
        if (collider) collider->SetEnabled(true);
    if (carController_) carController_->hold->SetPosePreviewPhysicsActive(false);
}

// ---- Posing

void TruckPosePreview::Apply(const Pose& pose, bool alignChassis) const {
    if (!original_.transform) return;
    const Quat turn = original_.rotation * Quat::Euler(pose.euler) * Inverse(original_.rotation);
    const Vec3 origin = original_.position + original_.rotation * pose.offset;
    const auto move = [&](const Place& part) {
        if (part.transform)
            part.transform->SetPose(origin + turn * (part.position - original_.position), turn * part.rotation);
    };
    if (alignChassis || axles_.empty()) move(original_);
    std::ranges::for_each(axles_, move);
    for (std::size_t i = 0; i < shocks_.size(); i++)
        if (shocks_[i].transform) shocks_[i].transform->SetLocalPosition(shocks_[i].position + Vec3::Up() * pose.wheels[i]);
    Physics::Sync();
}

// In a jump the chassis is moved as well, since its joints could not follow.
void TruckPosePreview::Change(Pose next) {
    next.distanceMul = std::clamp(next.distanceMul, MinDistanceMul, MaxDistanceMul);
    next.fov = std::clamp(next.fov, MinFov, MaxFov);
    const bool jumps = Distance(next.euler, current_.euler) > 5 || Distance(next.offset, current_.offset) > 0.1f;
    current_ = next;
    Apply(current_, jumps);
    onStateChanged.Raise();
}

template <class T> static Pose With(Pose pose, T Pose::* member, T value) { return pose.*member = value, pose; }

void TruckPosePreview::SetEuler(Vec3 euler) { Change(With(current_, &Pose::euler, euler)); }
void TruckPosePreview::SetPositionOffset(Vec3 offset) { Change(With(current_, &Pose::offset, offset)); }
void TruckPosePreview::SetDistanceMul(float multiplier) { Change(With(current_, &Pose::distanceMul, multiplier)); }
void TruckPosePreview::SetFov(float fov) { Change(With(current_, &Pose::fov, fov)); }

void TruckPosePreview::SetWheelOffset(int index, float offset) {
    if (index < 0 || index >= std::ssize(current_.wheels)) return;
    Pose next = current_;
    next.wheels[std::size_t(index)] = offset;
    Change(next);
}

static constexpr float MinPoseLerpSeconds = 0.05f, MaxPoseLerpSeconds = 1.5f, PoseDegreesPerSecond = 90;

void TruckPosePreview::SetFov(float fov, float seconds) {
    easing_ = {current_, With(current_, &Pose::fov, fov), Time::Unscaled(), std::max(seconds, MinPoseLerpSeconds)};
}

void TruckPosePreview::SetPose(Vec3 euler, float seconds, float fov) {
    const float needed =
        std::min(Distance(euler, current_.euler) / PoseDegreesPerSecond, seconds > 0 ? seconds : MaxPoseLerpSeconds);
    easing_ = {current_, {.euler = euler, .offset = {}, .fov = fov}, Time::Unscaled(), std::max(needed, MinPoseLerpSeconds)};
}

void TruckPosePreview::OnLateUpdate() {
    if (!easing_) return Apply(current_, false);
    const auto [from, to, start, seconds] = *easing_;
    const float t = Clamp01(float(Time::Unscaled() - start) / seconds);
    Pose now{Lerp(from.euler, to.euler, t), Lerp(from.offset, to.offset, t), Lerp(from.distanceMul, to.distanceMul, t),
             Lerp(from.fov, to.fov, t)};
    std::ranges::transform(from.wheels, to.wheels, now.wheels.begin(), [t](float a, float b) { return Lerp(a, b, t); });
    if (t >= 1) easing_.reset();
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
    // a touch also moves the mouse, and would count twice
    if (drags(Key::MouseLeft) && Input::Touches().empty()) Turn(pose, way);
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
    Pose next = current_;
    if (gestureInputEnabled) ReadMouse(next), ReadFingers(next);
    if (next.euler != current_.euler || next.offset != current_.offset || next.distanceMul != current_.distanceMul)
        Change(next);
}

void TruckPosePreview::Describe(Type<TruckPosePreview>& t) { t.Name("TruckPosePreview").Base<Behaviour>(); }

}  // namespace game
