#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/physics/joint.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/body_anchor.h"
#include "game/driving/damage/failures/failure_profile.h"
#include "game/driving/damage/failures/hard_driving.h"
#include "game/driving/damage/failures/suspension_load.h"
#include "game/driving/failures/truck_failure.h"

namespace engine {
class Body;
class Collider;
class PhysicsMaterial;
class Renderer;
}  // namespace engine

namespace game {

class CarController;
class DamageTarget;
class LooseWheelWobble;
class Wheel;

// Hears of everything that can hurt a truck, and knows how it stands.
// Corners are the places in `wheels`; axle 0 is the front one, 1 the back one.
// Source files: damage_controller.cpp (bodywork, steps, repair), wheel_damage.cpp (hits on wheels, wheels that come off),
// axle_damage.cpp (axles that come off, or sag), failures/raising.cpp (what may fail, and when), failures/sensing.cpp
// and failures/landings.cpp (what the failure modules are told).
class DamageController final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    // ---- Set by the template ----
    std::vector<Ref<Wheel>> wheels;  // front left, front right, rear left, rear right
    Ref<CarController> carController;

    bool failuresEnabled = true;      // mechanical failures may happen
    bool wheelDamageEnabled = true;   // hits on wheels count
    bool SuppressFailureHud = false;  // for a truck that a replay drives
    DamageSeverity Severity = DamageSeverity::Spectacle;
    float failureProneness = 0.15f, minFailureWear = 0.15f;

    // ---- State ----
    int destroyedWheels = 0;                                                 // that are off the truck
    int hitCount = 0;                                                        // since the last repair
    bool onGroundBody = false, onGroundFront = false, onGroundBack = false;  // bodywork and axles, not tyres
    bool TouchesGround() const { return onGroundBody || onGroundFront || onGroundBack; }
    std::array<float, 4> wheelDamage{};
    static constexpr int maxWheelDamage = 28;  // more, and it comes off

    float engineHealth = 800;     // the heat that the engine can still take
    float EngineOilFraction = 1;  // 0 to 1

    // In each physics step, while the controller is switched on. For each wheel the load comes first.
    engine::Event<const TruckSuspensionLoad&> SuspensionLoadSampled;
    engine::Event<Wheel&> WheelSampled;
    engine::Event<float, float> DriveSampled;  // revs as a share of the most; torque

    engine::Event<engine::Body&> OnRigidbodyCollision;
    engine::Event<> OnRepaired;
    engine::Event<int> OnWheelDetached;                   // the corner
    engine::Event<uint8_t> OnTruckWheelRemovedAction;     // the same, for peers to be told
    engine::Event<TruckFailureId, int> OnFailureApplied;  // with the packed parameter
    // Takes what has failed and sees to it that every peer applies it. Without one, or when it gives false because
    // no peer can be reached, it is applied here at once.
    std::function<bool(TruckFailureId, int param)> OnFailure;

    // ---- The parts that dent ----
    void Add(DamageTarget&);
    void Remove(DamageTarget&);
    std::span<const Ref<DamageTarget>> Targets() const { return damageTargets; }
    float Total() const;  // 0 to 1, of the bodywork
    bool NeedsRepair() const;
    bool IsWorking() const { return destroyedWheels < 2; }
    CarController* Car() const;
    struct Anchored {
        DamageTarget* target;
        BodyAnchor anchor;
    };
    std::optional<Anchored> TryRegisterAnchor(Vec3 worldPoint, int samples, float releaseDistance);  // on the nearest part

    // ---- What happens to the truck ----
    void BodyCollision(const engine::Collision&);
    void BodyScrape(const engine::Collision&);
    void OnWheelPartCollisionEnter(const engine::Collision&);   // of a tyre or an axle
    void WheelSample(Wheel&);                                   // in each physics step
    void DriveSample(float rpmShare, float torque);             // the same
    void WheelCollision(const Wheel&, int layer, float power);  // a hard hit
    void WheelCollision(const Wheel&, int layer, float power, Vec3 point, Vec3 velocity, const engine::Collision*);
    void AxleColliderCollision(int axle, int corner, int layer, float power, Vec3 point, Vec3 velocity,
                               const engine::Collision*);  // a hit inboard of a tyre
    void EvaluateLanding(float speed);                     // m/s, the fastest that it fell
    void RemoveDamage(int amount);                         // from wheels that are close to coming off
    void RattleBody(float amount);

