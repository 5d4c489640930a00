#pragma once

#include <string>
#include <string_view>

#include "game/data/records/unlocks.h"

namespace game {

// One tier of an upgradable part.
struct UpgradeAsset {
    int oid = 0;
    int type = 0;             // an UpgradeType
    int index = 0;            // the tier; 0 is what every truck has
    std::string displayName;  // of the type, in capitals
    std::string partName;
    std::string prefab, prefabIcon;        // names in Upgrades/ and Upgrades/Icons/
    float listScale = 0, listYOffest = 0;  // of the icon in the garage's list

    bool unlocked = false;
    bool cosmetic = false;  // changes nothing but looks
    int cost = 0;
    int horsepower = 0;  // that the part adds to the truck
    int health = 0;
    float wearRate = 0;

    float statMultiplier = 1;  // of the brakes' torque, the steering's angle, or for axles the body's mass
    float topSpeedMultiplier = 1, windOutScale = 1;
    float gearRatio = 0;  // only shown in the garage; driving doesn't use it
    float suspensionSpringScale = 1, suspensionDamper = 0;

    static constexpr UpgradeType NamedCategories[] = {UpgradeType::Engine, UpgradeType::Intake, UpgradeType::Tyres,
                                                      UpgradeType::Axle};  // parts of these types have names of their own
    static std::string_view TitleOf(int type);                             // "SUSPENSION"

    std::string CategoryName() const;  // displayName, or the title
    std::string PartName() const;      // "SMALL BLOCK PRO", or "SUSPENSION 3" for types without names of their own
    const std::string& PrefabIcon() const;
};

}  // namespace game
