// How a truck is put together from three bodies, and taken apart.
#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/player.h"
#include "game/data/store/settings.h"
#include "game/data/store/truck_damage.h"
#include "game/data/store/upgrades.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/audio/wheel_audio.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/driving/parts/fittings.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/parts/truck_suspension.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/aerodynamic_resistance.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/wheelie_forces_settings.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/framework/rendering/skidmarks.h"
#include "game/framework/scene/layers.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

constexpr float kChassisMass = 750, kAxleMass = 850;  // kg
constexpr float kTravel = 0.5f, kRoll = 55;           // metres, degrees, to each side

struct AxleSprings {
    Drive travel, roll;
};
constexpr AxleSprings kBackSprings{{203120, 0, 80000}, {78400, 300, 40000}};
constexpr AxleSprings kFrontSprings{{222720, 0, 80000}, {98400, 300, 70000}};

// The joint's x runs along the truck and its y upwards: the axle travels along y and rolls about x.
ConfigurableJoint& TieAxle(SceneObject& axle, Body& chassis, const AxleSprings& springs) {
    auto& joint = axle.Add<ConfigurableJoint>();
    joint.SetAxis(Vec3::Forward());
    joint.SetSecondAxis(Vec3::Up());
    joint.SetAlong(Joint::X, {Motion::Locked});
    joint.SetAlong(Joint::Y, {Motion::Limited, -kTravel, kTravel, springs.travel});
    joint.SetAlong(Joint::Z, {Motion::Locked});
    joint.SetAbout(Joint::X, {Motion::Limited, -kRoll, kRoll, springs.roll});
    joint.SetAbout(Joint::Y, {Motion::Locked});
    joint.SetAbout(Joint::Z, {Motion::Locked});
    joint.SetConnected(&chassis);
    return joint;
}

void Prepare(Body& body, float mass) {
    body.SetMass(mass);
    body.SetContinuous(true);
    body.SetInterpolated(true);
    body.SetMaxSpin(10);  // rad/s; nothing that drives gets there
}

const std::type_info* ActiveModeType() {
    const GameModeMachine* const machine = GameModeMachine::Instance();
    const GameModeBase* const mode = machine ? machine->mode.get() : nullptr;
    return mode ? &typeid(*mode) : nullptr;
}

std::optional<bool> s_savedExhaustState;  // from one truck of a mode to its next

}  // namespace

void CarController::OnAwake() {
    inputController = std::make_shared<InputNone>();
    cardynamics = Get<CarDynamics>();
    drivetrain = Get<Drivetrain>();
    wheels = Get<Wheels>();
    aeroDynamics = Get<AerodynamicResistance>();
    isTankTruck = Get<TankTracks>();
    links.CaptureSuspensionRestPose();
    Capture();
}

void CarController::Capture() {
    const auto local = [](const Component& part) {
        const Transform& place = part.GetTransform();
        return Pose{place.LocalPosition(), place.LocalRotation()};
    };
    if (truckRigidbodyFront) orgFront_ = local(*truckRigidbodyFront);
    if (truckRigidbodyBack) orgBack_ = local(*truckRigidbodyBack);

    float lowest = GetTransform().Position().y;
    if (truckRigidbodyFront)
        for (const Renderer* drawn : truckRigidbodyFront->GetAll<Renderer>(Where::Below))
            lowest = std::min(lowest, drawn->WorldBounds().Min().y);
    orgRendererHeight_ = GetTransform().Position().y - lowest;
}

void CarController::Initialise(bool isPlayer, const LevelAsset* level, float powerMultiplier, bool onHardMode) {
    if (isInit) return;
    player = isPlayer;
    isAI = !isPlayer;
    maxSteer = 1;
    marksSuppressed = false;
    initializedForGameModeType_ = ActiveModeType();
    truckBody = Get<TruckBody>(Where::Below);

    wheels->Initialise();
    allWheels = wheels->allWheels;
    trickController =
        std::make_unique<TrickMachine>(*this, 0.1f, level ? Flame{level->multiplierFlame, level->decreaseFlame} : Flame{});
    Call(&CarController::UpdateTrickMachine, 0, 0.2);
    Call(&CarController::FastUpdateTrickMachine, 0, 0.1);

    if (engine) engine->Initialise();

    InitializePhysics();
    for (Body* body : RigBodies()) body->SetKinematic(true);

    cardynamics->Initialise();
    drivetrain->Initialise(*front);
    SetUpPower(powerMultiplier, onHardMode);
    SetUpWheels();
    cardynamics->SetTires(cardynamics->tires);
    FitParts();
    LetSuspensionBeTuned();
    if (player && !isRemoteProxy) wheelAudio_ = std::make_unique<WheelAudio>(4, &GetTransform());

    Call(&CarController::UpdateAI, 1, 0.1);
    GetSteeringValues(isPlayer);
    steering = throttle = 0;
    CarryExhaustOver();
    isInit = true;
    for (Body* body : RigBodies()) body->SetKinematic(false);
    RegisterParts();
}

