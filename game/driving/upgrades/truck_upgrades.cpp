#include "game/driving/upgrades/truck_upgrades.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/upgrades.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

void game::GameEntities::Describe(Type<UpgradeType>& t) {
    using enum UpgradeType;
    t.Name("UpgradeType").Value("Engine", Engine).Value("Intake", Intake).Value("Exhaust", Exhaust);
    t.Value("Transmission", Transmission).Value("Suspension", Suspension).Value("Axle", Axle);
    t.Value("Brakes", Brakes).Value("Tyres", Tyres).Value("Steering", Steering);
}

namespace game {

// nullptr: the stock mesh has no such look.
static Mesh* LookOf(const Mesh& stock, std::string_view look) {
    return look.empty() ? nullptr : Assets::Load<Mesh>(fmt::format("{}_{}", Assets::PathOf(stock), look));
}

void TruckUpgrades::PreInit() {
    if (carController_) return;
    carController_ = Get<TruckRoot>(Where::Above);
    for (TruckUpgrade* mount : GetAll<TruckUpgrade>(Where::Below)) upgrades.push_back(mount);
    std::ranges::sort(upgrades, {}, [](const auto& mount) { return mount->upgradeType; });
    for (MeshFilter* filter : carController_->GetAll<MeshFilter>(Where::Below, Inactive::Include)) {
        Mesh* const mesh = filter->SharedMesh();
        const std::string_view path = mesh ? Assets::PathOf(*mesh) : "";
        if (path.ends_with("/Shock")) stockShocks_.push_back({filter, mesh});
        if (path.ends_with("/Axle")) stockAxles_.push_back({filter, mesh});
    }
}

void TruckUpgrades::Initialise() {
    PreInit();
    if (carController_->truckInfo) Initialise(Database::FindAttachedUpgrades(*carController_->truckInfo));
}

void TruckUpgrades::Initialise(std::span<const UpgradeAsset* const> attachedInfos) {
    PreInit();
    upgradeInfos.assign(attachedInfos.begin(), attachedInfos.end());
    for (const UpgradeAsset* upgrade : upgradeInfos) ChangeUpgrade(*upgrade);
    carController_->fitted->ApplyPartStats();
}

TruckUpgrade* TruckUpgrades::TryGetMount(UpgradeType type) {
    PreInit();
    const auto found = std::ranges::find(upgrades, type, [](const auto& mount) { return mount->upgradeType; });
    return found == upgrades.end() ? nullptr : found->Get();
}

void TruckUpgrades::ChangeUpgrade(const UpgradeAsset& upgrade) {
    TruckUpgrade* const mount = TryGetMount(UpgradeType(upgrade.type));
    if (!mount) return;
    switch (mount->upgradeType) {
        case UpgradeType::Suspension: ApplyLook(stockShocks_, upgrade); break;
        case UpgradeType::Axle: ApplyLook(stockAxles_, upgrade); break;
        case UpgradeType::Tyres: ApplyTyreLook(upgrade); break;
        default: MountPart(upgrade, *mount);
    }
    if (mount->loadedObject) onUpgradeChanged.Raise(upgrade.type, upgrade.index, *mount->loadedObject);
}

std::string_view TruckUpgrades::PartName(const UpgradeAsset& upgrade) const {
    if (!carController_->truckInfo) return {};
    const auto& names = carController_->truckInfo->upgradePrefab.at(std::size_t(upgrade.type));
    return std::size_t(upgrade.index) < names.size() ? names[std::size_t(upgrade.index)] : std::string_view();
}

void TruckUpgrades::MountPart(const UpgradeAsset& upgrade, TruckUpgrade& mount) {
    DestroyNow(std::exchange(mount.loadedObject, {}).Get());
    if (const std::string_view name = PartName(upgrade); !name.empty())
        mount.loadedObject = &Assets::Instantiate(fmt::format("Upgrades/{}", name), &mount.GetTransform());
}

void TruckUpgrades::ApplyLook(std::span<const Stock> parts, const UpgradeAsset& upgrade) {
    const std::string look = PartName(upgrade).empty() ? "" : std::to_string(upgrade.index);
    for (const Stock& stock : parts) {
        Mesh* const mesh = LookOf(*stock.mesh, look);
        if (stock.filter) stock.filter->SetSharedMesh(mesh ? mesh : stock.mesh.Get());
    }
}

void TruckUpgrades::ApplyTyreLook(const UpgradeAsset& upgrade) {
    for (Wheel* wheel : carController_->GetAll<Wheel>(Where::Below))
        if (const Mesh* stock = wheel->shape->StockTyreMesh()) wheel->shape->SetTyreMesh(LookOf(*stock, upgrade.prefab));
}

void TruckUpgrade::Describe(Type<TruckUpgrade>& t) {
    t.Name("TruckUpgrade").Base<Behaviour>();
    t.Field("upgradeType", &TruckUpgrade::upgradeType);
    t.Field("loadedObject", &TruckUpgrade::loadedObject);
    t.Field("cameraTarget", &TruckUpgrade::cameraTarget);
    t.Field("startingRotation", &TruckUpgrade::startingRotation);
}

void TruckUpgrades::Describe(Type<TruckUpgrades>& t) { t.Name("TruckUpgrades").Base<Behaviour>(); }

}  // namespace game
