#include "game/run/scripts/trucks.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/hud/drive_hud.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/match.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/scene/api/api.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

using HostApi = IScriptedMatchHost;

constexpr float kMostGravityScale = 5, kMostBoost = 500;  // m/s

Body* ChassisOf(Truck truck) {
    const TruckRoot* const car = Trucks::Car(truck);
    return car ? car->chassis.Get() : nullptr;
}

DamageController* DamageOf(Truck truck) {
    const TruckRoot* const car = Trucks::Car(truck);
    return car ? car->damageController.Get() : nullptr;
}

Vec3 Forward(Truck truck) { return ChassisOf(truck) ? ChassisOf(truck)->GetTransform().Forward() : Vec3(); }
float Health(Truck truck) { return Match::host ? Match::host->Health(truck) : Trucks::LocalHealth(truck); }
bool IsWrecked(Truck truck) { return Match::host ? Match::host->IsWrecked(truck) : Trucks::LocalIsWrecked(truck); }
bool Exists(Truck truck) { return truck && !truck->IsDestroyed(); }

// Each call costs a millisecond or more, whether there is damage or not.
void Repair(Truck truck) {
    if (const auto session = ModSession::Active(); Trucks::Car(truck) && session && session->AllowRepair())
        OnHost<&HostApi::Repair, Truck>(truck);
}

// Returns the truck with the best rating; of several that are equally good, the first.
Truck Best(const TruckList& trucks, Truck excluded, auto rate) {
    Truck best = nullptr;
    for (const Truck truck : trucks)
        if (Exists(truck) && truck != excluded && (!best || rate(truck) > rate(best))) best = truck;
    return best;
}

enum Wanted { kNearest = -1, kFarthest = 1 };

template <Wanted wanted> Truck SeenFrom(Vec3 point, const TruckList& trucks, Truck excluded) {
    return Best(trucks, excluded, [&](Truck truck) { return float(wanted) * Distance(point, Trucks::Position(truck)); });
}
template <Wanted wanted> Truck FromPoint(Vec3 point, TruckList trucks) { return SeenFrom<wanted>(point, trucks, nullptr); }
template <Wanted wanted> Truck FromTruck(Truck truck, TruckList trucks) {
    return SeenFrom<wanted>(Trucks::Position(truck), trucks, truck);
}

TruckList Within(Vec3 point, float radius, TruckList trucks) {
    TruckList near;
    for (const Truck truck : trucks)
        if (Exists(truck) && Distance(point, Trucks::Position(truck)) <= std::abs(radius)) near.push_back(truck);
    return near;
}

// From that far away, the game brings a truck back. Much farther, it would be lost for good.
constexpr float kFarAway = 10'000;  // metres

void Teleport(Truck truck, Vec3 to) {
    const auto within = [](float at) { return std::clamp(at, -kFarAway, kFarAway); };
    if (Match::host) Match::host->Teleport(truck, {within(to.x), within(to.y), within(to.z)});
}

Truck OwnerOf(Collider* collider) {
    const TruckRoot* const car = collider && !collider->IsDestroyed() ? Trucks::Car(&collider->GetObject()) : nullptr;
    return car ? &car->GetObject() : nullptr;
}

}  // namespace

TruckRoot* Trucks::Car(const SceneObject* object) {
    return object && !object->IsDestroyed() ? object->Get<TruckRoot>(Where::Above) : nullptr;
}

Truck Trucks::Player() {
    const auto& car = Generator::Trucks::playerTruck;
    return car ? &car->GetObject() : nullptr;
}

bool Trucks::IsPlayer(Truck truck) { return Car(truck) && Car(truck) == Car(Player()); }
Vec3 Trucks::Position(Truck truck) { return ChassisOf(truck) ? ChassisOf(truck)->GetTransform().Position() : Vec3(); }

float Trucks::LocalHealth(Truck truck) {
    const auto* const damage = DamageOf(truck);
    return damage && damage->IsWorking() ? 1 - Clamp01(damage->Total() / WreckedDamage) : 0;
}

bool Trucks::LocalIsWrecked(Truck truck) { return DamageOf(truck) && LocalHealth(truck) <= 0; }

void Trucks::LocalRepair(Truck truck) {
    if (const TruckRoot* car = Car(truck))
        DamageTarget::Repair(nullptr, car->GetAll<DamageTarget>(Where::Below, Inactive::Include));
}

void Trucks::LocalBoost(Truck truck, float metresPerSecond) {
    if (!ChassisOf(truck) || !std::isfinite(metresPerSecond)) return;
    const Vec3 change = Forward(truck) * std::clamp(metresPerSecond, -kMostBoost, kMostBoost);
    for (Body* body : Car(truck)->GetAll<Body>(Where::Below)) body->AddForce(change, Push::Velocity);
}

