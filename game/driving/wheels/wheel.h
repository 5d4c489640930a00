#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"
#include "game/driving/surfaces/surface.h"
#include "game/driving/wheels/tyre_tables.h"

namespace engine {
class Body;
class CapsuleCollider;
class Mesh;
class MeshCollider;
class MeshFilter;
class ParticleSystem;
struct Hit;
}  // namespace engine

namespace game {

class TruckRoot;
class CarDynamics;
struct TireRateData;

enum class WheelPos { SELECT_WHEEL_POSITION, FRONT_LEFT, FRONT_RIGHT, REAR_LEFT, REAR_RIGHT };
void Describe(engine::Type<WheelPos>&);
std::string_view NameOf(WheelPos);

// One wheel of a truck. In each physics step it feels for the ground with a fan of rays, works out what tyre, suspension
// and road do there, and pushes its body with the sum, at the hub.
// Metres, m/s, newtons, rad/s; angles in degrees. Source files: wheel.cpp (life and shape), wheel_contact.cpp (rays and
// suspension), wheel_tyre.cpp (grip and spin), wheel_dust.cpp (what it throws up and carries along), wheel_clouds.cpp (the same at high detail, and mud), wheel_readouts.cpp.
class Wheel : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    static constexpr int kRaySlots = 9;

    // ---- Set by the template ----
    Ref<TruckRoot> carController;
    Ref<engine::SceneObject> model;      // what turns and steers. Required
    Ref<engine::SceneObject> tireModel;  // holds the tyre's mesh, whose axle is its y axis
    Ref<engine::CapsuleCollider> tireCollider;
    Ref<engine::MeshCollider> tireOffCollider;  // stands in for a tyre that is gone
    Ref<engine::Transform> leftTransform, rightTransform;
    Ref<engine::ParticleSystem> dust;  // none: that of another wheel is copied

    float radius = 0.34f, rimRadius = 0, width = 0.2f;  // 0 rimRadius: a quarter of the radius
    float mass = 20;                                    // kg
    float rotationalInertia = 0;                        // 0: that of a disc
    float rightOffset = 0.4f;                           // from the hub to the middle of the tyre
    float hardImpactSpeed = 5, hardImpactBounceRate = 1000;
    float loopAssistAccel = 28, loopAssistClimbFactor = 0.88f, loopAssistTiltThreshold = 0.3f;
    bool networkRaycastMode = false;  // three rays instead of seven
    bool noEmission = false;

    // ---- Set by the truck when it is built, and by what is fitted to it ----
    WheelPos wheelPos = WheelPos::SELECT_WHEEL_POSITION;
    Ref<CarDynamics> cardynamics;
    Ref<engine::Body> body;  // takes the forces
    uint32_t layerMask = 0, layerMaskNoSoft = 0;
    int oppositeWheel = 0;
    bool isFront = false, isBack = false;
    float maxSteeringAngle = 33, minSteering = -1, maxSteering = 1;
    float gripMaterial = 1, gripFactor = 1;
    float suspensionRate = 20000, originalSuspensionRate = 20000, bumpRate = 4000, reboundRate = 4000;
    float brakeFrictionTorque = 1500, handbrakeFrictionTorque = 3000, wheelFrictionTorque = 0.5f;
    float rollingFrictionCoefficient = 0.018f;

    // ---- Written in each step by the car controller and the drivetrain ----
    Vec3 right, rightCyclone;  // the axle in the world; the second counts while the truck spins on the spot
    float steering = 0, brake = 0, handbrake = 0;
    float rotation = 0;  // of the model, in units of 36 degrees
    bool fullLock = false;
    float driveTorque = 0, drivetrainInertia = 0, driveFrictionTorque = 0;
    float antiRollBarForce = 0;

