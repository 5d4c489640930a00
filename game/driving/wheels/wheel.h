#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"
#include "game/driving/wheels/wheel_contact.h"

namespace engine {
class Body;
class CapsuleCollider;
class LayerSet;
class MeshCollider;
class ParticleSystem;
}  // namespace engine

namespace game {

class TruckRoot;
class CarDynamics;
class GroundRays;
struct GroundRay;
class TyreGrip;
class TyreShape;
class WheelDust;
class WheelSpring;

enum class WheelPos { SELECT_WHEEL_POSITION, FRONT_LEFT, FRONT_RIGHT, REAR_LEFT, REAR_RIGHT };
void Describe(engine::Type<WheelPos>&);
std::string_view NameOf(WheelPos);

// One wheel of a truck. In each physics step it feels for the ground with a fan of rays, works out what tyre, suspension
// and road do there, and pushes its body with the sum, at the hub.
// Metres, m/s, newtons, rad/s; angles in degrees. Its parts have headers of their own, and hand each other what they find in
// `WheelContact`.
class Wheel : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    // ---- Set by the template ----
    Ref<TruckRoot> carController;
    Ref<engine::SceneObject> model;      // the part that turns and steers. Required
    Ref<engine::SceneObject> tireModel;  // holds the tyre's mesh, whose axle is its y axis
    Ref<engine::CapsuleCollider> tireCollider;
    Ref<engine::MeshCollider> tireOffCollider;  // stands in for a tyre that is gone
    Ref<engine::Transform> leftTransform, rightTransform;
    Ref<engine::ParticleSystem> dust;  // none: copies the dust of another wheel

    float radius = 0.34f, rimRadius = 0, width = 0.2f;  // 0 rimRadius: a quarter of the radius
    float rotationalInertia = 0;                        // 0: that of a disc
    float rightOffset = 0.4f;                           // metres from the hub to the middle of the tyre
    float hardImpactSpeed = 5, hardImpactBounceRate = 1000;
    float loopAssistAccel = 28, loopAssistClimbFactor = 0.88f, loopAssistTiltThreshold = 0.3f;
    bool networkRaycastMode = false;  // three rays instead of seven
    bool noEmission = false;

    // ---- Set by the truck when it is built, and by what is fitted to it ----
    WheelPos wheelPos = WheelPos::SELECT_WHEEL_POSITION;
    Ref<CarDynamics> cardynamics;
    Ref<engine::Body> body;  // the body on which the wheel's forces act
    uint32_t layerMask = 0, layerMaskNoSoft = 0;
    float mass = 500;  // kg
    int oppositeWheel = 0;
    bool isFront = false, isBack = false;
    float side = 1;  // -1 on the left
    float maxSteeringAngle = 33, minSteering = -1, maxSteering = 1;
    float gripMaterial = 1, gripFactor = 1;
    float handbrakeFrictionTorque = 3000, wheelFrictionTorque = 0.5f;  // N m; the brakes use the first, too
    float rollingFrictionCoefficient = 0.018f;
    // These have no effect on any force: the springs and dampers that count are in tire_rates.cpp.
    float suspensionRate = 20000, originalSuspensionRate = 20000, bumpRate = 4000, reboundRate = 4000;
    float bumpStopLenght = 0;  // metres
    float brakeFrictionTorque = 1500;

    // ---- Written in each step by the car controller and the drivetrain ----
    Vec3 right, rightCyclone;  // the axle in the world; the second counts while the truck spins on the spot
    float steering = 0, brake = 0, handbrake = 0;  // no force reads `brake`: the foot brake works through `handbrake`
    float rotation = 0;                            // rotation of the model, in units of 36 degrees
    bool fullLock = false;
    float driveTorque = 0, drivetrainInertia = 0, driveFrictionTorque = 0;
    float antiRollBarForce = 0;

    // ---- Written by failures and zones ----
    bool rimRide = false;  // whether the wheel runs on its bare rim
    bool broken = false;   // torn off
    float damageSuspensionBounceScale = 1, damageBrakeTorqueScale = 1, damageDifferentialTorqueScale = 1;
    float damageRaycastOffset = 0, driveTorqueScale = 1;
    float damageSteeringOffset = 0;  // added to its steering
    float damageHandbrake = 0;       // a damaged brake that can't be released below this
    int loopAssistZoneCount = 0;
    float loopAssistZoneStrength = 1;

