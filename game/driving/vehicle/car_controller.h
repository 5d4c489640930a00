#pragma once

#include <memory>
#include <optional>
#include <string>
#include <typeinfo>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/input/input_base.h"
#include "game/driving/parts/suspension_links.h"
#include "game/framework/util/lint.h"

namespace engine {
class Body;
class ConfigurableJoint;
class Scene;
enum class Freeze;
}  // namespace engine

namespace game::GameEntities {
enum class UpgradeType;
}

namespace game {
class Skidmarks;
class WheelAudio;

class AerodynamicResistance;
class CarDynamics;
class DamageController;
class InputAIStateMachine;
class Drivetrain;
class TrickMachine;
class TruckBack;
class TruckBody;
class TruckChassis;
class TruckEngine;
class TruckFront;
class TruckSuspension;
class TruckUpgrades;
class Wheel;
class Wheels;
struct LevelAsset;
struct TruckAsset;
struct UpgradeAsset;

// The root of one truck: it ties three bodies together, reads who drives, and steers wheels and drivetrain.
// Source files: truck_rig.cpp (bodies and joints, beginning and end), car_controller.cpp (driving), spin_states.cpp
// (donuts and trucks on their side), traction_aids.cpp, placement.cpp (putting it somewhere), holding.cpp (garages and stands),
// marks.cpp (what it leaves on the ground), camera_choice.cpp (from where one sees it), part_stats.cpp (upgrades).
class CarController final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;

    // ---- Set by the template ----
    Ref<TruckChassis> truckRigidbodyChassis;
    Ref<TruckFront> truckRigidbodyFront;
    Ref<TruckBack> truckRigidbodyBack;
    Ref<DamageController> damageController;
    Ref<TruckEngine> engine;
    Ref<TruckUpgrades> truckUpgrades;
    Vec3 centerOfMassOffset;
    SuspensionLinks links;

    // ---- The rig, while initialised ----
    Ref<engine::Body> chassis, front, back;  // front is back on trucks without a front body
    Ref<engine::ConfigurableJoint> cFront, cBack;
    Ref<Wheels> wheels;
    Ref<CarDynamics> cardynamics;
    Ref<Drivetrain> drivetrain;
    Ref<AerodynamicResistance> aeroDynamics;
    Ref<TruckSuspension> truckSuspension;
    Ref<TruckBody> truckBody;  // none on a bare chassis
    std::vector<Ref<Wheel>> allWheels;
    std::unique_ptr<TrickMachine> trickController;
    std::shared_ptr<InputBase> inputController;  // never null
    ScriptDriveInput scriptInput;
    Pedals pedals;

    const TruckAsset* truckInfo = nullptr;               // what the catalogue says of it; set before Initialise
    bool isUIPreview = false;                            // only looked at
    bool isRemoteProxy = false;                          // shows another player's truck
    std::vector<Ref<engine::SceneObject>> ownedObjects;  // they end with it
    bool isTankTruck = false;

    bool player = false, isAI = false, isInit = false;
    bool replayDriven = false;  // a replay moves the truck

    // ---- Driving ----
    float throttle = 0, brake = 0, handbrake = 0, steering = 0;  // what the truck makes of its pedals
    float throttleSign = 1;
    bool reverse = false;
    float maxSteer = 1, steerTime = 0.1f, steerReleaseTime = 0.1f;  // seconds for a full turn of the wheel

    // Aids for whoever wants them. A truck drives without: its wheels have a traction control of their own.
    bool steerAssistance = true, tcs = true, esp = true, bothDirections = true;
    float absThreshold = 0, tcsThreshold = 0, espStrength = 2;  // the first two: slip beyond that of the best grip
    bool absTriggered = false, tcsTriggered = false, espTriggered = false;
    void DoABS();
    void DoTCS();
    void DoESP();

    // Written by failures.
    float damageSteeringScale = 1, damageSteeringBias = 0;  // the wheels turn by steering * scale + bias
    Vec3 damageCentreOfMassShift;

    float xAngle = 0, yAngle = 0, zAngle = 0;  // of the chassis, degrees
    float fVelo = 0, veloKmh = 0;              // m/s, km/h
    Vec3 localVelocity;
    float absSteerInput = 0, absAngularVelocityY = 0;
    Vec3 lastGroundNormal = Vec3::Up();