    // ---- Written by failures and zones ----
    bool rimRide = false;  // runs on its bare rim
    bool broken = false;   // torn off
    float damageSuspensionBounceScale = 1, damageBrakeTorqueScale = 1, damageDifferentialTorqueScale = 1;
    float damageRaycastOffset = 0, driveTorqueScale = 1;
    float damageSteeringOffset = 0;  // added to its steering
    float damageHandbrake = 0;       // which never lets go further
    int loopAssistZoneCount = 0;
    float loopAssistZoneStrength = 1;

    // ---- What the last step found ----
    bool onGroundDown = false;
    float hits = 0;  // rays that met the ground
    bool hasContact = false, contactFromCenter = false;
    Vec3 contactPoint, contactNormal;  // of the middle ray if it hit, else of the last that did
    Ref<engine::Collider> hitDownCollider;
    int hitDownLayer = 0;
    Vec3 hitDownPoint, hitDownNormal;
    float hitDownDistance = 0;
    std::array<int, kRaySlots> hitLayer{};  // by ray, 0: it met nothing
    float compression = 0;                  // 0: the tyre just touches; up to its diameter
    Vec3 roadForce, tireForce, suspensionForce;
    float normalForce = 0;  // load on the tyre
    float angularVelocity = 0, absangularVelocity = 0;
    float slipRatio = 0, slipAngle = 0, longitudinalSlip = 0, lateralSlip = 0;  // the last two: 1 is the best grip
    float idealSlipRatio = 0.5f, idealSlipAngle = 25;
    float wheelRoadVelo = 0, wheelRoadVeloLat = 0, wheelTireVelo = 0;  // over the ground: ahead, sideways; of the tread
    float slipAmount = 0;
    float fx = 0, fy = 0;
    float damageDustIntensity = 0;
    int lastIndex = -1, previousLastIndex = -1;  // of the strip of marks
    float dustIntensity = 0;                     // 0 to 1
    float carriedLoad = 0;                       // soil on the tread, 0 to 1

    // ---- Traction control ----
    bool tractionControlEnabled = true, isTCSActive = false;
    float tcsSlipThreshold = 0.15f, tcsResponseRate = 5, tcsMinTorqueMultiplier = 0.1f;
    float tcsActiveTorqueReduction = 1, targetTorqueReduction = 1;

    // The tyre feels for the ground along its own plane instead of straight down. A choice of the player.
    bool alternatvePhysics = false;

    // Shared by all wheels, for tuning.
    static inline float faceGripMaxNormalY = 0.5f;  // steeper faces than this push and grip
    static inline float faceKickMinTreadSpeed = 1, faceGripFullApproach = 3, faceMaxClimbSpeed = 6, landingKickScale = 1;

    // ---- Life ----
    void Initialise(engine::Body* rigidBody, bool player);  // no body: the nearest above
    void DeInitialise();
    void Reset();  // after a respawn
    bool Started() const { return started_; }
    void ToggleWheelPhysics(bool useNew) { alternatvePhysics = useNew; }
    static inline constinit engine::Event<bool> onWheelPhysicsToggle;  // the options raise it, for all wheels

    // ---- Shape, for the garage ----
    void SetAxleWidth(float multiplier);
    void SetTyreSize(float widthMultiplier, float heightMultiplier);
    engine::Mesh* StockTyreMesh();
    engine::SceneObject* TyreMeshObject() const;
    void SetTyreMesh(engine::Mesh*);  // nullptr: the stock one
    float TyreDiameter() const { return 2 * radius; }
    float TyreWidth();
    float TyreGrowth() const { return baseSize_ ? radius - baseSize_->baseRadius : 0; }  // of its radius, by SetTyreSize

    // ---- Questions ----
    int HitLayer();
    bool HitLayerContains(int layer) const;
    float RestingCornerMass() const;  // kg, its share of the standing truck
    float RestingLoad() const;        // newtons
    float CompressionLoad() const;    // 1: as at rest
    const SurfaceData& GroundData() const { return *groundData_; }
    SurfaceType GroundSurface() const { return groundData_->type; }
    bool GroundTakesSkidmarks() const { return groundData_->takesSkidmarks; }
    bool GroundIsHard() const { return groundData_->particleType == SurfaceParticle::TireSmoke; }
    float GroundWetness() const { return groundWetness_; }
    bool GroundIsMuddy() const { return groundWetness_ > groundData_->clodWetness; }
    float EdgeContact() const;  // how far the ground leans towards the outer side
    engine::Transform* ModelTransform() const { return modelTransform_.Get(); }

