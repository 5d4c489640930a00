#include "game/run/scripts/local_host.h"

#include <algorithm>

#include "game/data/records/truck_asset.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/mod_system.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

LocalMatchHost::LocalMatchHost()
    : world_([](const SceneObject& object) { return Trucks::Car(&object) != nullptr; }), hud_(*this) {
    Match::host = this;
}

LocalMatchHost::~LocalMatchHost() {
    for (const auto& truck : trucks_) Trucks::LocalSetGravityScale(truck.Get(), 1);
    if (Match::host == this) Match::host = nullptr;
}

TruckList LocalMatchHost::All() const {
    TruckList all;
    for (const auto& truck : trucks_)
        if (truck) all.push_back(truck.Get());
    return all;
}

std::string LocalMatchHost::Name(Truck truck) const {
    const TruckRoot* const car = Trucks::Car(truck);
    if (!car) return "";
    return car->truckInfo ? car->truckInfo->displayName : std::string(car->Name());
}

void LocalMatchHost::WatchForWrecks() {
    for (const Truck truck : All())
        if (!IsWrecked(truck)) wrecked_.erase(truck);
        else if (wrecked_.insert(truck).second) ModSystem::RaiseTruckWrecked(truck);
}

void BuiltInModeHost::Tick() {
    std::erase_if(trucks_, [](const auto& truck) { return !truck; });
    for (const auto& car : Generator::Trucks::Spawned()) {
        if (!car || std::ranges::count(trucks_, Ref(&car->GetObject()))) continue;
        trucks_.emplace_back(&car->GetObject());
        ModSystem::RaiseTruckSpawned(&car->GetObject());
    }
    WatchForWrecks();
    TickHud();
}

}  // namespace game
