#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/data/records/upgrade_asset.h"

// What the garage says about parts, as texts in the player's language and units.
namespace game {

class TruckRoot;

std::string GarageText(std::string_view english);  // returns the translated text

struct Delta {
    std::string text;  // a text like "+50 HP"
    bool better;
};
// Compares the tier with the fitted part, if there is one. Nothing: both drive alike.
std::optional<Delta> DeltaText(const UpgradeAsset& tier, const UpgradeAsset* reference);

struct StatRow {
    std::string label, value;
    std::optional<float> bar = {};  // 1: as much as the best part of this kind has
};
std::vector<StatRow> BuildStats(const UpgradeAsset& tier, std::span<const UpgradeAsset* const> ofItsKind);

// The speed at the rev limiter in the highest gear; empty: the truck has no gears
std::string TopSpeedText(const TruckRoot&);
float Condition(float damage);  // returns percent

}  // namespace game
