#include "game/modes/menus/showroom.h"

#include <fmt/format.h>

#include <numbers>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/physics.h"
#include "engine/render/light.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/tween.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/scene/layers.h"
#include "game/framework/ui/input/hands.h"
#include "game/run/player_truck.h"
#include "game/screens/menus/camera_wave.h"
#include "game/screens/menus/keeps_width.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {
namespace {

using Generator::Cameras;
using Generator::Trucks;

constexpr const char *kTruckCamera = "ui_truck_camera", *kOrbitCamera = "ui_garage_camera";
constexpr float kFieldOfView = 40;
constexpr float kSlideWay = 10;  // metres

// -45 radians, which is -58.3 degrees. The hall is built around this angle.
Quat TruckRotation() { return Quat::Euler({0, -45 * 180 / std::numbers::pi_v<float>, 0}); }

const Transform* Mark(const char* name) {
    const SceneObject* const found = Find::ByName(name);
    if (!found) Log::Warning(fmt::format("The showroom has no {}: the origin stands in for it", name));
    return found ? &found->GetTransform() : nullptr;
}

Vec3 MarkPosition(const char* name) {
    const Transform* const mark = Mark(name);
    return mark ? mark->Position() : Vec3();
}

// Trucks that are for sale stand behind a rope.
void ShowPurchaseRope(const TruckRoot& truck) {
    Transform* const mount = truck.GetTransform().Find("PurchaseRope");
    if (!mount) return;
    const bool forSale = !Database::IsTruckUnlocked(truck.truckInfo->oid);
    if (forSale && mount->Children().empty()) Assets::Instantiate("Showroom/rope", mount);
    mount->GetObject().SetActive(forSale);
}

}  // namespace

// ---- The hall

Showroom& Showroom::Open() {
    Showroom* hall = Find::First<Showroom>(Inactive::Include);
    if (!hall) hall = &SceneObject::Create("Showroom").Add<Showroom>();
    hall->GetObject().SetActive(true);
    hall->SwitchLights(true);
    hall->FindMarks();
    hall->CreateCamera();
    return *hall;
}

void Showroom::Close() {
    Trucks::Remove(playerTruck_.Get(), false);  // without saving damage, as there can't be any here
    Trucks::ClearAll();
    Cameras::ClearAll();
    ProjectedShadow::RemoveAll();
    GetObject().SetActive(false);
}

void Showroom::FindMarks() {
    truckTarget_ = MarkPosition("Target1");
    secondaryTargets_ = {MarkPosition("Target2"), MarkPosition("Target3")};
    mainmenuLights_.clear();
    for (SceneObject* light : Find::ByTag("MainmenuLight")) mainmenuLights_.push_back(light);
}

void Showroom::SwitchLights(bool on) {
    for (const Ref<SceneObject>& light : mainmenuLights_)
        if (light) light->SetActive(on);
}

void Showroom::CreateCamera() {
    Cameras::ClearAll();
    truckCamera_ = &Cameras::CreateStatic(kTruckCamera, *this, nullptr, kFieldOfView, false);
    if (const Transform* const mark = Mark("CameraTargetTruck"))
        truckCamera_->GetTransform().SetPose(mark->Position() - Vec3::Up() * 0.55f,
                                             mark->Rotation() * Quat::Euler({-5, 0, 0}));
    truckCamera_->GetObject().Add<CameraWave>();
    truckCamera_->GetObject().Add<KeepsWidth>();
    Cameras::EnableCamera(kTruckCamera);
}

// ---- The truck on the stage

TruckRoot* Showroom::Shown() const { return playerTruck_.Get(); }
bool Showroom::IsTruckInPlace() const { return !arrival_.Running(); }

void Showroom::ShowTruck(const TruckAsset& asset, bool fromRight) {
    Trucks::Remove(playerTruck_.Get(), false);
    Vec3 side = truckCamera_->GetTransform().Right() * (fromRight ? kSlideWay : -kSlideWay);
    side.y = 0;
    playerTruck_ = &Trucks::Create(
        fmt::format("truck_list_selection_{0}", asset.oid), asset, truckTarget_ + side, TruckRotation(),
        {.callBack = [this](TruckRoot& truck, int) { TruckLoaded(truck); }, .id = asset.oid, .loadDamage = true});
    Trucks::ReleaseUnusedTruckAssets();
    arrival_ = StartRoutine(Arrive(playerTruck_));
}

void Showroom::TruckLoaded(TruckRoot& truck) {
    Trucks::playerTruck = &truck;
    if (truck.truckUpgrades) truck.truckUpgrades->Initialise();
    truck.hold->HoldForPlacement();
    truck.GetTransform().SetPosition(truck.placement->StandingOn(truck.GetTransform().Position()));
    WashTyres(truck);
    ShowPurchaseRope(truck);
    Light* const sun = Lighting::Sun();
    ProjectedShadow::CreateOrRetarget(&truck.GetTransform(), sun ? &sun->GetTransform() : nullptr, Quality::ShadowSettings(),
                                      false);
}

// Builds the truck with its springs compressed by its weight, so that it doesn't bounce when it is released.
static void BuildTruckOnWheels(TruckRoot& truck) {
    truck.hold->InitializeDisplayOnWheels(true);
    truck.hold->HoldForPlacement();
    truck.placement->ApplyStaticShockSag();
    Physics::Sync();
}

