// The life of a wheel, and its physics step: rays look for the ground, the spring and the tread answer each of them with a
// force, and the sum pushes the truck.
#include "game/driving/wheels/wheel.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/render/particles.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/effects/dust_disturber.h"
#include "game/driving/soft_bodies/soft_tyre_deform.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/tire_rates.h"
#include "game/driving/wheels/tyre_grip.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel_dust.h"
#include "game/driving/wheels/wheel_spring.h"
#include "game/driving/wheels/wheel_telemetry.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/scene/layers.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// ---- Life

static constexpr const char* WHEEL_MODE_KEY = "WHEEL_MODE_KEY";
static constexpr float kSpinUnit = 36;  // degrees in one unit of `rotation`

std::string_view NameOf(WheelPos position) {
    static constexpr std::string_view names[] = {"SELECT_WHEEL_POSITION", "FRONT_LEFT", "FRONT_RIGHT", "REAR_LEFT",
                                                 "REAR_RIGHT"};
    return names[int(position)];
}

Wheel::Wheel()
    : ground(std::make_unique<GroundRays>(*this, contact_)),
      spring(std::make_unique<WheelSpring>(*this, contact_)),
      grip(std::make_unique<TyreGrip>(*this, contact_)),
      shape(std::make_unique<TyreShape>(*this)),
      dirt(std::make_unique<WheelDust>(*this, contact_)) {}

Wheel::~Wheel() = default;

void Wheel::OnAwake() {
    alternativePhysics = Preferences::Int(WHEEL_MODE_KEY) == 1;
    shape->Awake();
}

void Wheel::Initialise(Body* rigidBody, bool) {
    shape->CalculateAxleColliderSize();
    if (tireOffCollider) tireOffCollider->GetObject().SetLayer(engine::Layers::Index("TyreOff"));
    if (TruckRoot* owner = Get<TruckRoot>(Where::Above, Inactive::Include)) carController = owner;
    if (carController) carController->GetObject().GetOrAdd<DustDisturber>();
    side = wheelPos == WheelPos::FRONT_LEFT || wheelPos == WheelPos::REAR_LEFT ? -1.f : 1.f;
    layerMask = Layers::Instance().ground;
    if (!model) {
        Log::Error("You must specify the wheel model in " + std::string(NameOf(wheelPos)) + " wheel.", this);
        return;  // without a model the wheel can't roll, so it is never simulated
    }

    modelTransform_ = &model->GetTransform();
    if (authoredSpin_ == 0) {
        const Quat turn = modelTransform_->LocalRotation();
        authoredSpin_ = rotation = 2 * std::atan2(turn.x, turn.w) / kRadians / kSpinUnit;
    }
    body = rigidBody ? rigidBody : Get<Body>(Where::Above, Inactive::Include);
    shape->Initialise();
    spring->Initialise(mass);
    grip->Initialise(gripMaterial);
    started_ = body.Get() && carController.Get();
    dirt->Initialise();
    SoftTyreDeform::Attach(*this);
    Call(&Wheel::RaiseDust, 0.3, 0.1);
}

void Wheel::DeInitialise() {
    CancelCalls(&Wheel::RaiseDust);
    if (dust) dust->Settings().emits = false;
    started_ = false;
}
void Wheel::OnDestroy() { DeInitialise(); }

void Wheel::Reset() {
    contact_.fx = contact_.fy = driveTorque = contact_.slipAmount = contact_.compression = steering = antiRollBarForce =
        angularVelocity = 0;
    contact_.slipRatio = contact_.slipAngle = contact_.longitudinalSlip = contact_.lateralSlip = 0;
    driveFrictionTorque = drivetrainInertia = brake = handbrake = contact_.normalForce = 0;
    rotation = authoredSpin_;
    contact_.groundVelocity = contact_.tireForce = {};
}

void Wheel::SetOnGround(bool stands) { contact_.onGroundDown = contact_.hasContact = stands; }

