#include "game/driving/failures/wheels/tyre_pose.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

TyrePose* TyrePose::Of(Wheel& wheel) {
    if (!wheel.tireModel) return nullptr;
    if (auto* known = wheel.tireModel->Get<TyrePose>()) return known;
    auto& pose = wheel.tireModel->Add<TyrePose>();
    pose.restPosition_ = pose.GetTransform().LocalPosition();
    pose.restRotation_ = pose.GetTransform().LocalRotation();
    return &pose;
}

void TyrePose::Set(Cause cause, std::optional<Offset> offset) {
    offsets_[cause] = offset;
    Build();
    SetEnabled(std::ranges::any_of(offsets_, [](const auto& each) { return each.has_value(); }));
}

void TyrePose::Build() {
    Transform& tyre = GetTransform();
    Quat turn;
    float lift = 0;
    for (const auto& offset : offsets_)
        if (offset) turn = turn * Quat::Euler(offset->angles), lift += offset->lift;
    if (turn == Quat() && lift == 0) return tyre.SetLocalPose(restPosition_, restRotation_);

    // The tyre's parent steers and spins. A seized wheel does not turn with it: its own offset says how far it has rolled.
    const Quat model = tyre.Parent()->LocalRotation();
    const Quat spin = Inverse(Quat::FromTo(Vec3::Right(), model * Vec3::Right())) * model, back = Inverse(spin);
    tyre.SetLocalPose(restPosition_ + back * Vec3{0, lift, 0},
                      back * turn * (offsets_[Seized] ? Quat() : spin) * restRotation_);
}

void TyrePose::Describe(Type<TyrePose>& t) { t.Name("TyrePose").Base<Behaviour>(); }

void TyreMover::Begin(Wheel& wheel, TyrePose::Cause why) {
    wheel_ = &wheel;
    pose_ = TyrePose::Of(wheel);
    cause_ = why;
}

float TyreMover::Spin() const { return wheel_ ? std::abs(wheel_->angularVelocity) : 0; }

void TyreMover::OnDestroy() {
    if (pose_) pose_->Set(cause_, {});
}

void TyreMover::Describe(Type<TyreMover>& t) { t.Name("TyreMover").Base<Behaviour>(); }

void Sway::Step(const Transform& mount, float seconds) {
    constexpr float kTeleportDistance = 5, kMostFelt = 40;  // metres; m/s²
    const Vec3 now = mount.Position(), before = velocity;
    const bool moved = position && Distance(now, *position) < kTeleportDistance;
    velocity = moved ? (now - *position) / seconds : Vec3();
    acceleration = moved ? mount.DirectionToLocal(velocity - before) / seconds : Vec3();
    position = now;

    const Vec2 felt{std::clamp(acceleration.y, -kMostFelt, kMostFelt), std::clamp(acceleration.z, -kMostFelt, kMostFelt)};
    speed += felt * (response * seconds);
    speed -= (angles * stiffness + speed * damping) * seconds;
    angles += speed * seconds;
}

}  // namespace game