static Vec3 RestingPlace(const TruckRoot& truck, Vec3 spot) {
    const Vec3 now = truck.GetTransform().Position(), over{spot.x, now.y, spot.z};
    const auto contact = truck.placement->TryGetContactLift(over - now, Layers::Instance().ground);
    return contact ? over + Vec3::Up() * contact->lift : truck.placement->StandingOn(spot);
}

Task<> Showroom::Arrive(Ref<TruckRoot> truck) {
    co_await NextFrame();
    if (!truck) co_return;
    BuildTruckOnWheels(*truck);
    const Vec3 rest = RestingPlace(*truck, truckTarget_);
    if (!GameModeMachine::loading) co_await ui::MoveTo(truck->GetTransform(), rest, {.seconds = 0.3f, .delay = 0.1f}).Done();
    if (!truck) co_return;
    truck->GetTransform().SetPosition(rest);
    truck->hold->ReleaseFromPlacement();
    ZOZizizaData::EnsureLiveryIconCurrent(*truck).Forget();
}

// ---- The two behind it

static void PlaceSecondaryTruck(const TruckRoot& truck, Vec3 target) {
    truck.GetTransform().SetPosition(truck.placement->StandingOn(target));
}

TruckRoot* Showroom::FindSpareSecondary(const TruckAsset& asset, const TruckRoot* claimed) const {
    for (const Ref<TruckRoot>& truck : Trucks::Spawned())
        if (truck && truck->isUIPreview && truck.Get() != claimed && truck->truckInfo == &asset) return truck.Get();
    return nullptr;
}

void Showroom::ShowSecondaryTrucks(const TruckAsset& next, const TruckAsset& afterNext) {
    const std::array assets{&next, &afterNext};
    std::array<TruckRoot*, 3> claimed{nullptr, nullptr, playerTruck_.Get()};
    for (std::size_t stand = 0; stand < assets.size(); stand++) {
        pendingSecondaryTrucks_[stand].Stop();
        if (GameModeMachine::LowMemoryDevice()) continue;
        TruckRoot* const spare = claimed[stand] = FindSpareSecondary(*assets[stand], claimed[0]);
        if (spare) PlaceSecondaryTruck(*spare, secondaryTargets_[stand]);
        else pendingSecondaryTrucks_[stand] = StartRoutine(CreateSecondaryTruck(stand, assets[stand]));
    }
    Trucks::ClearAllExcept(claimed);
}

// Reads the truck's files while frames go on. So they are also ready when the player pages on to it.
Task<> Showroom::CreateSecondaryTruck(std::size_t stand, const TruckAsset* asset) {
    co_await Frames(int(stand) + 1);
    co_await Assets::LoadLater<SceneObject>("Chassis/" + asset->chassis);
    co_await Assets::LoadLater<SceneObject>("Body/" + asset->body);
    TruckRoot& truck = Trucks::Create(fmt::format("truck_list_selection_b{}", stand + 2), *asset, secondaryTargets_[stand],
                                      TruckRotation(), {.loadDamage = true, .isUIPreview = true});
    PlaceSecondaryTruck(truck, secondaryTargets_[stand]);
    WashTyres(truck);
    ShowPurchaseRope(truck);
}

// ---- Walking round it

void Showroom::Orbit(bool orbits) {
    if (orbits && playerTruck_) CreateOrbitCamera();
    Cameras::EnableCamera(orbits ? kOrbitCamera : kTruckCamera);
    if (!orbits) Cameras::Remove(kOrbitCamera);
}

void Showroom::CreateOrbitCamera() {
    CameraRotate& camera = Cameras::CreateRotate(kOrbitCamera, *playerTruck_, playerTruck_->GetTransform(), false);
    cameraRotate_ = &camera;
    camera.allowZoom = true;
    camera.lookAtHeight = 0.6f;
    camera.distance = 9;
    camera.distanceMin = 5;
    camera.distanceMax = 11;  // farther away, the camera would be inside the other trucks
    camera.defaultFov = kFieldOfView;
    camera.fovDamping = 100;
    camera.yMinLimit = -10;
    camera.yMaxLimit = 80;
    camera.rotateXSpeed = 0.0001f;
    camera.idealYAngle = 8;
    camera.slowDownX = camera.slowDownY = 0.3f;
    camera.SetAngle(162, 8);
    camera.GetObject().Add<KeepsWidth>();
}

void Showroom::OnUpdate() {
    constexpr float kTurn = 90, kTilt = 45, kZoom = 0.6f;  // degrees a second; metres for each notch of the wheel
    if (!cameraRotate_) return;
    const Vec2 stick = (PlayerActions::LeftStick() + Hands::PadStick(Hands::Stick::Right)) * Time::Delta();
    cameraRotate_->x -= stick.x * kTurn;
    cameraRotate_->y += stick.y * kTilt;
    cameraRotate_->distance = std::clamp(cameraRotate_->distance - Input::Scroll().y * kZoom, cameraRotate_->distanceMin,
                                         cameraRotate_->distanceMax);
}

void Showroom::Describe(Type<Showroom>& t) { t.Name("Showroom").Base<Behaviour>(); }

}  // namespace game
