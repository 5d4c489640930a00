#include "game/data/records/upgrade_asset.h"

#include <algorithm>
#include <array>

namespace game {

std::string_view UpgradeAsset::TitleOf(int type) {
    static constexpr std::array<std::string_view, kUpgradeTypes> kTitles{
        "ENGINE", "INTAKE", "EXHAUST", "TRANSMISSION", "SUSPENSION", "AXLE", "BRAKES", "TYRES", "STEERING"};
    return kTitles.at(type);
}

std::string UpgradeAsset::CategoryName() const { return displayName.empty() ? std::string(TitleOf(type)) : displayName; }

std::string UpgradeAsset::PartName() const {
    if (std::ranges::count(NamedCategories, UpgradeType(type)) && !partName.empty()) return partName;
    return CategoryName() + " " + std::to_string(index + 1);
}

const std::string& UpgradeAsset::PrefabIcon() const {
    return prefabIcon.find_first_not_of(" \t\r\n") == std::string::npos ? prefab : prefabIcon;
}

}  // namespace game