// ---- Each physics step

void Wheel::OnPhysics() {
    if (!started_) return;
    BeginStep();
    DamageController* damage = carController->damageController.Get();
    if (rimRide) {
        grip->SpinBareRim();
        if (damage) damage->WheelSample(*this);
        return;
    }

    spring->Begin();
    const std::span fan = ground->Fan();
    ground->Look();
    for (const GroundRay& ray : fan) Feel(ray);
    contact_.tireForce = tireRays_.Held();
    contact_.suspensionForce = suspensionRays_.Held();
    if (contact_.onGroundDown) ground->SampleSurface();
    else grip->SpinInAir();

    const Vec3 weight = body->UsesGravity() ? Physics::Gravity() * mass : Vec3();
    body->AddForceAt(weight + contact_.roadForce + contact_.tireForce + contact_.suspensionForce + LoopAssist(),
                     modelTransform_->Position());
    if (WheelTelemetry::Active())
        WheelTelemetry::Sample(*this, contact_.tireForce + contact_.suspensionForce, RestingLoad(), contact_.hits);
    if (damage) damage->WheelSample(*this);
}

void Wheel::BeginStep() {
    ground->Begin();
    hitLayerSaved_ = 0;
    contact_.tireForce = contact_.suspensionForce = contact_.roadForce = {};
    tireRays_ = suspensionRays_ = {};
    FindCentre();
}

void Wheel::FindCentre() {
    if (!modelTransform_) return;
    const Vec3 axle = Dot(right, right) >= 0.25f
                          ? right
                          : GetTransform().DirectionToWorld(modelTransform_->LocalRotation() * Vec3::Right());
    contact_.outward = Normalise(axle) * side;
    const Vec3 up = carController ? carController->GetTransform().Up() : Vec3::Up();
    contact_.centre = modelTransform_->Position() + contact_.outward * rightOffset + up * damageRaycastOffset;
}

// Adds the forces of the spring and the tread where a ray meets the ground.
void Wheel::Feel(const GroundRay& ray) {
    if (!ground->Cast(ray)) return spring->Release(ray.slot);
    const TireRateData& rates = TireRates::GetRates(contact_.hitDownLayer);
    const Vec3 normal = contact_.hitDownNormal;
    contact_.angleMultiplier = spring->Share() * std::abs(Dot(ray.direction, normal));
    contact_.groundVelocity = body->VelocityAt(contact_.hitDownPoint);
    contact_.normalVelocity = Dot(contact_.groundVelocity, normal);
    contact_.compression = 2 * radius - contact_.hitDownDistance;
    spring->LimitCompression(rates, ray.slot);

    tireRays_.Add(spring->TireForce(normal, rates) * contact_.angleMultiplier);
    Vec3 push = spring->SuspensionForce(contact_.compression, normal, rates) * contact_.angleMultiplier;
    contact_.normalForce = spring->Load();
    TireDamage();
    contact_.roadForce +=
        grip->RoadForce(contact_.normalForce, normal) / float(GroundRays::kPerSide) * contact_.angleMultiplier;
    push += spring->SteepFaceForce(Length(push), normal, rates);
    suspensionRays_.Add(push);
    contact_.hits += 1;
}

void Wheel::RaySum::Add(Vec3 v) {
    sum += v;
    least = {std::min(least.x, v.x), std::min(least.y, v.y), std::min(least.z, v.z)};
    most = {std::max(most.x, v.x), std::max(most.y, v.y), std::max(most.z, v.z)};
}

Vec3 Wheel::RaySum::Held() const {
    return {std::clamp(sum.x, least.x, most.x), std::clamp(sum.y, least.y, most.y), std::clamp(sum.z, least.z, most.z)};
}