    // Spinning on the spot, and righting itself on its side.
    bool isDonut = false, isCyclone = false, isLastResort = false;
    float horsepowerWheelieModifier = 1;

    // ---- Life ----
    // The level says how tricks feed overtime. The power is that of trucks that the player does not drive.
    void Initialise(bool player, const LevelAsset* = nullptr, float powerMultiplier = 3.4f, bool onHardMode = false);
    void InitializeDisplayOnWheels(bool matchGameplay);  // silent, on its springs, and held in its place
    void InitializeGarage();
    void DeInitialise(bool saveDamage = false);
    void SaveDamage();  // of the player's truck, so that it has it again next time
    void AddController(std::shared_ptr<InputBase>);
    InputAIStateMachine* AIStateController() const;  // nullptr: somebody else drives
    void ManualSlowUpdate();                         // for races to call every 0.25 s
    void GetSteeringValues(bool player);             // the player's follow his setting
    void ChangeSteering(int steer);                  // a Steering
    void SetColliderLayers(int layer);               // of the first collider of each axle
    void SetTractionControl(bool enabled);
    void ToggleTractionControl() { SetTractionControl(!tractionControlEnabled_); }
    bool GetTractionControl() const { return tractionControlEnabled_; }
    void RebuildSuspensionJoints();  // after an axle was put back
    float TotalWeight() const;       // kg, with the wheels
    float CarriedWeight() const;     // kg that press on the ground

    // ---- Placement ----
    void MoveTo(Vec3 position, Quat rotation);
    void MoveToGround(Vec3 position, Quat rotation);  // on its tyres, at rest
    void Respawn(bool moveBackward = false);          // level, on the ground below it
    void Respawn(Vec3 position, Quat rotation, bool moveBackward);
    double respawnTime = -1;
    void SettleOnSprings();
    void CancelGroundSeat() { groundSeat_.Stop(); }
    void ApplyStaticShockSag();
    float TyreSink() const;  // metres, under its own weight

    struct ContactLift {
        float lift, groundY;  // how far it must rise so that no tyre sinks in; the ground below the tyre that decides
    };
    std::optional<ContactLift> TryGetContactLift(Vec3 probeOffset, uint32_t layers) const;  // none: no tyre finds ground
    std::optional<ContactLift> TryGetGroundContactLift(uint32_t layers) const { return TryGetContactLift({}, layers); }

    void HoldForPlacement();  // no body moves until the release
    void ReleaseFromPlacement();
    void SetPosePreviewPhysicsActive(bool);  // the axles stand still, and the chassis hangs between them
    bool PosePreviewPhysicsActive() const { return !posePreviewBodies_.empty(); }
    void UpdateSuspension() const { links.UpdateSuspension(); }  // for whoever moves the axles of a truck that rests

    // ---- Fitted parts, as the save store has them. The player's truck takes them when it is initialised ----
    using UpgradeType = GameEntities::UpgradeType;
    const UpgradeAsset* AttachedPart(UpgradeType) const;  // nullptr: the truck is not of the catalogue
    float PartStatMultiplier(UpgradeType) const;
    float PartTopSpeedMultiplier() const;
    float PartWindOutScale() const;
    void ApplyPartStats();
    bool RebuildForPart(UpgradeType);  // true: it sits differently now
    void RebuildWheels();
    void RebuildAxle();
    void RebuildSuspension();
    float TotalWeightKg() const;
    float EquippedWeightKg() const;  // with the axle that is fitted, also before RebuildAxle
    void SetAxleTrack(float frontMultiplier, float backMultiplier);
    void StopAutolock() { links.updateSuspension = false; }  // rods and shocks stay as they are
    engine::Event<> onSuspensionBuilt;  // it has new joints, with the springs of its parts. Its axles are as they were built
    engine::Event<> onShocksFitted;     // the springs and dampers of its joints were set anew
    Vec3 frontAxleShift, backAxleShift;  // where whoever tunes the joints has them rest, from where they were built
    bool ApplyRewardBlob(std::string_view base64);  // somebody's customisation; false: it cannot be used