    // ---- Written by more than one ----
    float angularVelocity = 0;                   // drivetrain and grip turn it; landings and repairs set it
    float damageDustIntensity = 0;               // smoke of a locked wheel or a bare rim, 0 to 1
    int lastIndex = -1, previousLastIndex = -1;  // indices of the last marks in the strip

    const WheelContact& contact = contact_;  // the result of the last physics step
    void SetOnGround(bool);                  // for wheels that aren't simulated: they are off, or a replay moves them

    // The tyre feels for the ground along its own plane instead of straight down. A choice of the player.
    bool alternativePhysics = false;

    // Shared by all wheels, for tuning.
    static inline float faceGripMaxNormalY = 0.5f;  // steeper faces than this push and grip
    static inline float faceKickMinTreadSpeed = 1, faceGripFullApproach = 3, faceMaxClimbSpeed = 6, landingKickScale = 1;

    Wheel();
    ~Wheel() override;

    // ---- Life ----
    void Initialise(engine::Body* rigidBody, bool player);  // `rigidBody` nullptr: uses the nearest body above
    void DeInitialise();
    void Reset();  // call it after a respawn
    bool Started() const { return started_; }
    void ToggleWheelPhysics(bool useNew) { alternativePhysics = useNew; }
    static inline constinit engine::Event<bool> onWheelPhysicsToggle;  // the options raise it, for all wheels

    // ---- Its parts ----
    const std::unique_ptr<GroundRays> ground;
    const std::unique_ptr<WheelSpring> spring;
    const std::unique_ptr<TyreGrip> grip;
    const std::unique_ptr<TyreShape> shape;
    const std::unique_ptr<WheelDust> dirt;

    // ---- Questions ----
    int HitLayer();
    bool HitLayerContains(const engine::LayerSet&) const;
    float RestingCornerMass() const;  // kg: the wheel's share of the standing truck
    float RestingLoad() const;        // newtons
    float CompressionLoad() const;    // load on the wheel; 1: as at rest
    float TyreDiameter() const { return 2 * radius; }
    float EdgeContact() const;  // how far the ground leans towards the outer side
    engine::Transform* ModelTransform() const { return modelTransform_.Get(); }

    // ---- For those who record it; what is not there is "-", or not a number ----
    float TelemetryHitDistance() const;
    Vec3 TelemetryWheelVelocity() const;
    float TelemetryNormalVelocity() const {
        return contact.onGroundDown ? Dot(TelemetryWheelVelocity(), contact.hitDownNormal) : 0;
    }
    std::string ContactDescription() const;  // "Track#10", or "Shell#12@Car#12" on a body
    float AxleGap() const;                   // metres above the ground
    int AxleGroundOverlap() const;

    void OnAwake() override;
    void OnEnable() override { onWheelPhysicsToggle.Add(this, &Wheel::ToggleWheelPhysics); }
    void OnDisable() override { onWheelPhysicsToggle.Remove(this, &Wheel::ToggleWheelPhysics); }
    void OnDestroy() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnCollisionEnter(const engine::Collision&) override;

    static void Describe(engine::Type<Wheel>&);

private:
    // Adds up what the rays give. Along each axis the sum never exceeds the strongest of them.
    struct RaySum {
        Vec3 sum, least, most;
        void Add(Vec3);
        Vec3 Held() const;
    };

    void BeginStep();
    void FindCentre();
    void Feel(const GroundRay&);
    void TireDamage();
    Vec3 LoopAssist() const;
    void ClearInAir();
    void RaiseDust();

    WheelContact contact_;
    bool started_ = false;
    Ref<engine::Transform> modelTransform_;
    float authoredSpin_ = 0, rotationSign_ = 1;
    int hitLayerSaved_ = 0;
    RaySum tireRays_, suspensionRays_;
    bool wasOnGroundDown_ = false;
    float fall_ = 0;  // m/s, when it was last in the air: the ground has braked it by the time that it is looked at
    double lastWheelCollision_ = 0, nextTireDamage_ = 0;
};

// A Wheel under another name, which some templates use.
class WheelSimple final : public Wheel {
public:
    static void Describe(engine::Type<WheelSimple>&);
};

}  // namespace game
