#pragma once

#include <array>
#include <string>
#include <vector>

#include "game/framework/core/version.h"

namespace game {

// One truck of the catalogue: built in, a template that players have painted, or one of the player's painted trucks.
struct TruckAsset {
    static constexpr int kNotForCash = 2147483647;

    int oid = 0;  // 1 to 129; templates 1001 to 1038; the player's painted trucks from 2000 on
    std::string displayName = {};
    std::string body = {}, chassis = {};  // names of the templates in Body/ and Chassis/
    std::string logo = {};                // may be empty

    // Where the body sits on the chassis. Metres and degrees.
    float bodyPositionX = 0, bodyPositionY = 0, bodyPositionZ = 0;
    float bodyRotationX = 0, bodyRotationY = 0, bodyRotationZ = 0;

    // By type and tier: the name of the part's model in Upgrades/. Empty: the part can't be seen.
    std::array<std::vector<std::string>, 9> upgradePrefab = {};

    Version addedVersion = {};  // the version of the game that added it
    int index = 0;              // its place in the list
    int horsepower = 0;
    int cost = 0;                              // cash
    float difficulty = 0, prevDifficulty = 0;  // how well the AI drives it, now and in the event before

    bool unlocked = false;    // the player has a record of it; refreshed by Database::GetTrucks
    bool isInApp = false;     // premium: everybody may drive it, and it comes with all parts
    bool isLivery = false;    // painted, or made to be
    bool isTemplate = false;  // made to be painted
    bool isFavorite = false;
    bool devOnly = false;    // players don't see this truck
    bool alphaOnly = false;  // a template for alpha testers only
    int importance = 1000;   // for trucks that the main menu features, the least first. Nothing reads it yet

    bool IsNew(const Version& seenVersion) const;
};

}  // namespace game