    // ---- Cameras: by their names in Generator::Cameras ----
    void SetCameraAngles(std::vector<std::string>);  // that the driver may use. The first is the current one
    const std::vector<std::string>& CameraAngles() const { return cameraAngles_; }
    void ChangeCamera(int index, bool playerChanged);  // what he changes himself is kept for the next run
    void ChangePreferredCamera();                      // to the one of the last run
    void NextCamera(bool skipLookAtIndividualCameras, bool skipLookAtGroupCamera);
    void PreviousCamera(bool skipLookAtIndividualCameras);  // false: skips groups instead
    void NextCameraScreenshot();                            // none that follows

    // ---- Marks on the ground ----
    bool marksSuppressed = false;  // in garages and on stands
    void ClearSkidmarks();
    void AddBodyScuff(Vec3 point, Vec3 surfaceNormal, float slideSpeed);  // where the body scrapes along

    void OnAwake() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<CarController>&);

private:
    struct Pose {
        Vec3 position;
        Quat rotation;
    };

    // truck_rig.cpp
    void Capture();
    bool InitializePhysics();  // false: a body is missing
    void DecoupleSoftBones() const;
    void RegisterParts();
    void CarryExhaustOver();
    void KeepExhaustState() const;
    engine::List<engine::Body*> RigBodies() const;  // each once
    void BuildJoints();
    void SetUpPower(float powerMultiplier, bool onHardMode);
    void SetUpWheels();

    // car_controller.cpp
    void ReadPedals();
    void ChooseDirection();
    void SmoothSteering();
    void TurnWheels();
    void FindAxles();
    void EaseCentreOfMass();
    void ReadSpeeds();
    void AssistWheelie();
    void FindGroundNormal();
    void RecoverFromVoid();
    void UpdateAI();
    void UpdateTrickMachine();
    void FastUpdateTrickMachine();

    // spin_states.cpp
    void RightItself();
    void WatchFullLock();
    void DetectDonut();
    void EndSpin();
    void FollowSpin(bool spinning) const;

    // marks.cpp
    void UpdateSkidmarks();
    void LayMark(int wheel);
    void ShowMarks();  // and lets them be heard, each frame
    void BreakSkidmarkStrips();
    void OnSceneLoaded(engine::Scene);

    // part_stats.cpp
    struct Stock {
        struct OfWheel {
            Ref<Wheel> wheel;
            float brakeTorque, handbrakeTorque, steeringAngle;
        };
        std::vector<OfWheel> wheels = {};
        std::vector<std::pair<Ref<engine::Body>, float>> masses = {};
        float frontSpring = 0, backSpring = 0;
    };
    void FitParts();
    Stock stock_;

    // camera_choice.cpp
    template <class Kind> void SkipCameras(int (game::lint::*step)());

    // placement.cpp
    void RestoreAxles();
    void LetSuspensionBeTuned();
    float StandsHigher() const;  // metres, for its suspension and its tyres, than it was built
    engine::Task<void> SeatOnSprings();

    // holding.cpp
    struct HeldBody {  // as it was before
        explicit HeldBody(engine::Body&);
        void Release() const;

        Ref<engine::Body> body;
        bool kinematic, interpolated;
        engine::Freeze frozen;
    };
    static void Halt(engine::Body&);
    std::vector<HeldBody> placementBodies_, posePreviewBodies_;
    bool posePreviewCreatedPhysicsJoints_ = false;

    bool tractionControlEnabled_ = true;
    const std::type_info* initializedForGameModeType_ = nullptr;
    Pose orgFront_, orgBack_;      // at rest, under the chassis
    float orgRendererHeight_ = 0;  // of the chassis above the tyres' lowest point

    double fullLock_ = 0;  // since when the steering is at its stop
    bool enteredFullLock_ = false;
    float lastAngle_ = 0, totalAngle_ = 0;
    Pose lastGrounded_;
    double nextGroundNormalUpdate_ = 0;
    engine::Routine groundSeat_;

    std::vector<std::string> cameraAngles_;
    lint currentCamera_{0, 0};

    std::unique_ptr<Skidmarks> skidmarks_, bodyScuffs_;  // since the first mark
    std::unique_ptr<WheelAudio> wheelAudio_;             // of the player's own truck
    Vec3 lastSkidChassisPos_;
    int scuffLastIndex_ = -1, scuffPrevIndex_ = -1;
};

}  // namespace game
