#include "game/data/records/unlocks.h"

#include <fmt/format.h>

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

std::string UpgradeUnlocked::UniqueKey() const { return fmt::format("{}__{}_{}", truck, type, index); }
std::string UpgradeAttached::UniqueKey() const { return fmt::format("{}_{}_{}", truck, type, index); }

void TruckUnlocked::Describe(Type<TruckUnlocked>& t) {
    t.Name("GameEntities.TruckUnlocked").Base<Info>();
    t.Field("truck", &TruckUnlocked::truck);
}

void LevelUnlocked::Describe(Type<LevelUnlocked>& t) {
    t.Name("GameEntities.LevelUnlocked").Base<Info>();
    t.Field("level", &LevelUnlocked::level);
}

void UpgradeUnlocked::Describe(Type<UpgradeUnlocked>& t) {
    t.Name("GameEntities.UpgradeUnlocked").Base<Info>();
    t.Field("truck", &UpgradeUnlocked::truck);
    t.Field("type", &UpgradeUnlocked::type);
    t.Field("index", &UpgradeUnlocked::index);
}

void UpgradeAttached::Describe(Type<UpgradeAttached>& t) {
    t.Name("GameEntities.UpgradeAttached").Base<Info>();
    t.Field("truck", &UpgradeAttached::truck);
    t.Field("type", &UpgradeAttached::type);
    t.Field("index", &UpgradeAttached::index);
}

void LiveryUnlocked::Describe(Type<LiveryUnlocked>& t) {
    t.Name("GameEntities.LiveryUnlocked").Base<Info>();
    t.Field("truck", &LiveryUnlocked::truck);
    t.Field("templateOID", &LiveryUnlocked::templateOID);
    t.Field("owner", &LiveryUnlocked::owner);
    t.Field("ownId", &LiveryUnlocked::ownId);
    t.Field("copiedLook", &LiveryUnlocked::copiedLook);
    t.Field("looks", &LiveryUnlocked::looks);
    t.Field("truckName", &LiveryUnlocked::truckName);
    t.Field("eventObjectId", &LiveryUnlocked::eventObjectId);
    t.Field("liveryKtx2Url", &LiveryUnlocked::liveryKtx2Url);
    t.Field("userLiveryTruckId", &LiveryUnlocked::userLiveryTruckId);
    t.Field("rewardSyncedAt", &LiveryUnlocked::rewardSyncedAt);
    t.Field("moderationStatus", &LiveryUnlocked::moderationStatus);
    t.Field("moderationReason", &LiveryUnlocked::moderationReason);
    t.Field("iconCapturedHash", &LiveryUnlocked::iconCapturedHash);
    t.Field("iconConfirmedHash", &LiveryUnlocked::iconConfirmedHash);
    t.Field("lookChanges", &LiveryUnlocked::lookChanges);
    t.Field("lookChangesSent", &LiveryUnlocked::lookChangesSent);
    t.Field("lookUnsent", &LiveryUnlocked::lookUnsent);
    t.Field("stateChanges", &LiveryUnlocked::stateChanges);
    t.Field("stateChangesSent", &LiveryUnlocked::stateChangesSent);
    t.Field("stateUnsent", &LiveryUnlocked::stateUnsent);
    t.Field("stateCopy", &LiveryUnlocked::stateCopy);
}

void TruckNameOverride::Describe(Type<TruckNameOverride>& t) {
    t.Name("GameEntities.TruckNameOverride").Base<Info>();
    t.Field("truckOID", &TruckNameOverride::truckOID);
    t.Field("displayName", &TruckNameOverride::displayName);
}

}  // namespace game::GameEntities