// Crushes what the wheel rolls over.
void Wheel::TireDamage() {
    static const LayerSet soft{"Crushable", "WheelRaycastable", "DestructableIgnoreAxle"};
    if (!soft.Has(contact_.hitDownLayer) || !Time::Reached(nextTireDamage_)) return;
    nextTireDamage_ = Time::Now() + 0.1;
    if (const float speed = Length(body->Velocity()); speed > 2)
        SoundManager::PlayRandomMetalHitLarge(contact_.hitDownPoint, speed);
    TaggedEvents::Invoke("FireworkTrigger", "ObjectCollision");
    auto* target = contact_.hitDownCollider->Get<DamageTarget>();
    if (!target) return ground->Look();
    const Vec3 push = Vec3{0, -1, 0} + 0.05f * (GetTransform().Position() - contact_.hitDownPoint),
               velocity = body->Velocity();
    target->Collide(contact_.hitDownPoint, contact_.hitDownNormal, Normalise(target->GetTransform().DirectionToLocal(push)),
                    0.1f * Length(velocity), velocity, false, tireCollider.Get());
    ground->Look();
}

// Keeps a truck in a loop: presses it against the track and takes off some of the slope.
Vec3 Wheel::LoopAssist() const {
    if (!contact_.onGroundDown || loopAssistZoneCount < 1) return {};
    const Vec3 up = GetTransform().Up(), gravity = Physics::Gravity(), normal = contact_.hitDownNormal;
    const float tilt = std::clamp((1 - up.y - loopAssistTiltThreshold) / (1 - loopAssistTiltThreshold), 0.f, 1.f);
    const float strength = loopAssistZoneStrength * tilt * mass;
    const Vec3 slope = gravity - normal * Dot(gravity, normal);
    return up * (strength * loopAssistAccel) - slope * (strength * loopAssistClimbFactor);
}

// ---- Each frame

void Wheel::OnUpdate() {
    if (!started_) return;
    const Vec3 forward = GetTransform().Forward(), flat{forward.x, 0, forward.z};
    // A quick test first, since Euler angles take longer to work out
    const bool mayBeTurned = forward.z < 0 && std::abs(forward.x) < 1e-6f;
    rotationSign_ = mayBeTurned && GetTransform().EulerAngles().y == 180 ? -1 : 1;
    contact_.flatForward = flat * rotationSign_;
    contact_.flatRight = Cross(flat, Vec3::Up());
    if (!contact_.onGroundDown) return ClearInAir();

    if (contact_.compression > 0.4f && Time::Now() - lastWheelCollision_ > 2) {
        const float power = 3 * (1 - contact_.compression);
        if (DamageController* damage = carController->damageController.Get(); damage && power > 0)
            damage->WheelCollision(*this, HitLayer(), power);
        lastWheelCollision_ = Time::Now();
    }
    const float impact = Clamp01(0.125f * fall_);
    if (!wasOnGroundDown_ && impact > 0.6f && dirt->CanBurst()) dirt->EmitLandingDust(impact, fall_);
    wasOnGroundDown_ = true;
    contact_.slipAmount = std::abs(contact_.wheelTireVelo - contact_.wheelRoadVelo);
}

void Wheel::ClearInAir() {
    const Vec3 velocity = body->Velocity();
    const float ahead = Length(Vec2{velocity.x, velocity.z});
    if (wasOnGroundDown_ && velocity.y > 4 && ahead > 8 && dirt->CanBurst())
        dirt->EmitRampOffDust(Clamp01((ahead - 8) / 12));
    wasOnGroundDown_ = false;
    fall_ = -velocity.y;
    contact_.compression = contact_.normalForce = contact_.fx = contact_.fy = contact_.slipRatio = contact_.slipAngle = 0;
    contact_.roadForce = contact_.tireForce = {};
    lastIndex = -1;
}

void Wheel::RaiseDust() {
    if (broken || noEmission) return CancelCalls();
    dirt->Raise();
}