void CarController::RegisterParts() {
    for (const Collider* collider : GetAll<Collider>(Where::Below)) TrickMachineOwner::Add(*collider, *trickController);
    if (damageController) {
        damageController->failuresEnabled = !player || MechanicalFailures::ActiveForLocalPlayer();
        damageController->PrewarmFailureFx();
        for (DamageTarget* target : GetAll<DamageTarget>(Where::Below)) damageController->Add(*target);
    }
}

bool CarController::InitializePhysics() {
    chassis = truckRigidbodyChassis->Get<Body>();
    back = truckRigidbodyBack->Get<Body>();
    front = truckRigidbodyFront->hasRigidbody ? truckRigidbodyFront->Get<Body>() : back.Get();
    if (!chassis || !back || !front) return false;
    DecoupleSoftBones();
    for (Body* body : RigBodies()) Prepare(*body, body == chassis.Get() ? kChassisMass : kAxleMass);
    BuildJoints();
    for (Body* body : RigBodies()) body->SetCentreOfMass(centerOfMassOffset);

    truckSuspension = Get<TruckSuspension>(Where::Below);
    if (truckSuspension) {
        truckSuspension->front = truckRigidbodyFront;
        truckSuspension->back = truckRigidbodyBack;
        truckSuspension->SetTarget(links.suspensionTarget);
    }
    return true;
}

// Soft ornaments that begin inside the truck must not push it away.
void CarController::DecoupleSoftBones() const {
    const int soft = engine::Layers::Index("SoftNoDrive");
    const auto all = GetAll<Collider>(Where::Below, Inactive::Include);
    for (Collider* bone : all) {
        if (bone->GetObject().Layer() != soft) continue;
        for (Collider* other : all)
            if (other->GetObject().Layer() != soft && Physics::Overlapping(*bone, *other)) Physics::Ignore(*bone, *other);
    }
}

List<Body*> CarController::RigBodies() const {
    List<Body*> bodies;
    for (Body* body : {chassis.Get(), back.Get(), front == back ? nullptr : front.Get()})
        if (body) bodies.push_back(body);
    return bodies;
}

void CarController::BuildJoints() {
    Destroy(cBack.Get());
    Destroy(cFront.Get());
    cBack = &TieAxle(back->GetObject(), *chassis, kBackSprings);
    cFront = &TieAxle(front->GetObject(), *chassis, kFrontSprings);
    if (isInit && player) RebuildSuspension();
}

// A joint rests where it is made: made on loaded springs, it would leave the truck standing higher.
void CarController::RebuildSuspensionJoints() {
    frontAxleShift = backAxleShift = {};
    RestoreAxles();
    BuildJoints();
    LetSuspensionBeTuned();
    // Without its axle the chassis lay on the ground, so the axle has come back below that.
    if (const auto contact = TryGetGroundContactLift(Layers::Instance().ground); contact && contact->lift > 0)
        MoveTo(GetTransform().Position() + Vec3::Up() * contact->lift, GetTransform().Rotation());
}

// What the engine gives with the parts that are fitted, and with the weakest and the strongest there are.
struct HorsePower {
    float now = 600, least = 500, most = 800;
};
static HorsePower PowerOf(const TruckAsset* truck) {
    if (!truck) return {};
    return {float(Database::FindTruckHorsePower(*truck)), float(Database::FindTruckMinHorsePower(*truck)),
            float(Database::FindTruckMaxHorsePower(truck))};
}

void CarController::SetUpPower(float powerMultiplier, bool onHardMode) {
    const HorsePower power = PowerOf(truckInfo);
    float factor = powerMultiplier;
    if (player) {
        drivetrain->gearRatios.at(2) = 2.5f;
        if (drivetrain->gearRatios.size() > 3) drivetrain->gearRatios[3] = 1.5f;
        // Trucks whose parts all give the same have no range to stand in.
        const float range = power.most - power.least;
        const float tuned = range > 0 ? (power.now - power.least) / range : 0;
        factor = tuned * 0.026f + power.now * 0.0024f;
        if (const auto* wheelies = WheelieForcesSettings::Instance())
            horsepowerWheelieModifier = wheelies->GetModifierForHorsepower(int(power.now));
    } else if (onHardMode) {
        factor = powerMultiplier * 0.026f + power.most * 0.0024f;
    }
    drivetrain->powerMultiplier = drivetrain->powerMultiplierOrg = factor;
}

void CarController::SetUpWheels() {
    static constexpr int kOpposite[] = {1, 0, 3, 2};
    const Layers& layers = Layers::Instance();
    for (int i = 0; i < int(allWheels.size()); i++) {
        Wheel& wheel = *allWheels[i];
        if (i < 4) {
            const bool isFront = i < 2;
            wheel.mass = 650;
            wheel.oppositeWheel = kOpposite[i];
            wheel.handbrakeFrictionTorque = 4000;
            wheel.isFront = isFront;
            wheel.isBack = !isFront;
            wheel.maxSteeringAngle = isFront ? 23 : -10;  // the rear wheels steer the other way
        }
        wheel.layerMaskNoSoft = layers.soft;
        wheel.cardynamics = cardynamics;
        const bool onFront = wheel.wheelPos == WheelPos::FRONT_LEFT || wheel.wheelPos == WheelPos::FRONT_RIGHT;
        if (!wheel.broken) wheel.Initialise(onFront ? front.Get() : back.Get(), player);
    }
}