    // ---- For those who record it; what is not there is "-", or not a number ----
    float TelemetryHitDistance() const;
    Vec3 TelemetryWheelVelocity() const;
    float TelemetryNormalVelocity() const { return onGroundDown ? Dot(TelemetryWheelVelocity(), hitDownNormal) : 0; }
    std::string ContactDescription() const;  // "Track#10", or "Shell#12@Car#12" on a body
    std::string RayColliderSummary() const;  // by ray, only while WheelTelemetry records
    std::string RayLayerSummary() const;
    float AxleGap() const;  // metres above the ground
    int AxleGroundOverlap() const;

    // ---- Soil ----
    void AdvanceSurfacePickup(float seconds);  // the tread takes soil along, and leaves it on hard ground
    float CarriedLift() const;                 // how much lighter than the ground that soil is, -1 to 1
    engine::Colour GroundMarkTint() const;
    void ReplayDust(float intensity, float roadSpeed);  // for a wheel that a replay moves

    // ---- Tyre ----
    void LoadTiresData(const std::string& tires);  // the set of its axle; the name does not matter
    void SetTractionControl(bool enabled) { tractionControlEnabled = enabled; }
    void RefreshWheelCenter();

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

    // Contact
    void BeginStep();
    float WeightTransfer() const;
    Vec3 BaseDirection() const;
    Vec3 GetClampedRaycastDirection() const;
    float GetMaxAngleFromMeshBounds() const;
    void CastFan(Vec3 down);
    void CastNetworkFan(Vec3 down);
    void Raycast(Vec3 direction, int ray);
    void Remember(const engine::Hit&, int ray);
    void TireDamage();
    void LimitCompression(const TireRateData&, int slot);
    Vec3 TireForce(Vec3 normal, const TireRateData&);
    Vec3 SuspensionForce(float compression, Vec3 normal, const TireRateData&);
    Vec3 SteepFaceForce(float push, Vec3 normal, const TireRateData&);
    void SampleGroundSurface();
    void SpinInAir();
    void SpinBareRim();
    Vec3 LoopAssist() const;
    void ClearInAir();

    // Tyre
    Vec3 RoadForce(float load, Vec3 groundNormal);
    void FindAxes(Vec3 groundNormal);
    void CalcForces(float load);
    void UpdateTractionControl();
    void SpinAgainst(float torque, float reaction, float friction);

    // Dust
    static constexpr float kLeastDust = 0.08f;  // intensity
    static float Standing(float roadSpeed) { return 1 - engine::Clamp01(std::abs(roadSpeed) * 0.125f); }
    struct RaisedDust {
        float amount;
        bool inContact;
    };
    void EnsureFrontDust();
    void ConfigureDust();
    void CalcSkidmarks();
    RaisedDust FindRaisedDust() const;
    float ChurnedDust() const;
    void EmitDust();
    void EmitParticleDust(float standing, engine::Colour);
    void EmitVolumetricDust(float intensity, float standing, engine::Colour);
    void EnsureMudSplash();
    void UpdateMudSplash();
    void SprayInBends();
    void EmitDirtSpray(Vec3 side, float power);
    void EmitLandingDust(float impact);
    void EmitRampOffDust(float strength);
    bool CanBurst() const;
    void RefreshGroundColor();
    engine::Colour LitGroundColor() const;
    engine::Colour ParticleColor() const;
    engine::Colour DustColor() const;  // the same, as thick as the dust is

    // Shape
    void CalculateAxleColliderSize();
    void UpdateMeshBounds();
    void CaptureStockTyreMesh();
    void CaptureBaseSize(const engine::Transform& shown);

