#include "game/levels/objects/paths/object_movement.h"

#include <fmt/format.h>

#include <array>
#include <numbers>

#include "engine/audio/source.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/levels/objects/paths/path_nodes.h"

using namespace engine;

namespace game {
namespace {

using enum ObjectProfile;

bool IsEnd(const Transform& point) { return point.GetObject().HasTag("EndNode"); }

// Slows down near the goal: by then it goes no faster than the remaining distance a second.
template <class Mover> float SpeedTowards(const Mover& mover, float speed, float distance, float sign = 1) {
    const float rate = speed < distance ? mover.acceleration : mover.deceleration;
    const float next = MoveTowards(speed, sign * std::min(mover.maxSpeed, distance), rate * Time::Delta());
    return std::clamp(next, -mover.maxSpeed, mover.maxSpeed);
}

void SetHeight(Transform& moved, float height) { moved.SetPosition({moved.Position().x, height, moved.Position().z}); }

}  // namespace

Beginning Beginning::Of(const Transform& moved, std::size_t goal) {
    return {moved.LocalPosition(), moved.LocalRotation(), goal};
}
void Beginning::PutBack(Transform& moved) const {
    moved.SetLocalPosition(position);
    moved.SetLocalRotation(rotation);
}

void ObjectMovement::OnStart() {
    afterRun_.Do([this] { BeginAnew(); });
    Body& body = *Get<Body>();
    if (enablePhysics) body.SetUsesGravity(false), body.SetDrag(enableDrag ? drag : 0);
    else body.SetKinematic(true);
    audioSource_ = &GetObject().Add<AudioSource>();
    maxSpeed = std::array<float, 6>{50, 251, 1200, 70, 7900, 60}.at(std::size_t(profile));
    enablePitchAndRoll = profile == Helicopter || profile == Plane || profile == Car;
    if (!targetPoints.empty()) MakeFor(0);
    if (profile == Rocket) Call(&ObjectMovement::PlayLiftOff, liftOffWaitTime);
}

void ObjectMovement::PlayLiftOff() {
    if (liftOffSound) audioSource_->PlayOnce(liftOffSound);
}

void ObjectMovement::MakeFor(std::size_t index) { targetPoint = targetPoints[currentIndex_ = index]; }

void ObjectMovement::FindStartAndEndNodes() {
    if (targetPoints.empty()) return;
    MakeFor(0);
    bool ends = false;
    for (std::size_t i = 0; i < targetPoints.size(); i++) {
        if (targetPoints[i]->GetObject().HasTag("StartNode")) MakeFor(i);
        ends |= IsEnd(*targetPoints[i]);
    }
    if (!ends && targetPoints.size() > 1) targetPoints.back()->GetObject().SetTag("EndNode");
}

void ObjectMovement::OnUpdate() {
    if (targetPoints.empty() || !targetPoint) return;
    if (!beginning_) beginning_ = Beginning::Of(GetTransform(), currentIndex_);
    Steer();
    if (Distance(GetTransform().Position(), targetPoint->Position()) < 1) Arrive();
    Bob();
    if (isLanding_) Land();
}

void ObjectMovement::Steer() {
    Transform& own = GetTransform();
    const Vec3 way = targetPoint->Position() - own.Position();
    currentSpeed = SpeedTowards(*this, currentSpeed, Length(way));
    const Quat wanted = Quat::Look(way) * (enablePitchAndRoll ? Bank(Normalise(way)) : Quat{});
    own.SetRotation(Lerp(own.Rotation(), wanted, Time::Delta() * tiltSpeed));
    if (enablePhysics) Get<Body>()->SetVelocity(own.Forward() * currentSpeed);
    else own.SetPosition(own.Position() + own.Forward() * (currentSpeed * Time::Delta()));

    if (profile != Rocket) return;
    isLanding_ |= landAtEndNode && IsEnd(*targetPoint);
    const bool near = targetPoint->Position().y - own.Position().y <= 20;
    if (near && !std::exchange(approachSoundPlayed_, true) && approachSound) audioSource_->PlayOnce(approachSound);
}

// Tilts the object while it turns or slows down. A car also swings about its pivot.
Quat ObjectMovement::Bank(Vec3 direction) {
    const auto limited = [&](float degrees) { return std::clamp(degrees, -maxTiltAngle, maxTiltAngle); };
    if (profile != Car) {
        const auto off = [&](float aside) {
            return limited(std::atan2(aside, direction.z) * 180 / std::numbers::pi_v<float>);
        };
        return Quat::Euler({off(direction.y), 0, off(direction.x)});
    }
    const float yaw = limited(SpeedShare() * maxTiltAngle);
    if (carPivotPoint) {
        Transform& own = GetTransform();
        const Quat swing = Quat::Euler({0, yaw * Time::Delta(), 0});
        const Vec3 pivot = carPivotPoint->Position();
        own.SetPose(pivot + swing * (own.Position() - pivot), swing * own.Rotation());
    }
    return Quat::Euler({0, yaw, 0});
}

void ObjectMovement::Arrive() {
    Log::Info(fmt::format("Reached Target Point: {}", targetPoint->GetObject().Name()));
    if (auto* node = targetPoint->Get<NodeBehavior>()) node->OnObjectReach(*this);
    if (auto* trigger = targetPoint->Get<NodeEventTrigger>()) trigger->TriggerEvent();

    if ((profile == Rocket || profile == Car) && IsEnd(*targetPoint)) {
        if (resetAtEnd) Call(&ObjectMovement::ReturnToStart, resetDelay);
        else if (disappearAtEnd) GetObject().SetActive(false);
    } else if (profile == Bullet && currentIndex_ == 1) {
        Call(&ObjectMovement::ReturnToStart, resetDelay);
    } else {
        MakeFor((currentIndex_ + 1) % targetPoints.size());
        Log::Info(fmt::format("Moving to next point: {}", targetPoint->GetObject().Name()));
    }
}

void ObjectMovement::ReturnToStart() {
    MakeFor(0);
    GetTransform().SetPosition(targetPoint->Position());
}

void ObjectMovement::BeginAnew() {
    if (!beginning_) return;
    CancelCalls();
    GetObject().SetActive(true);
    beginning_->PutBack(GetTransform());
    if (beginning_->goal < targetPoints.size()) MakeFor(beginning_->goal);
    if (enablePhysics) Get<Body>()->SetVelocity({});
    currentSpeed = 0;
    isLanding_ = approachSoundPlayed_ = false;
    hoversUntil_ = 0;
    if (profile == Rocket) Call(&ObjectMovement::PlayLiftOff, liftOffWaitTime);
}

void ObjectMovement::Bob() const {
    Transform& own = GetTransform();
    const auto now = float(Time::Now());
    const float height = hoverAmplitude * (enableSmoothHover ? 1 - Clamp01(currentSpeed * hoverDamping) : 1);
    SetHeight(own, targetPoint->Position().y + height * std::sin(now * hoverSpeed));
    own.SetEulerAngles({rotationAmplitude * std::sin(now * rotationSpeed), own.EulerAngles().y,
                        rotationAmplitude * std::cos(now * rotationSpeed)});
}

void ObjectMovement::Land() {
    Transform& own = GetTransform();
    const float ground = targetPoint->Position().y;
    if (Time::Now() >= hoversUntil_ && ground - own.Position().y <= hoverHeightBeforeLanding)
        hoversUntil_ = Time::Now() + hoverDuration;
    if (Time::Now() < hoversUntil_) return SetHeight(own, ground + hoverHeightBeforeLanding);
    own.SetRotation(Lerp(own.Rotation(), Quat::Euler({0, own.EulerAngles().y, 0}), Time::Delta() * tiltSpeed));
    SetHeight(own, MoveTowards(own.Position().y, ground, currentSpeed * Time::Delta()));
}

int HelicopterHover::DetermineSide(Vec3 forward, Vec3 direction) { return Cross(forward, direction).y >= 0 ? 1 : -1; }

void HelicopterHover::OnStart() {
    afterRun_.Do([this] { BeginAnew(); });
}

void HelicopterHover::BeginAnew() {
    if (!beginning_) return;
    beginning_->PutBack(GetTransform());
    if (targetPoint) marker_->PutBack(*targetPoint);
    currentIndex_ = beginning_->goal;
    currentSpeed_ = 0;
}

void HelicopterHover::OnUpdate() {
    if (!targetPoint || targetPoints.empty()) return;
    Transform& own = GetTransform();
    if (!beginning_) beginning_ = Beginning::Of(own, currentIndex_), marker_ = Beginning::Of(*targetPoint, 0);
    const float seconds = Time::Delta();
    const Vec3 way = targetPoint->Position() - own.Position(), direction = Normalise(way);
    const float angleBetweenDirections =
        Angle(direction, currentDirection_) * float(DetermineSide(direction, currentDirection_));
    currentDirection_ = Normalise(Lerp(currentDirection_, direction, seconds * turnSpeed));
    currentSpeed_ = SpeedTowards(*this, currentSpeed_, Length(way), std::abs(angleBetweenDirections) > 90 ? -1 : 1);
    const Quat wanted = Quat::Euler({std::clamp(currentSpeed_ * tiltSpeed, -maxTiltAngle, maxTiltAngle),
                                     Quat::Look(direction).Angles().y, angleBetweenDirections / 180 * maxRollAngle});
    own.SetPose(own.Position() + currentDirection_ * (currentSpeed_ * seconds),
                Lerp(own.Rotation(), wanted, seconds * turnSpeed));
    if (Distance(own.Position(), targetPoint->Position()) < 3)
        targetPoint->SetPosition(targetPoints[currentIndex_ = (currentIndex_ + 1) % targetPoints.size()]->Position());
}

void Describe(Type<ObjectProfile>& t) {
    t.Name("ObjectProfile");
    t.Value("Helicopter", Helicopter).Value("Plane", Plane).Value("Bullet", Bullet);
    t.Value("Arrow", Arrow).Value("Rocket", Rocket).Value("Car", Car);
}

void ObjectMovement::Describe(Type<ObjectMovement>& t) {
    t.Name("ObjectMovement").Base<Behaviour>();
    t.Field("targetPoints", &ObjectMovement::targetPoints);
    t.Field("profile", &ObjectMovement::profile);
    t.Field("maxSpeed", &ObjectMovement::maxSpeed);
    t.Field("acceleration", &ObjectMovement::acceleration);
    t.Field("deceleration", &ObjectMovement::deceleration);
    t.Field("tiltSpeed", &ObjectMovement::tiltSpeed);
    t.Field("maxTiltAngle", &ObjectMovement::maxTiltAngle);
    t.Field("carPivotPoint", &ObjectMovement::carPivotPoint);
    t.Field("enableSmoothHover", &ObjectMovement::enableSmoothHover);
    t.Field("hoverSpeed", &ObjectMovement::hoverSpeed);
    t.Field("hoverAmplitude", &ObjectMovement::hoverAmplitude);
    t.Field("hoverDamping", &ObjectMovement::hoverDamping);
    t.Field("rotationSpeed", &ObjectMovement::rotationSpeed);
    t.Field("rotationAmplitude", &ObjectMovement::rotationAmplitude);
    t.Field("enablePhysics", &ObjectMovement::enablePhysics);
    t.Field("enableDrag", &ObjectMovement::enableDrag);
    t.Field("drag", &ObjectMovement::drag);
    t.Field("resetAtEnd", &ObjectMovement::resetAtEnd);
    t.Field("disappearAtEnd", &ObjectMovement::disappearAtEnd);
    t.Field("resetDelay", &ObjectMovement::resetDelay);
    t.Field("landAtEndNode", &ObjectMovement::landAtEndNode);
    t.Field("liftOffSound", &ObjectMovement::liftOffSound);
    t.Field("approachSound", &ObjectMovement::approachSound);
    t.Field("hoverHeightBeforeLanding", &ObjectMovement::hoverHeightBeforeLanding);
    t.Field("hoverDuration", &ObjectMovement::hoverDuration);
    t.Field("liftOffWaitTime", &ObjectMovement::liftOffWaitTime);
}

void HelicopterHover::Describe(Type<HelicopterHover>& t) {
    t.Name("HelicopterHover").Base<Behaviour>();
    t.Field("targetPoints", &HelicopterHover::targetPoints);
    t.Field("targetPoint", &HelicopterHover::targetPoint);
    t.Field("maxSpeed", &HelicopterHover::maxSpeed);
    t.Field("acceleration", &HelicopterHover::acceleration);
    t.Field("deceleration", &HelicopterHover::deceleration);
    t.Field("turnSpeed", &HelicopterHover::turnSpeed);
    t.Field("tiltSpeed", &HelicopterHover::tiltSpeed);
    t.Field("maxTiltAngle", &HelicopterHover::maxTiltAngle);
    t.Field("maxRollAngle", &HelicopterHover::maxRollAngle);
}

}  // namespace game
