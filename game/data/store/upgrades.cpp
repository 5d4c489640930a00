#include "game/data/store/upgrades.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/truck_state.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/achievements.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game::Database {

using DatabaseAssets::AllUpgrades;

static constexpr int kUnknownHorsePower = 500;

// ---- Parts in the catalogue

template <class F> static UpgradeAssets UpgradesThat(F fit) {
    UpgradeAssets found;
    for (const UpgradeAsset& upgrade : AllUpgrades)
        if (fit(upgrade)) found.push_back(&upgrade);
    return found;
}

UpgradeAssets Upgrades() {
    return UpgradesThat([](const UpgradeAsset&) { return true; });
}
UpgradeAssets Upgrades(int type) {
    return UpgradesThat([=](const UpgradeAsset& upgrade) { return upgrade.type == type; });
}

const UpgradeAsset* Upgrade(int type, int index) {
    const auto found = std::ranges::find_if(
        AllUpgrades, [=](const UpgradeAsset& upgrade) { return upgrade.type == type && upgrade.index == index; });
    return found == AllUpgrades.end() ? nullptr : &*found;
}

// ---- Parts that are fitted

static std::vector<UpgradeAttached> Attached(int truck, int type) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    return store->Where<UpgradeAttached>([=](const auto& fitted) { return fitted.truck == truck && fitted.type == type; });
}

// Premium trucks come with the best, others with the stock part.
static const UpgradeAsset& FromTheFactory(int type, const TruckAsset& truck) {
    const UpgradeAssets tiers = Upgrades(type);
    if (tiers.empty()) throw InvalidOperation(fmt::format("There are no parts of type {}", type));
    const auto rank = [&](const UpgradeAsset* tier) {
        return truck.isInApp && !tier->cosmetic ? tier->index : -tier->index;
    };
    return **std::ranges::max_element(tiers, {}, rank);
}

const UpgradeAsset& FindAttachedUpgrade(int type, const TruckAsset& truck) {
    const std::vector<UpgradeAttached> fitted = Attached(truck.oid, type);
    const UpgradeAsset* const upgrade = fitted.empty() ? nullptr : Upgrade(type, fitted.front().index);
    return upgrade ? *upgrade : FromTheFactory(type, truck);
}

UpgradeAssets FindAttachedUpgrades(const TruckAsset& truck) {
    UpgradeAssets fitted;
    for (int type = 0; type < kUpgradeTypes; type++) fitted.push_back(&FindAttachedUpgrade(type, truck));
    return fitted;
}

static void CheckAchievementOwn1000(int truck) {
    if (FindTruckHorsePower(truck) > 1000) ReportAchievement("OWN1000");
}

static bool IsUnlocked(int truck, int type, int index) {
    return ObjectDb()
        ->First<UpgradeUnlocked>(
            [=](const auto& owned) { return owned.truck == truck && owned.type == type && owned.index == index; })
        .has_value();
}

void SetAttachedUpgrade(int truck, int upgrade_type, int index) {
    if (!Opened()) return;
    for (const UpgradeAttached& old : Attached(truck, upgrade_type)) Delete(old);
    std::vector<UpgradeUnlocked> owned;
    if (index != 0 && !IsUnlocked(truck, upgrade_type, index)) owned.emplace_back(truck, upgrade_type, index);
    UpgradeAttached fitted(truck, upgrade_type, index);
    StoreObjects(fitted, owned);
    LiveryStateChanged(truck, kFittedPart << upgrade_type);
    CheckAchievementOwn1000(truck);
}

void AttachFullPowerUpgrades(int truck) {
    for (const UpgradeAsset& upgrade : AllUpgrades)
        if (!upgrade.cosmetic && upgrade.index == 4) SetAttachedUpgrade(truck, upgrade.type, upgrade.index);
}

// ---- What the player owns

void SetUnlockedUpgrade(int truck, const UpgradeAsset& upgrade) {
    StoreObject(UpgradeUnlocked(truck, upgrade.type, upgrade.index));
    LiveryStateChanged(truck, kOwnedParts);
    CheckAchievementOwn1000(truck);
}

// The unlocked parts. Stock tiers that are not among them are added at the end.
template <class F> static UpgradeAssets Unlocked(const TruckAsset& truck, F isWanted) {
    if (truck.isInApp && !truck.isLivery) return Upgrades();
    UpgradeAssets found;
    if (RecordStore* store = ObjectDb())
        for (const UpgradeUnlocked& owned : store->All<UpgradeUnlocked>())
            if (owned.truck == truck.oid && isWanted(owned.type))
                if (const UpgradeAsset* upgrade = Upgrade(owned.type, owned.index)) found.push_back(upgrade);
    for (int type = 0; type < kUpgradeTypes; type++)
        if (const UpgradeAsset* stock = Upgrade(type, 0); stock && isWanted(type) && !std::ranges::count(found, stock))
            found.push_back(stock);
    return found;
}

UpgradeAssets FindUnlockedUpgrades(int type, const TruckAsset& truck) {
    return Unlocked(truck, [=](int other) { return other == type; });
}
UpgradeAssets FindUnlockedUpgrades(const TruckAsset& truck) {
    return Unlocked(truck, [](int) { return true; });
}

// ---- Power

int FindTruckHorsePower(int truck) {
    const TruckAsset* const asset = DatabaseAssets::TryGetTruck(truck);
    if (!asset) throw ArgumentError(fmt::format("There is no truck {}", truck), "truck");
    int horsepower = asset->horsepower;
    if (RecordStore* store = ObjectDb())
        for (const UpgradeAttached& fitted : store->All<UpgradeAttached>())
            if (fitted.truck == truck)
                if (const UpgradeAsset* upgrade = Upgrade(fitted.type, fitted.index)) horsepower += upgrade->horsepower;
    return horsepower;
}

int FindTruckHorsePower(const TruckAsset& truck) {
    try {
        int horsepower = truck.horsepower;
        for (const UpgradeAsset* upgrade : FindAttachedUpgrades(truck)) horsepower += upgrade->horsepower;
        return horsepower;
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
        return kUnknownHorsePower;
    }
}

int FindTruckMaxHorsePower(const TruckAsset* truck) {
    if (!truck) return kUnknownHorsePower;
    int horsepower = truck->horsepower;
    for (int type = 0; type < kUpgradeTypes; type++) {
        const UpgradeAssets tiers = Upgrades(type);
        if (!tiers.empty()) horsepower += (*std::ranges::max_element(tiers, {}, &UpgradeAsset::index))->horsepower;
    }
    return horsepower;
}

int FindTruckMinHorsePower(const TruckAsset& truck) {
    int horsepower = truck.horsepower;
    for (int type = 0; type < kUpgradeTypes; type++)
        if (const UpgradeAsset* stock = Upgrade(type, 0)) horsepower += stock->horsepower;
    return horsepower;
}

}  // namespace game::Database