    // ---- Wheels and axles ----
    Wheel* RemoveWheel(int corner, bool broadcast, float sparks = 3);  // nullptr: there is none
    void RestoreWheel(int corner);
    void ApplyWheelLoose(int corner);
    int RandomLiveWheelPoint() const;
    void OnDestroyWheels();

    void DetachAxle(int axle);
    void RestoreAxle(int axle);                                         // its joint is made anew by the car controller
    void SetAxleSag(TruckFailureId, int axle, float roll, float drop);  // degrees; 0 to 1
    void ClearAxleSag(TruckFailureId);
    engine::Body* AxleBody(int axle) const;
    engine::ConfigurableJoint* AxleJoint(int axle) const;  // none while the axle is off

    // The factors of all kinds of failure multiply. 1 takes one back.
    void SetGripFactor(TruckFailureId, int corner, float factor);
    void SetSteerFactor(TruckFailureId, int corner, float factor);  // of the steering lock

    // ---- Mechanical failures ----
    void RaiseFailure(TruckFailureId id, int param, bool force = false) { Raise(id, param, force, force); }
    bool TryRaiseFailure(TruckFailureId id, int param, bool bypassRarity) { return Raise(id, param, bypassRarity, false); }
    void ApplyFailure(TruckFailureId, int param);                // without asking whether it may happen
    int GetRaisedFailureStage(TruckFailureId, int point) const;  // -1: none
    std::vector<TruckFailure> GetLatchedFailures() const;
    void ApplyLatchedFailures(std::span<const TruckFailure>);
    float FailureImpactThreshold(TruckFailureId, float baseThreshold) const;
    float Fragility(TruckFailureId, int point);  // 0 to 2.5
    bool RollFailureChance(TruckFailureId, int point, float baseChance, bool requireDamage);
    ITruckFailureModule* GetModule(TruckFailureId) const;
    void AddModule(std::unique_ptr<ITruckFailureModule>);  // and initialises it. It replaces one of its kind
    void PrewarmFailureFx();  // builds the modules, and loads what the first failure would wait for
    void ResetFailures();

    void OnStart() override;
    void OnPhysics() override;
    void OnDestroy() override;

    static void Describe(engine::Type<DamageController>&);

private:
    // How a wheel was fitted, to put it back.
    struct WheelOffState {
        Ref<engine::Transform> parent;
        Vec3 localPosition;
        engine::Quat localRot;
        bool tireTrigger = false, offEnabled = false;
        int offLayer = 0;
        Ref<engine::PhysicsMaterial> tireMat, offMat;
        Ref<engine::SceneObject> stub;
    };
    struct AxleOffPose {
        Vec3 localPos;
        engine::Quat localRot;
    };
    struct AxleLinkBreak {  // a link that hangs loose: the real one is hidden
        int axle;
        std::vector<Ref<engine::Renderer>> hidden;
        Ref<engine::SceneObject> clone;
    };
    struct AxleJointOrig {
        engine::JointAxis roll, travel;
        Vec3 connectedAnchor;
        bool autoAnchor;
    };
    struct AxleSag {
        float roll = 0, drop = 0;
    };

    struct AxleContact {  // of a collapsed axle with the chassis
        struct Pair {
            Ref<engine::Collider> axle, chassis;
            bool wasIgnored;
        };
        std::vector<Pair> pairs;  // empty: they don't touch
        float pushOut = 0;        // of the axle's body, before
    };
    struct CornerSample {  // of the step before
        bool grounded = false;
        float compression = 0;
        std::optional<TruckSuspensionLoad> load;
    };
    struct Weakened {  // a value of a wheel
        float original;
        std::map<TruckFailureId, float> factors;

