#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/body_anchors.h"
#include "game/driving/damage/failures/failure_board.h"
#include "game/driving/damage/failures/strain_sensors.h"
#include "game/driving/damage/failures/suspension_load.h"
#include "game/driving/damage/lost_axles.h"
#include "game/driving/damage/lost_wheels.h"
#include "game/driving/failures/truck_failure.h"

namespace engine {
class Body;
class ConfigurableJoint;
struct Collision;
}  // namespace engine

namespace game {

class TruckRoot;
class DamageTarget;
class Wheel;

// Hears of everything that can hurt a truck, and knows how it stands.
// Corners are the places in `wheels`; axle 0 is the front one, 1 the back one.
// What comes of it is the work of the parts at the end.
class DamageController final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    // ---- Set by the template ----
    std::vector<Ref<Wheel>> wheels;  // front left, front right, rear left, rear right
    Ref<TruckRoot> carController;

    bool failuresEnabled = true;      // mechanical failures may happen
    bool wheelDamageEnabled = true;   // hits on wheels count
    bool suppressFailureHud = false;  // true for trucks that a replay drives, so that no failures are announced
    DamageSeverity severity = DamageSeverity::Spectacle;
    float failureProneness = 0.15f, minFailureWear = 0.15f;

    // ---- State ----
    int destroyedWheels = 0;                                                 // how many wheels are off the truck
    int hitCount = 0;                                                        // since the last repair
    bool onGroundBody = false, onGroundFront = false, onGroundBack = false;  // bodywork and axles, not tyres
    bool TouchesGround() const { return onGroundBody || onGroundFront || onGroundBack; }
    std::array<float, 4> wheelDamage{};
    static constexpr int maxWheelDamage = 28;  // a wheel with more damage comes off

    float engineHealth = 800;     // the heat that the engine can still take
    float engineOilFraction = 1;  // 0 to 1

    // The first three events are raised in each physics step, while the controller is switched on. For each wheel the load
    // comes first.
    engine::Event<const TruckSuspensionLoad&> suspensionLoadSampled;
    engine::Event<Wheel&> wheelSampled;
    engine::Event<float, float> driveSampled;  // revs as a share of the most; torque

    engine::Event<engine::Body&> onRigidbodyCollision;
    engine::Event<> onRepaired;
    engine::Event<int> onWheelDetached;                   // with the corner of the wheel
    engine::Event<uint8_t> onTruckWheelRemovedAction;     // like onWheelDetached, so that peers can be told
    engine::Event<TruckFailureId, int> onFailureApplied;  // the failure and its packed parameter
    // Takes what has failed and sees to it that every peer applies it. Without one, or when it gives false because
    // no peer can be reached, it is applied here at once.
    std::function<bool(TruckFailureId, int param)> onFailure;

    // ---- The parts that dent ----
    void Add(DamageTarget&);
    void Remove(DamageTarget&);
    std::span<const Ref<DamageTarget>> Targets() const { return damageTargets_; }
    float Total() const;  // 0 to 1, of the bodywork
    bool NeedsRepair() const;
    bool IsWorking() const { return destroyedWheels < 2; }
    TruckRoot* Car() const;
    struct Anchored {
        DamageTarget* target;
        BodyAnchor anchor;
    };
    // Chooses the nearest part of the body
    std::optional<Anchored> TryRegisterAnchor(Vec3 worldPoint, int samples, float releaseDistance);

    // ---- What happens to the truck ----
    void BodyCollision(const engine::Collision&);
    void BodyScrape(const engine::Collision&);
    // a collision of a tyre or an axle
    void OnWheelPartCollisionEnter(const engine::Collision& hit) { sensors_.PartCollision(hit); }
    void WheelSample(Wheel& wheel) { sensors_.SampleWheel(wheel); }  // call it in each physics step
    // call it in each physics step
    void DriveSample(float rpmShare, float torque) { sensors_.SampleDrive(rpmShare, torque); }
    void WheelCollision(const Wheel&, int layer, float power);  // a hard hit
    // `speed`: the fastest fall of the flight, in m/s
    void EvaluateLanding(float speed) { sensors_.EvaluateLanding(speed); }
    void RemoveDamage(int amount);  // takes damage off wheels that are close to coming off
    void RattleBody(float amount);