void CarController::DeInitialise(bool saveDamage) {
    if (!isInit || IsDestroyed()) return;
    CancelCalls();
    KeepExhaustState();
    inputController->DeInitialise(*this);
    inputController = std::make_shared<InputNone>();
    pedals = {};
    for (const Collider* collider : GetAll<Collider>(Where::Below, Inactive::Include)) TrickMachineOwner::Remove(*collider);
    if (damageController)
        for (DamageTarget* target : GetAll<DamageTarget>(Where::Below, Inactive::Include)) damageController->Remove(*target);
    trickController.reset();
    wheelAudio_.reset();
    for (Joint* joint : {cBack.Get(), cFront.Get()}) Destroy(joint);
    for (Body* body : RigBodies()) Destroy(body);
    for (const Ref<SceneObject>& owned : std::exchange(ownedObjects, {})) Destroy(owned.Get());
    cardynamics->DeInitialise();
    if (aeroDynamics) aeroDynamics->DeInitialise();
    drivetrain->DeInitialise();
    if (engine) engine->Deinitialise();
    for (const Ref<Wheel>& wheel : allWheels)
        if (wheel) wheel->DeInitialise();
    isInit = false;
    if (saveDamage) SaveDamage();
}

void CarController::KeepExhaustState() const {
    const std::type_info* const mode = ActiveModeType();
    const bool sameMode = mode && initializedForGameModeType_ && *mode == *initializedForGameModeType_;
    if (sameMode && truckBody && truckBody->onExhaustActionEnabled) s_savedExhaustState = truckBody->exhaustActionState;
}

void CarController::CarryExhaustOver() {
    if (!truckBody || !truckBody->onExhaustActionEnabled) return;
    const bool saved = std::exchange(s_savedExhaustState, {}).value_or(false);
    if (!truckBody->exhaustActionState) truckBody->ExhaustAction(saved);
}

void CarController::SaveDamage() {
    if (!player || isRemoteProxy || !truckInfo) return;
    const auto targets = GetAll<DamageTarget>(Where::Below);
    Database::SaveTruckDamage(truckInfo->oid, DamageTarget::GetDamageInfo(truckInfo->oid, targets));
    Database::Save();
}

void CarController::AddController(std::shared_ptr<InputBase> driver) { inputController = std::move(driver); }

void CarController::GetSteeringValues(bool isPlayer) {
    const auto setting = Database::GetSystemProperty(Database::SystemPropertyEnum::SteeringSensitivty);
    const float sensitivity = !isPlayer ? 0.2f : setting ? setting->valFloat : 0.7f;
    steerTime = 1.5f - 1.5f * sensitivity;
    steerReleaseTime = 0.14f * sensitivity + 0.15f;
}

void CarController::ChangeSteering(int steer) { drivetrain->steering = Steering(steer); }

void CarController::SetColliderLayers(int layer) {
    for (Body* axle : {front.Get(), back.Get()})
        if (Collider* first = axle ? axle->Get<Collider>(Where::Below) : nullptr) first->GetObject().SetLayer(layer);
}

void CarController::SetTractionControl(bool enabled) {
    tractionControlEnabled_ = enabled;
    for (const Ref<Wheel>& wheel : allWheels)
        if (wheel) wheel->SetTractionControl(enabled);
}

float CarController::TotalWeight() const {
    float weight = chassis->Mass() + back->Mass() + (front == back ? 0 : front->Mass());
    for (const Ref<Wheel>& wheel : allWheels)
        if (wheel && !wheel->broken) weight += wheel->mass;
    return weight;
}

float CarController::CarriedWeight() const {
    const auto& borne = cardynamics->borne;
    float weight = borne.chassis ? 0 : chassis->Mass();
    if (!borne.back) weight += back->Mass();
    if (!borne.front && front != back) weight += front->Mass();
    for (const Ref<Wheel>& wheel : allWheels) weight += wheel && !wheel->broken ? wheel->mass : 0;
    return weight;
}

void CarController::Describe(Type<CarController>& t) {
    t.Name("CarController").Base<Behaviour>();
    t.Field("truckRigidbodyChassis", &CarController::truckRigidbodyChassis);
    t.Field("truckRigidbodyFront", &CarController::truckRigidbodyFront);
    t.Field("truckRigidbodyBack", &CarController::truckRigidbodyBack);
    t.Field("damageController", &CarController::damageController);
    t.Field("truckUpgrades", &CarController::truckUpgrades);
    t.Field("engine", &CarController::engine);
    t.Field("links", &CarController::links);
    t.Field("centerOfMassOffset", &CarController::centerOfMassOffset);
}

}  // namespace game