void Trucks::LocalTeleport(Truck truck, Vec3 position) {
    if (ChassisOf(truck) && IsFinite(position))
        Car(truck)->Respawn(position, Heading(ChassisOf(truck)->GetTransform()), false);
}

void Trucks::LocalSetGravityScale(Truck truck, float scale) {
    const TruckRoot* const car = Car(truck);
    if (!car || !std::isfinite(scale)) return;
    ScriptGravityScale* const present = car->Get<ScriptGravityScale>();
    if (std::abs(1 - scale) < 1e-6f) return DestroyNow(present);
    (present ? *present : car->GetObject().Add<ScriptGravityScale>()).scale = std::clamp(scale, 0.f, kMostGravityScale);
}

void Trucks::Describe(Type<Trucks>& t) {
    t.Name("KRB.Scripting.Trucks").With(GivesLists{});
    t.Property("All", &OnHost<&IScriptParticipants::All>);
    t.Property("Player", &Player);
    t.Property("Players", &OnHost<&IScriptParticipants::Players>);
    t.Method("IsPlayer", &IsPlayer).Takes({"truck"});
    t.Method("Of", &OwnerOf).Takes({"collider"});
    t.Method("Name", &OnHost<&IScriptParticipants::Name, Truck>).Takes({"truck"});
    t.Method("Health", &Health).Takes({"truck"});
    t.Method("IsWrecked", &IsWrecked).Takes({"truck"});
    t.Method("Position", &Position).Takes({"truck"});
    t.Method("Forward", &Forward).Takes({"truck"});
    t.Method(
         "Speed", +[](Truck truck) { return ChassisOf(truck) ? Length(ChassisOf(truck)->Velocity()) : 0.f; })
        .Takes({"truck"});
    t.Method("Repair", &Repair).Takes({"truck"});
    t.Method("Boost", &OnHost<&HostApi::Boost, Truck, float>).Takes({"truck", "metresPerSecond"});
    t.Method("Teleport", &Teleport).Takes({"truck", "position"});
    t.Method("SetGravityScale", &OnHost<&HostApi::SetGravityScale, Truck, float>).Takes({"truck", "scale"});
    t.Method("LastHitBy", &OnHost<&IScriptParticipants::LastHitBy, Truck>).Takes({"truck"});
    t.Method("Healthiest", +[](TruckList trucks) { return Best(trucks, nullptr, &Health); }).Takes({"trucks"});
    t.Method("Nearest", &FromTruck<kNearest>).Takes({"truck", "trucks"});
    t.Method("NearestTo", &FromPoint<kNearest>).Takes({"point", "trucks"});
    t.Method("Farthest", &FromTruck<kFarthest>).Takes({"truck", "trucks"});
    t.Method("FarthestFrom", &FromPoint<kFarthest>).Takes({"point", "trucks"});
    t.Method("Within", &Within).Takes({"point", "radius", "trucks"});
}

// ---- Tricks

namespace {

TrickMachine* TricksOf(Truck truck) { return Trucks::Car(truck) ? Trucks::Car(truck)->trickController.get() : nullptr; }

template <auto field> auto Read(Truck truck) {
    const TrickMachine* const machine = TricksOf(truck);
    return machine ? machine->*field : std::remove_cvref_t<decltype(machine->*field)>();
}

template <auto method> void Do(Truck truck) {
    if (TrickMachine* machine = TricksOf(truck)) (machine->*method)();
}

void Award(Truck truck, int points) {
    constexpr int64_t kMost = 10'000'000;  // a limit, so that a combo times its multiplier fits into the number
    TrickMachine* const machine = TricksOf(truck);
    if (!machine) return;
    machine->score = int(std::clamp(int64_t(machine->score) + points, -kMost, kMost));
    machine->multiplier = std::max(machine->multiplier, 1);
}

}  // namespace

void Tricks::Describe(Type<Tricks>& t) {
    t.Name("KRB.Scripting.Tricks");
    t.Method("Score", &Read<&TrickMachine::total>).Takes({"truck"});
    t.Method("ComboScore", &Read<&TrickMachine::score>).Takes({"truck"});
    t.Method("Multiplier", &Read<&TrickMachine::multiplier>).Takes({"truck"});
    t.Method("IsOvertime", &Read<&TrickMachine::isOvertime>).Takes({"truck"});
    t.Method("Award", &Award).Takes({"truck", "points"});
    t.Method("Bank", &Do<&TrickMachine::StickTrick>).Takes({"truck"});
    t.Method("Cancel", &Do<&TrickMachine::CancelTrick>).Takes({"truck"});
    t.Method(
         "AddTrick",
         +[](Truck truck, int points) {
             if (TrickMachine* machine = TricksOf(truck)) machine->AddPoints(points);
         })
        .Takes({"truck", "points"});
}

