#include "game/qa/benches/damage_tester.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/vehicle/aerodynamic_resistance.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/benches/bench_truck.h"
#include "game/shell/generator.h"

using namespace engine;
namespace gui = engine::ui::gui;

namespace game {
namespace {

struct Preset {
    std::string_view name, button;
    float speed, mass, scale;
};
constexpr Preset Presets[] = {
    {"Pebble", "Pebble", 35, 6, 0.2f}, {"Cannonball", "Cannon", 55, 40, 0.4f}, {"Wrecking Ball", "Wrecker", 70, 250, 0.9f}};
constexpr std::string_view kActionNames[] = {"Projectile", "Dent", "Scrape", "Smash"};
constexpr Rect kControls{10, 10, 300, 810};
constexpr float orbitSpeed = 0.3f;  // degrees a pixel

struct KeyboardInput final : InputBase {
    KeyboardInput() { isBase = blocked = false; }
    void Press(TruckRoot& truck, Pedals& ofTruck) override {
        rawThrottle = throttle = Input::Named("throttle").Value();
        steering = Input::Named("steering").Value();
        braking = Input::Held(Key::LeftShift);
        InputBase::Press(truck, ofTruck);
    }
};

template <class... Parts> void Switch(const TruckRoot& truck, bool on) {
    const auto each = [&](const auto& found) {
        std::ranges::for_each(found, [&](Behaviour* part) { part->SetEnabled(on); });
    };
    (each(truck.GetAll<Parts>(Where::Below, Inactive::Include)), ...);
}

void Tune(float& value, const std::string& label, float low, float high) {
    gui::Label(label);
    value = gui::Slider(value, low, high);
}

}  // namespace

// ---- The truck

void DamageTester::OnStart() {
    ApplyPreset(1);
    StartRoutine(LoadTruck());
}

Task<> DamageTester::LoadTruck() try {
    if (Generator::Trucks::playerTruck) co_return SetupTruck(*Generator::Trucks::playerTruck);
    for (const DamageController* there : Find::All<DamageController>())
        if (there->Car() && there->GetObject().ActiveInHierarchy()) co_return SetupTruck(*there->Car());
    const TruckAsset* const asset = co_await FindBenchTruck(truckId);
    if (!asset) co_return Log::Warning("[DamageTester] No player truck to load (set truckId to force a specific OID).");
    SetupTruck(Generator::Trucks::Create("player", *asset, truckSpawn, Quat::Euler({0, 180, 0})));
} catch (const Error& error) {
    Log::Warning(fmt::format("[DamageTester] Truck load failed ({}); harness running with no truck.", error.what()));
}

void DamageTester::SetupTruck(TruckRoot& truck) {
    truck_ = &truck;
    const bool frozen = freezeTruck;
    if (!truck.isInit) truck.Initialise(true);
    if (truck.damageController) truck.damageController->failureProneness = 4;
    SetDriving(false);
    SetFrozen(frozen);
}

void DamageTester::ResetTruck() {
    if (truck_) truck_->GetObject().SetActive(false);
    Generator::Trucks::Remove(std::exchange(truck_, nullptr).Get(), false);
    StartRoutine(LoadTruck());
}

void DamageTester::SetFrozen(bool frozen) {
    freezeTruck = frozen;
    if (!truck_) return;
    for (Body* body : truck_->GetAll<Body>(Where::Below, Inactive::Include)) {
        body->SetKinematic(false);
        body->SetFrozen(frozen ? Freeze::All : Freeze::None);
    }
}

void DamageTester::SetDriving(bool on) {
    if (!truck_) return;
    driving_ = on;
    Switch<Drivetrain, TruckEngine, AerodynamicResistance>(*truck_, on);
    SetFrozen(!on);
    if (on) truck_->AddController(std::make_shared<KeyboardInput>());
    else truck_->AddController(std::make_shared<InputNone>());
}

void DamageTester::Repair() {
    if (!truck_) return;
    for (DamageTarget* target : truck_->GetAll<DamageTarget>(Where::Below, Inactive::Include)) target->RestoreTarget();
}

// ---- Keys and mouse

void DamageTester::OnUpdate() {
    for (int i = 0; i < 3; i++)
        if (Input::Pressed(Key(int(Key::Digit1) + i))) ApplyPreset(i);
    if (Input::Pressed(Key::R)) Repair();
    if (Input::Pressed(Key::T)) SetFrozen(!freezeTruck);
    if (Input::Pressed(Key::G)) SetDriving(!driving_);
    const bool overControls = Input::MousePosition().x < kControls.Max().x;
    if ((Input::Pressed(Key::MouseLeft) && !overControls) || Input::Pressed(Key::Space)) ApplyClick();
    if (Input::Pressed(Key::MouseRight)) Fire(true);
}

void DamageTester::OnLateUpdate() {
    if (Input::Held(Key::MouseMiddle)) {
        orbitYaw_ += Input::MouseDelta().x * orbitSpeed;
        orbitPitch_ = std::clamp(orbitPitch_ - Input::MouseDelta().y * orbitSpeed, -80.f, 85.f);
    }
    orbitDist_ = std::clamp(orbitDist_ - Input::Scroll().y, 2.f, 25.f);
    const Vec3 pivot = truck_ ? truck_->GetTransform().Position() + Vec3{0, 0.5f, 0} : Vec3();
    const Quat turn = Quat::Euler({orbitPitch_, orbitYaw_, 0});
    if (Camera* camera = Camera::Main()) camera->GetTransform().SetPose(pivot + turn * Vec3{0, 0, -orbitDist_}, turn);
}

void DamageTester::ApplyPreset(int index) {
    preset_ = index;
    impactSpeed = Presets[index].speed;
    projectileMass = Presets[index].mass;
    projectileScale = Presets[index].scale;
}

void DamageTester::ApplyClick() {
    if (action_ == ClickAction::Projectile) return Fire(false);
    const Camera* const camera = Camera::Main();
    const auto hit = camera && truck_ ? Physics::Raycast(camera->RayAt(Input::MousePosition()), 200, {~0u}) : std::nullopt;
    if (!hit) return;
    const List<DamageTarget*> targets = truck_->GetAll<DamageTarget>(Where::Below);
    const auto nearest = std::ranges::min_element(
        targets, {}, [&](const DamageTarget* target) { return Distance(target->GetTransform().Position(), hit->point); });
    if (nearest == targets.end()) return;

    const Vec3 inwards = -hit->normal, right = camera->GetTransform().Right();
    if (action_ == ClickAction::Scrape)
        return (*nearest)->ScrapeAt(hit->point, Normalise(right - inwards * Dot(right, inwards)), inwards, scrapeSpeed_, {});
    const bool smash = action_ == ClickAction::Smash;
    const float power = smash ? 2 : dentPower_;
    for (int i = 0; i < (smash ? 12 : 1); i++)
        (*nearest)->Collide(hit->point, hit->normal, (*nearest)->GetTransform().DirectionToLocal(inwards), power,
                            inwards * (10 * power), false, hit->collider);
}

void DamageTester::Fire(bool glancing) {
    const Camera* const camera = Camera::Main();
    if (!camera || !projectile) return;
    Ray ray = camera->RayAt(Input::MousePosition());
    ray.direction = Quat::AngleAxis(glancing ? 38 : 0, camera->GetTransform().Up()) * Normalise(ray.direction);
    SceneObject& ball = Instantiate(*projectile, ray.At(1.5f), {});
    ball.GetTransform().SetLocalScale(Vec3::One() * projectileScale);
    auto& body = ball.Add<Body>();
    body.SetMass(projectileMass);
    body.SetContinuous(true);
    body.SetVelocity(ray.direction * impactSpeed);
    Destroy(&ball, projectileLife);
}

// ---- Controls

void DamageTester::OnGui() {
    gui::Area(kControls, &gui::Skin(gui::Part::Box));
    gui::Label("<b>DAMAGE TESTER</b>");
    gui::Label(truck_ ? truck_->Name() : "<color=red>No truck — no player profile? set truckId</color>");
    DrawActions();
    DrawWheelsAndFailures();
    DrawSoftContacts();
    gui::Row();
    if (gui::Button("REPAIR (R)")) Repair();
    if (gui::Button(freezeTruck ? "Freeze ON" : "Freeze OFF")) SetFrozen(!freezeTruck);
    if (gui::Button("Reset")) ResetTruck();
    gui::End();
    if (gui::Button(driving_ ? "STOP driving (G)" : "DRIVE (G)")) SetDriving(!driving_);
    gui::Label("<size=10>LMB = action · RMB = glancing shot · Space = fire · MMB-drag = orbit · scroll = zoom</size>");
    gui::Label("<size=10>G = drive (WASD / arrows, LeftShift = brake) · T = freeze · R = repair</size>");
    gui::End();
}

void DamageTester::DrawActions() {
    gui::Label("<b>Left-click action</b>");
    action_ = ClickAction(gui::Grid(int(action_), kActionNames, 2));
    Tune(dentPower_, fmt::format("Dent power   {:.2f}", dentPower_), 0.05f, 1.5f);
    Tune(scrapeSpeed_, fmt::format("Scrape speed   {:.0f}", scrapeSpeed_), 1, 20);
    gui::Label(
        fmt::format("<b>Projectile</b>  [{}]  spd {:.0f}  mass {:.0f}", Presets[preset_].name, impactSpeed, projectileMass));
    gui::Row();
    for (int i = 0; i < 3; i++)
        if (gui::Button(Presets[i].button)) ApplyPreset(i);
    gui::End();
}

void DamageTester::DrawWheelsAndFailures() {
    DamageController* const damage = truck_ ? truck_->damageController.Get() : nullptr;
    const auto fails = [&](std::string_view label, TruckFailureId id, int point, int stage) {
        if (gui::Button(label) && damage) damage->RaiseFailure(id, TruckFailureParam::Pack(point, stage), true);
    };
    const int corner = wheelIndex_;
    gui::Label(damage ? fmt::format("<b>Wheels</b>   wheel {}  {:.0f}/{}", corner, damage->wheelDamage[std::size_t(corner)],
                                    DamageController::maxWheelDamage)
                      : "<b>Wheels</b>   (no wheels)");
    gui::Row();
    fails("Loosen (wobble)", TruckFailureId::Wheel, corner, 0);
    if (gui::Button("Knock off") && damage) damage->RemoveWheel(corner, true);
    if (gui::Button("Next ▸")) wheelIndex_ = (corner + 1) % 4;
    gui::End();

    gui::Label(fmt::format("<b>Failures</b>   corner {} (from Wheels ▸)", corner));
    using enum TruckFailureId;
    gui::Row(), fails("Suspension", Suspension, corner, 0), fails("Link rod", LinkRod, corner, 0), gui::End();
    gui::Row(), fails("Locked wheel", LockedWheel, corner, 0), fails("Driveshaft", Driveshaft, corner / 2, 0), gui::End();
    gui::Row(), fails("Tire off", TireOff, corner, 2), fails("Tire deflate", TireDeflate, corner, 0), gui::End();
    fails("Engine", Engine, 0, 0);
}

void DamageTester::DrawSoftContacts() {
    using P = DamagePiece;
    gui::Label("<b>Soft piece contacts</b>  (stops debris flinging / jolting)");
    P::softPieceContacts = gui::Toggle(P::softPieceContacts, " Enabled");
    Tune(P::softContactDeformSpeed, fmt::format("Dent-grade speed  {:.1f}", P::softContactDeformSpeed), 0.5f, 10);
    Tune(P::softContactMaxImpulse, fmt::format("Max impulse  {:.2f}", P::softContactMaxImpulse), 0, 5);
    Tune(P::softContactRestSpeed, fmt::format("Rest speed  {:.2f}", P::softContactRestSpeed), 0, 1);
}

void DamageTester::Describe(Type<DamageTester>& t) {
    t.Name("DamageTester").Base<Behaviour>();
    t.Field("truckId", &DamageTester::truckId);
    t.Field("truckSpawn", &DamageTester::truckSpawn);
    t.Field("freezeTruck", &DamageTester::freezeTruck);
    t.Field("projectileLife", &DamageTester::projectileLife);
    t.Field("projectile", &DamageTester::projectile);
}

}  // namespace game
