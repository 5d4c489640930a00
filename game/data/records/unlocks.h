#pragma once

#include <optional>

#include "game/data/records/info.h"

namespace game::GameEntities {

enum class UpgradeType { Engine, Intake, Exhaust, Transmission, Suspension, Axle, Brakes, Tyres, Steering };
inline constexpr int kUpgradeTypes = 9;

// What the player owns. There may be several records of the same thing.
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

// One tier of one part, for one truck.
struct UpgradeUnlocked : Info {
    int truck = 0, type = 0, index = 0;

    UpgradeUnlocked() = default;
    UpgradeUnlocked(int truck, int type, int index) : truck(truck), type(type), index(index) {}
    std::string UniqueKey() const;  // 12__3_1
    static void Describe(engine::Type<UpgradeUnlocked>&);
};

// The tier that is fitted. At most one for each truck and type.
struct UpgradeAttached : Info {
    int truck = 0, type = 0, index = 0;

    UpgradeAttached() = default;
    UpgradeAttached(int truck, int type, int index) : truck(truck), type(type), index(index) {}
    std::string UniqueKey() const;  // 12_3_1
    static void Describe(engine::Type<UpgradeAttached>&);
};

// A truck that the player had painted. It was made from a template of the catalogue, and has a copy on the server.
struct LiveryUnlocked : Info {
    int truck = 0;        // 2000 and above; no two have the same, whoever owns them
    int templateOID = 0;  // 1001 to 1038
    std::string owner;    // id of the account; empty: nobody was signed in when it was made
    std::string ownId;    // given here, once. The server knows the truck by it, however often it is sent for the first time.
                          // Copies for other players have the same one
    std::string copiedLook;  // a digest of what it looked like when a copy was last made of it, or it of another one
    std::string truckName;
    std::string eventObjectId;  // what generated the livery
    std::string liveryKtx2Url;
    std::string userLiveryTruckId;  // of the server's copy
    engine::DateTime rewardSyncedAt;
    std::string moderationStatus, moderationReason;
    std::string iconCapturedHash, iconConfirmedHash;  // of the last icon that was made here, and that the server has

    // Counted up with each change here, and taken over when the server has answered. Where they differ, it lacks something.
    int lookChanges = 0, lookChangesSent = 0;    // name, paint, and how it was customised
    int stateChanges = 0, stateChangesSent = 0;  // parts and damage
    int lookUnsent = 0,
        stateUnsent = 0;    // which of these it lacks: bits of LookPart and TruckStatePart. 0 in older records: all
    std::string stateCopy;  // the server's name for the copy of these that was last sent, or taken, here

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
