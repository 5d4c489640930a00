#include "truck.h"

#include <algorithm>

namespace engine {
namespace {

constexpr float kHeight = 0.55f, kHalfLength = 1.85f, kHalfWidth = 1.3f;  // distances of the axles from the chassis's middle
constexpr float kRadius = 0.84f, kWheelMass = 650;

Body& MakePart(Vec3 position, Transform* parent, float mass) {
    Body& body = MakeObject(position, parent).Add<Body>();
    body.SetMass(mass);
    body.SetMaxSpin(10);
    body.SetInterpolated(true);
    return body;
}

}  // namespace

TestTruck::TestTruck(Vec3 position) {
    SceneObject& root = MakeObject(position, nullptr, "Truck");
    chassis = &MakePart(position + Vec3{0, kHeight, 0}, &root.GetTransform(), 750);
    chassis->GetObject().Add<BoxCollider>().SetSize({1.8f, 0.9f, 4.4f});
    const float springs[] = {222'720, 203'120}, rolls[] = {98'400, 78'400}, rollLimits[] = {70'000, 40'000};
    for (int i = 0; i < 2; i++) {
        axles[i] = &MakePart(position + Vec3{0, 0, i ? -kHalfLength : kHalfLength}, &chassis->GetTransform(), 850);
        auto& tyres = axles[i]->GetObject().Add<CapsuleCollider>();
        tyres.SetDirection(0);
        tyres.SetRadius(0.25f);
        tyres.SetHeight(4.2f);

        joints[i] = &axles[i]->GetObject().Add<ConfigurableJoint>();
        joints[i]->SetConnected(chassis);
        joints[i]->SetAxis(Vec3::Forward());
        joints[i]->SetSecondAxis(Vec3::Up());
        for (auto way : {Joint::X, Joint::Z}) joints[i]->SetAlong(way, {.motion = Motion::Locked});
        for (auto way : {Joint::Y, Joint::Z}) joints[i]->SetAbout(way, {.motion = Motion::Locked});
        joints[i]->SetAlong(Joint::Y, {Motion::Limited, -0.5f, 0.5f, {.spring = springs[i], .maxForce = 80'000}});
        joints[i]->SetAbout(Joint::X,
                            {Motion::Limited, -55, 55, {.spring = rolls[i], .damper = 300, .maxForce = rollLimits[i]}});
    }
    for (int i = 0; i < 4; i++) wheels[i] = {{i % 2 ? kHalfWidth : -kHalfWidth, 0, 0}, i / 2};
}

void TestTruck::Push() {
    for (const Wheel& wheel : wheels) PushWheel(wheel);
}

void TestTruck::PushWheel(const Wheel& wheel) {
    constexpr int kRaysASide = 3;
    Body& axle = *axles[wheel.axle];
    const Transform& transform = axle.GetTransform();
    const SceneObject& truck = transform.Root().GetObject();
    const Vec3 hub = transform.PointToWorld(wheel.hub), forward = transform.Forward();
    const Quat steered = Quat::AngleAxis(steering * (wheel.axle ? -10 : 23), Vec3::Up());

    Vec3 force{0, -9.81f * kWheelMass, 0};  // the wheel's weight. Its mass isn't simulated
    for (int i = -kRaysASide; i <= kRaysASide; i++) {
        const float share = std::abs(i) / float(kRaysASide);
        const Vec3 way = Normalise(Lerp(-Vec3::Up(), i < 0 ? -forward : forward, share));
        const auto hit = Physics::Raycast({hub - way * kRadius, way}, 2 * kRadius, {.except = &truck});
        if (!hit) continue;
        const Vec3 velocity = axle.VelocityAt(hit->point);
        const float grip = std::abs(Dot(way, hit->normal)), closing = -Dot(velocity, hit->normal);
        const float carried = std::clamp(60'000 * (2 * kRadius - hit->distance) + 6'000 * closing, 0.f, 85'000.f) * grip;
        const Vec3 ahead = transform.Rotation() * (steered * Vec3::Forward()), aside = Cross(Vec3::Up(), ahead);
        force += hit->normal * carried;
        force += ahead * (throttle * 0.15f * carried) -
                 aside * std::clamp(Dot(velocity, aside) * 400, -0.4f * carried, 0.4f * carried);
    }
    axle.AddForceAt(force, hub);
}

float TestTruck::Sag(int axle) const {
    return kHeight + chassis->GetTransform().PointToLocal(axles[axle]->GetTransform().Position()).y;
}
float TestTruck::Gap(int axle) const {
    const Vec3 place = chassis->GetTransform().PointToLocal(axles[axle]->GetTransform().Position());
    return Length(Vec2{place.x, place.z - (axle ? -kHalfLength : kHalfLength)});
}

}  // namespace engine
