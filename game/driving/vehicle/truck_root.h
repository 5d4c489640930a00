#pragma once

#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/input/input_base.h"
#include "game/driving/parts/suspension_links.h"

namespace engine {
class Body;
class ConfigurableJoint;
}  // namespace engine

namespace game {

class AerodynamicResistance;
class CarDynamics;
class DamageController;
class Drivetrain;
class FittedParts;
class InputAIStateMachine;
class TractionAids;
class TrickMachine;
class TruckBack;
class TruckBody;
class TruckCameras;
class TruckChassis;
class TruckEngine;
class TruckFront;
class TruckHold;
class TruckMarks;
class TruckPlacement;
class TruckRig;
class TruckSuspension;
class TruckUpgrades;
class Wheel;
class Wheels;
struct LevelAsset;
struct TruckAsset;

// A truck, as all others see it: its bodies and parts, who drives, and how it moves. How it drives is up to
// CarController, which is the only kind of truck and which nobody else needs to know.
class TruckRoot : public engine::Behaviour {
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
    Ref<TruckBody> truckBody;  // none if the truck is a bare chassis
    std::vector<Ref<Wheel>> allWheels;
    std::unique_ptr<TrickMachine> trickController;

    // ---- Whose it is ----
    const TruckAsset* truckInfo = nullptr;  // its entry in the catalogue; set this before Initialise
    bool player = false, isAI = false, isInit = false;
    bool isUIPreview = false;                            // true: the truck is only shown, not driven
    bool isRemoteProxy = false;                          // shows another player's truck
    bool replayDriven = false;                           // a replay moves the truck
    std::vector<Ref<engine::SceneObject>> ownedObjects;  // objects that are destroyed with the truck
    bool isTankTruck = false;

    // ---- Who drives ----
    std::shared_ptr<InputBase> inputController;  // never null
    ScriptDriveInput scriptInput;
    Pedals pedals;
    void AddController(std::shared_ptr<InputBase>);
    InputAIStateMachine* AIStateController() const;   // nullptr: the computer doesn't drive this truck
    void ManualSlowUpdate();                          // races call it every 0.25 s
    void GetSteeringValues(bool player);              // sets the two times below. For the player, they follow the setting
    float steerTime = 0.1f, steerReleaseTime = 0.1f;  // seconds for a full turn of the wheel

    // ---- How it drives ----
    float throttle = 0, brake = 0, handbrake = 0, steering = 0;  // what the truck makes of the pedals and the wheel
    float throttleSign = 1;
    bool reverse = false;
    float xAngle = 0, yAngle = 0, zAngle = 0;  // angles of the chassis, degrees
    float fVelo = 0, veloKmh = 0;              // m/s, km/h
    Vec3 localVelocity;
    float absSteerInput = 0, absAngularVelocityY = 0;
    Vec3 lastGroundNormal = Vec3::Up();
    bool isDonut = false, isCyclone = false, isLastResort = false;  // spinning on the spot; righting itself on its side
    float horsepowerWheelieModifier = 1;                            // read from templates, but no force uses it

    // Failures write these.
    float damageSteeringScale = 1, damageSteeringBias = 0;  // the wheels turn by steering * scale + bias
    Vec3 damageCentreOfMassShift;

    // ---- Life ----
    // The level says how tricks feed overtime. The power is that of trucks that the player does not drive.
    virtual void Initialise(bool player, const LevelAsset* = nullptr, float powerMultiplier = 3.4f,
                            bool onHardMode = false) = 0;
    virtual void DeInitialise(bool saveDamage = false) = 0;
    virtual void SaveDamage() {}  // keeps the damage of the player's truck for the next run

    // ---- Placement: what most need of it ----
    void MoveTo(Vec3 position, Quat rotation);
    void MoveToGround(Vec3 position, Quat rotation);  // puts the truck on its tyres, at rest
    void Respawn(bool moveBackward = false);          // puts the truck level on the ground below it
    void Respawn(Vec3 position, Quat rotation, bool moveBackward);
    double respawnTime = -1;
    void SettleOnSprings();
    // Call it after moving the axles of a truck that isn't simulated
    void UpdateSuspension() const { links.UpdateSuspension(); }

    // ---- Its other parts, each with a header of its own ----
    const std::unique_ptr<TruckRig> rig;
    const std::unique_ptr<TruckPlacement> placement;
    const std::unique_ptr<TruckHold> hold;
    const std::unique_ptr<FittedParts> fitted;
    const std::unique_ptr<TruckCameras> cameras;
    const std::unique_ptr<TruckMarks> marks;
    const std::unique_ptr<TractionAids> aids;

    static void Describe(engine::Type<TruckRoot>&);

protected:
    TruckRoot();
    ~TruckRoot() override;
};

}  // namespace game