        float With(TruckFailureId, float factor);
    };
    using Kinds = std::initializer_list<TruckFailureId>;
    static constexpr float kPowerPerSpeed = 0.05f * 6;  // of an impact, for each m/s

    // damage_controller.cpp
    void ForwardImpact(const TruckImpact&);  // to all modules
    void Strain(Kinds, const TruckImpact&);  // to these, in this order

    // wheel_damage.cpp
    Wheel* WheelAt(int corner) const;
    int CornerOf(const Wheel&) const;
    TruckImpact ImpactOnWheel(int corner, int layer, float power, Vec3 point, Vec3 velocity, const engine::Collision*) const;
    void PopulateWheelImpactLoads(TruckImpact&, const Wheel&, const engine::Collision*) const;
    void SoundOfHit(const Wheel&, int layer) const;
    void DustOfHit(const Wheel&, int layer) const;
    void LeaveStub(WheelOffState&, const Wheel&);
    void TakeOff(int corner, Wheel&);
    void PutBack(int corner, Wheel&, engine::Body&);

    // axle_damage.cpp
    void BreakAxleSuspensionLinks(int axle);
    void BreakAxleMountPins(int axle);
    void RecomposeAxle(int axle);
    void UpdateAxleBodyContact(int axle, bool touches);
    void DampCollapsedAxleContact(int axle);

    // failures/sensing.cpp
    void FlutterFromSample(const Wheel&, int corner);
    TruckSuspensionLoad ReadSuspensionLoad(Wheel&, int corner);
    void RestoreGripAndSteering();

    // failures/landings.cpp
    void TrackFlight(bool airborne, Vec3 velocity);
    TruckImpact ImpactOfLanding(int corner, float speed) const;
    void RouteLandingToCornerPair(TruckImpact, int first, int second, Kinds);
    void RouteVerticalLandingToSuspension(TruckImpact, int axle);

    // failures/raising.cpp
    bool Raise(TruckFailureId, int param, bool bypassRarity, bool bypassMasterSwitch);
    void EnsureModules();
    bool ShownOnHud() const;
    void NotifyFailureHud(TruckFailureId, int param) const;
    bool MayFailNow(TruckFailureId) const;
    float DamageWear(TruckFailureId, int point);

    std::vector<Ref<DamageTarget>> damageTargets;
    double _nextBodyCollisionTime = 0, _nextBodyScrapeTime = 0, _lastWheelJolt = -1;
    std::array<double, 4> _nextWheelColliderHit{};
    std::array<double, 2> _nextAxleColliderHit{};
    float _airTime = 0, _peakDescent = 0;  // of the flight that lasts: seconds, m/s

    std::map<int, WheelOffState> _wheelOffState;  // by corner, as the next two
    std::map<int, Ref<LooseWheelWobble>> _looseWheels;
    std::set<int> _axleOffWheels;  // off because their axle is
    std::array<std::optional<AxleOffPose>, 2> _axleOffPose;
    std::vector<AxleLinkBreak> _axleLinkBreaks;
    std::array<std::optional<AxleJointOrig>, 2> _axleOrig;
    std::map<std::pair<TruckFailureId, int>, AxleSag> _axleSag;  // who asked for it, and the axle
    std::array<AxleContact, 2> _axleContact;
    float _chassisDepenetrationOrig = 0;

    std::vector<std::unique_ptr<ITruckFailureModule>> _modules;
    std::map<int, int> _raisedMaxStage;  // by kind and point
    double _lastNewFailureTime = -100, _lastRepairTime = -1000;
    FailureProfile profile;
    HardDriving hardDriving;
    float _lastRpmNorm = 0, _lastDriveLoad = 0;
    float _cachedWear = 0;
    double _nextWearSample = 0;
    std::array<CornerSample, 4> _samples;
    std::array<std::optional<engine::Quat>, 2> _axleRestRelative;
    std::map<int, Weakened> _grip, _steeringLock;  // by corner
};

}  // namespace game