void Wheel::OnCollisionEnter(const Collision& collision) {
    if (DamageController* damage = carController ? carController->damageController.Get() : nullptr)
        damage->BodyCollision(collision);
}

// ---- Questions

int Wheel::HitLayer() {
    if (hitLayerSaved_ == 0) hitLayerSaved_ = contact_.hitLayer[0];
    return hitLayerSaved_;
}

bool Wheel::HitLayerContains(const LayerSet& layers) const {
    return std::ranges::any_of(contact_.hitLayer, [&](int layer) { return layers.Has(layer); });
}

float Wheel::RestingCornerMass() const {
    if (!carController || !cardynamics || cardynamics->allWheels.size() < 2) return 0;
    const float share = cardynamics->frontRearWeightRepartition;
    return (isFront ? share : 1 - share) * carController->rig->CarriedWeight() / float(cardynamics->allWheels.size() / 2);
}

float Wheel::RestingLoad() const { return -Physics::Gravity().y * RestingCornerMass(); }

float Wheel::CompressionLoad() const {
    const float resting = RestingCornerMass() * 9.81f;
    return resting > 0.01f ? contact_.normalForce / resting : 1;
}

float Wheel::EdgeContact() const { return Dot(contact_.outward, contact_.hitDownNormal); }

// ---- Types

void Describe(Type<WheelPos>& t) {
    t.Name("WheelPos");
    t.Value("SELECT_WHEEL_POSITION", WheelPos::SELECT_WHEEL_POSITION)
        .Value("FRONT_LEFT", WheelPos::FRONT_LEFT)
        .Value("FRONT_RIGHT", WheelPos::FRONT_RIGHT)
        .Value("REAR_LEFT", WheelPos::REAR_LEFT)
        .Value("REAR_RIGHT", WheelPos::REAR_RIGHT);
}

void Wheel::Describe(Type<Wheel>& t) {
    t.Name("Wheel").Base<Behaviour>();
    t.Field("wheelPos", &Wheel::wheelPos);
    t.Field("carController", &Wheel::carController);
    t.Field("model", &Wheel::model);
    t.Field("tireModel", &Wheel::tireModel);
    t.Field("tireCollider", &Wheel::tireCollider);
    t.Field("tireOffCollider", &Wheel::tireOffCollider);
    t.Field("leftTransform", &Wheel::leftTransform);
    t.Field("rightTransform", &Wheel::rightTransform);
    t.Field("dust", &Wheel::dust);
    t.Field("radius", &Wheel::radius);
    t.Field("rimRadius", &Wheel::rimRadius);
    t.Field("width", &Wheel::width);
    t.Field("rotationalInertia", &Wheel::rotationalInertia);
    t.Field("rightOffset", &Wheel::rightOffset);
    t.Field("gripMaterial", &Wheel::gripMaterial);
    t.Field("hardImpactSpeed", &Wheel::hardImpactSpeed);
    t.Field("hardImpactBounceRate", &Wheel::hardImpactBounceRate);
    t.Field("networkRaycastMode", &Wheel::networkRaycastMode);
    t.Field("noEmission", &Wheel::noEmission);
    t.Field("suspensionRate", &Wheel::suspensionRate).Passing();
    t.Field("bumpRate", &Wheel::bumpRate).Passing();
    t.Field("reboundRate", &Wheel::reboundRate).Passing();
    t.Field("bumpStopLenght", &Wheel::bumpStopLenght).Passing();
    t.Field("gripFactor", &Wheel::gripFactor).Passing();
    t.Method("Reset", &Wheel::Reset);
    t.Method("RestingLoad", &Wheel::RestingLoad);
    t.Method("CompressionLoad", &Wheel::CompressionLoad);
    t.Method("ContactDescription", &Wheel::ContactDescription);
}

void WheelSimple::Describe(Type<WheelSimple>& t) { t.Name("WheelSimple").Base<Wheel>(); }

}  // namespace game