    // ---- Wheels and axles ----
    Wheel* RemoveWheel(int corner, bool broadcast, float sparks = 3);  // nullptr: this corner has no wheel
    void RestoreWheel(int corner) { lostWheels_.Restore(corner); }
    void ApplyWheelLoose(int corner) { lostWheels_.Loosen(corner); }
    Wheel* WheelAt(int corner) const;
    int CornerOf(const Wheel&) const;
    int RandomLiveWheelPoint() const;
    void OnDestroyWheels();

    void DetachAxle(int axle) { lostAxles_.Detach(axle); }
    void RestoreAxle(int axle) { lostAxles_.Restore(axle); }  // its joint is made anew by the car controller
    // `roll` in degrees; `drop`: 0 to 1
    void SetAxleSag(TruckFailureId id, int axle, float roll, float drop) { lostAxles_.SetSag(id, axle, roll, drop); }
    void ClearAxleSag(TruckFailureId id) { lostAxles_.ClearSag(id); }
    engine::Body* AxleBody(int axle) const;
    engine::ConfigurableJoint* AxleJoint(int axle) const;  // nullptr while the axle is off

    // The factors of all kinds of failure are multiplied. A factor of 1 takes an earlier one back.
    void SetGripFactor(TruckFailureId id, int corner, float factor) { sensors_.SetGripFactor(id, corner, factor); }
    // Changes how far a damaged wheel can steer.
    void SetSteerFactor(TruckFailureId id, int corner, float factor) { sensors_.SetSteerFactor(id, corner, factor); }

    // ---- Mechanical failures ----
    void RaiseFailure(TruckFailureId id, int param, bool force = false) { board_.Raise(id, param, force, force); }
    bool TryRaiseFailure(TruckFailureId id, int param, bool bypassRarity) {
        return board_.Raise(id, param, bypassRarity, false);
    }
    // Makes the failure happen without asking whether it may
    void ApplyFailure(TruckFailureId id, int param) { board_.Apply(id, param); }
    int GetRaisedFailureStage(TruckFailureId id, int point) const { return board_.RaisedStage(id, point); }  // -1: none
    std::vector<TruckFailure> GetLatchedFailures() const;
    void ApplyLatchedFailures(std::span<const TruckFailure>);
    float FailureImpactThreshold(TruckFailureId id, float base) const { return board_.ImpactThreshold(id, base); }
    float Fragility(TruckFailureId id, int point) { return board_.Fragility(id, point); }  // 0 to 2.5
    bool RollFailureChance(TruckFailureId id, int point, float baseChance, bool requireDamage) {
        return board_.RollChance(id, point, baseChance, requireDamage);
    }
    ITruckFailureModule* GetModule(TruckFailureId id) const { return board_.Module(id); }
    void AddModule(std::unique_ptr<ITruckFailureModule> module) { board_.Add(std::move(module)); }
    void PrewarmFailureFx() { board_.Prewarm(); }  // builds the modules, and loads what the first failure would wait for
    void ResetFailures();

    void OnStart() override;
    void OnPhysics() override;
    void OnDestroy() override;

    static void Describe(engine::Type<DamageController>&);

private:
    void ThrowPieces(const engine::Collision&);

    std::vector<Ref<DamageTarget>> damageTargets_;
    double nextBodyCollisionTime_ = 0, nextBodyScrapeTime_ = 0, nextPiecesTime_ = 0, lastWheelJolt_ = -1;

    FailureBoard board_{*this};
    LostWheels lostWheels_{*this, board_};
    LostAxles lostAxles_{*this, lostWheels_};
    StrainSensors sensors_{*this, board_, lostWheels_};
};

}  // namespace game