    bool started_ = false;
    Ref<engine::Transform> modelTransform_;
    Ref<engine::MeshFilter> meshFilter_;
    Ref<engine::Mesh> stockTyreMesh_;
    float tireRadius_ = 0, tireWidth_ = 0;  // of the tyre's mesh
    float visualTyreWidth_ = -1;            // not measured yet
    float authoredSpin_ = 0;
    std::optional<float> baseLocalX_;

    struct BaseSize {
        Vec3 baseModelScale;
        float baseRadius, baseRimRadius, baseRotationalInertia, baseWidth;
    };
    std::optional<BaseSize> baseSize_;

    // Step by step
    int raysPerSide_ = 3;
    float sign_ = 1;  // -1 on the left
    float rotationSign_ = 1, weightTransferMultiplier_ = 1, angleMultiplier_ = 0;
    Vec3 wheelCenter_, rightSigned_, flatForward_, flatRight_;
    Vec3 wheelVelo_;  // of the body where the ray hit
    float calcNormalVelocity_ = 0;
    int hitLayerSaved_ = 0;
    std::array<float, kRaySlots> compressionTime_{};
    std::array<Ref<engine::Collider>, kRaySlots> rayCollider_;
    RaySum tireRays_, suspensionRays_;
    bool wasOnGroundDown_ = false;
    double lastWheelCollision_ = 0, nextTireDamage_ = 0;

    // The suspension's filter goes on from ray to ray and from step to step.
    float springForce_ = 0, damperForce_ = 0, normalVelocity_ = 0, impactKick_ = 0;
    float normalSuspensionForce_ = 0, normalTireForce_ = 0;
    float radiusUnloaded_ = 0, inverseMass_ = 0.05f, multiplytireRate_ = 0;

    // What the dust system was made with, and the colours around
    float dustBaseRate_ = 0, dustBaseSize_ = 0, dustBaseSpeed_ = 0, dustBaseLifetime_ = 0;
    engine::Colour dustBaseColor_ = engine::Colour::White(), groundColor_ = engine::Colour::White();
    engine::Colour dustLightTint_ = engine::Colour::White(), sceneHaze_{0.55f, 0.42f, 0.3f};
    Ref<engine::Collider> tintedCollider_;      // what the next one was looked up for
    std::optional<engine::Colour> groundTint_;  // of its picture, if it has one
    double lastEmitTime_ = 0;
    float volumetricAccum_ = 0, sprayAccum_ = 0;  // the part of a particle that is still owed
    engine::Colour carriedSurface_ = engine::Colour::White();

    struct SplashPart {
        Ref<engine::ParticleSystem> system;
        engine::Vec2 speed, size, life;  // least and most, as loaded
    };
    Ref<engine::Transform> splashRoot_;
    std::vector<SplashPart> splashParts_;
    bool splashLoaded_ = false;
    double lastSplashTime_ = -1;

    // The tyre's state
    TyreCoefficients coefficients_;
    const IdealSlips* idealSlips_ = nullptr;
    const SurfaceData* groundData_ = &SurfaceLibrary::Get(SurfaceType::Default);
    Ref<engine::Collider> groundSurfaceCollider_;  // what the surface was looked up for
    const ISurface* groundSurface_ = nullptr;      // nullptr: that ground is alike everywhere
    float groundWetness_ = 0;
    float differentialSlipRatio_ = 0, tanSlipAngle_ = 0;  // they follow the true slip with some delay
    float dampAbsRoadVelo_ = 0;
    float gripMaterial_ = 1, allowedMultiply_ = 0.34f;
    float multiplytotalRotationlInertia_ = 0, rollingResistanceTorque_ = 0;
    Vec3 forwardNormal_, rightNormal_;
};

// The same under another name, as some templates have it.
class WheelSimple final : public Wheel {
public:
    static void Describe(engine::Type<WheelSimple>&);
};

}  // namespace game
