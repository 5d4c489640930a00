#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/info.h"

namespace game::GameEntities {

enum class UpgradeType { Engine, Intake, Exhaust, Transmission, Suspension, Axle, Brakes, Tyres, Steering };
inline constexpr int kUpgradeTypes = 9;

// Things that the player owns. There may be several records of the same thing.
struct TruckUnlocked : Info {
    int truck = 0;

    explicit TruckUnlocked(int truck = 0) : truck(truck) {}
    std::string UniqueKey() const { return std::to_string(truck); }
    static void Describe(engine::Type<TruckUnlocked>&);
};

struct LevelUnlocked : Info {
    int level = 0;

    explicit LevelUnlocked(int level = 0) : level(level) {}
    std::string UniqueKey() const { return std::to_string(level); }
    static void Describe(engine::Type<LevelUnlocked>&);
};

// The player owns this tier of a part for one truck.
struct UpgradeUnlocked : Info {
    int truck = 0, type = 0, index = 0;

    UpgradeUnlocked() = default;
    UpgradeUnlocked(int truck, int type, int index) : truck(truck), type(type), index(index) {}
    std::string UniqueKey() const;  // truck, type and tier: "12__3_1"
    static void Describe(engine::Type<UpgradeUnlocked>&);
};

// The tier that is fitted: at most one for each truck and type.
struct UpgradeAttached : Info {
    int truck = 0, type = 0, index = 0;

    UpgradeAttached() = default;
    UpgradeAttached(int truck, int type, int index) : truck(truck), type(type), index(index) {}
    std::string UniqueKey() const;  // truck, type and tier: "12_3_1"
    static void Describe(engine::Type<UpgradeAttached>&);
};

// A truck that the player had painted. It was made from a template of the catalogue, and has a copy on the server.
struct LiveryUnlocked : Info {
    static constexpr int kFirst = 2000;

    int truck = 0;        // kFirst and above; no two have the same, whoever owns them
    int templateOID = 0;  // 1001 to 1038
    std::string owner;    // id of the account; empty: nobody was signed in when it was made
    // an id that this machine gives the truck once. By it the server recognises the truck, even if its first upload is
    // repeated. Copies of the truck that other players have share it
    std::string ownId;
    std::string copiedLook;  // a digest of its looks when it was last copied, or was made as a copy
    // the states of its looks in which copies were made, see Lineage::past. The last one is that of copiedLook
    std::vector<std::string> looks;
    std::string truckName;
    std::string eventObjectId;  // the generated event that the livery comes from
    std::string liveryKtx2Url;
    std::string userLiveryTruckId;  // id of the server's copy of the truck
    engine::DateTime rewardSyncedAt;
    std::string moderationStatus, moderationReason;
    // State of the truck for which this machine made the last icon, and for which the server has one
    std::string iconCapturedHash, iconConfirmedHash;

    // `...Changes` goes up with each change. Once the server has it, `...ChangesSent` follows. If they differ, it must be
    // sent.
    int lookChanges = 0, lookChangesSent = 0;    // name, paint, and how it was customised
    int stateChanges = 0, stateChangesSent = 0;  // parts and damage
    int lookUnsent = 0,
        stateUnsent = 0;  // what the server lacks of this: bits of LookPart and TruckStatePart. 0 in older records: all
    // the server's name for the copy of parts and damage that this machine last sent or took over
    std::string stateCopy;

    std::string UniqueKey() const { return std::to_string(truck); }
    static void Describe(engine::Type<LiveryUnlocked>&);
};

struct TruckNameOverride : Info {
    int truckOID = 0;
    std::string displayName;

    std::string UniqueKey() const { return std::to_string(truckOID); }
    static void Describe(engine::Type<TruckNameOverride>&);
};

}  // namespace game::GameEntities