// ---- Driving

void Describe(Type<DriveAxis>& t) {
    using enum DriveAxis;
    t.Name("KRB.Scripting.DriveAxis").Value("Throttle", Throttle).Value("Brake", Brake);
    t.Value("Steer", Steer).Value("RearSteer", RearSteer);
}

// The controls that scripts can press.
static void Describe(Type<DriveControl>& t) {
    using enum DriveControl;
    t.Name("KRB.Scripting.DriveControl").Value("Camera", Camera).Value("Respawn", Respawn).Value("RearSteer", RearSteer);
    t.Value("Repair", Repair).Value("Fire", Fire).Value("Exhaust", Exhaust).Value("PatrolLight", PatrolLight);
}

void TruckInput::LocalSet(Truck truck, DriveAxis axis, std::optional<float> value) {
    using Held = ScriptDriveInput;
    constexpr std::array kAxes{&Held::throttle, &Held::brake, &Held::steer, &Held::rearSteer};
    TruckRoot* const car = Trucks::Car(truck);
    if (car && std::size_t(axis) < kAxes.size() && std::isfinite(value.value_or(0)))
        car->scriptInput.*kAxes[std::size_t(axis)] = value;
}

namespace {

struct Taps {
    DriveControl pending = DriveControl::None, down = DriveControl::None;
    Subscription listener = UIButtonDriveHud::tapped.Add([this](DriveControl control) { pending = pending | control; });
};
Taps& LastTaps() {
    static auto* const taps = new Taps;
    return *taps;
}

}  // namespace

void TruckInput::LateTick() {
    Taps& taps = LastTaps();
    if (PlayerActions::respawn.IsDown()) taps.pending = taps.pending | DriveControl::Respawn;
    if (PlayerActions::changeCamera.IsDown()) taps.pending = taps.pending | DriveControl::Camera;
    taps.down = std::exchange(taps.pending, DriveControl::None);
}

DriveControl TruckInput::LocalTaps() { return LastTaps().down; }

void TruckInput::ResetAll() {
    LastTaps().pending = LastTaps().down = DriveControl::None;
    UIButtonDriveHud::SetBlockedTaps(DriveControl::None);
    for (const auto& car : Generator::Trucks::Spawned())
        if (car) car->scriptInput = {};
}

static bool Tapped(DriveControl control, Truck truck) {
    return Has(truck && Match::host ? Match::host->Taps(truck) : TruckInput::LocalTaps(), control);
}

static void Hold(Truck truck, DriveAxis axis, std::optional<float> value) {
    if (Match::host) Match::host->SetInput(truck, axis, value);
}

void TruckInput::Describe(Type<TruckInput>& t) {
    t.Name("KRB.Scripting.TruckInput");
    t.Method(
         "Set", +[](Truck truck, DriveAxis axis, float value) { Hold(truck, axis, std::clamp(value, -1.f, 1.f)); })
        .Takes({"truck", "axis", "value"});
    t.Method("Lock", +[](Truck truck, DriveAxis axis) { Hold(truck, axis, 0.f); }).Takes({"truck", "axis"});
    t.Method("Release", +[](Truck truck, DriveAxis axis) { Hold(truck, axis, std::nullopt); }).Takes({"truck", "axis"});
    t.Method("Tapped", &Tapped).Takes({"control", {"truck", Truck()}});
    t.Method(
         "BlockTaps",
         +[](DriveControl control) { UIButtonDriveHud::SetBlockedTaps(UIButtonDriveHud::BlockedTaps() | control); })
        .Takes({"controls"});
    t.Method(
         "AllowTaps",
         +[](DriveControl control) { UIButtonDriveHud::SetBlockedTaps(UIButtonDriveHud::BlockedTaps() & ~control); })
        .Takes({"controls"});
}

void ScriptGravityScale::OnEnable() {
    const auto bodies = GetAll<Body>(Where::Below);
    bodies_.assign(bodies.begin(), bodies.end());
}

void ScriptGravityScale::OnPhysics() {
    const Vec3 extra = Physics::Gravity() * (scale - 1);
    for (const auto& body : bodies_)
        if (body && body->UsesGravity()) body->AddForce(extra, Push::Acceleration);
}

void ScriptGravityScale::Describe(Type<ScriptGravityScale>& t) {
    t.Name("KRB.Scripting.ScriptGravityScale").Base<Behaviour>();
}

}  // namespace game
