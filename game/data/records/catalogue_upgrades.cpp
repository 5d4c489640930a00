#include <fmt/format.h>

#include "game/data/records/catalogue.h"
#include "game/data/records/database_assets.h"

// The parts that trucks can be fitted with, and what these look like on each kind of truck.
namespace game::DatabaseAssets {
namespace {

using Names = std::vector<std::string>;

const Names kNotSeen(5);
const Names kIntakes{"intake_0", "intake_2", "intake_3", "intake_1",
                     "intake_4"};  // stronger ones last, whatever their names
const Names kAxles{"", "axle01", "axle06", "axle03", "axle05"};

Names Tiers(int count, std::string_view before, std::string_view after = "") {
    Names names;
    for (int tier = 0; tier < count; tier++) names.push_back(fmt::format("{}{}{}", before, tier, after));
    return names;
}

Names SuspensionOf(SuspensionFamily family) {
    switch (family) {
        case SuspensionFamily::Short: return Tiers(5, "star_suspension_");
        case SuspensionFamily::OldSchool: return Tiers(5, "old_suspension_");
        case SuspensionFamily::Lil: return Tiers(5, "LIL_suspension_");
        case SuspensionFamily::Grim: return Tiers(5, "suspension_", "_grim");
        case SuspensionFamily::Default: break;
    }
    return Tiers(5, "suspension_");
}

// ---- What the garage sells. The tier is the place in the table.

struct Part {
    const char* name;
    int cost, horsepower, health;
    float wear;
    float iconScale = 0.63f, iconOffset = 0.01f;
};
constexpr Part kEngines[] = {
    {"SMALL BLOCK STOCK", 0, 142, 620, 9.2f, 0.68f, 0},   {"BIG BLOCK STOCK", 51500, 193, 730, 7.9f, 0.82f, 0},
    {"SMALL BLOCK PRO", 82400, 329, 850, 6.7f, 0.69f, 0}, {"BIG BLOCK PRO", 113300, 458, 990, 5.4f, 0.83f, 4},
    {"BIG BLOCK MOD", 113300, 620, 1150, 4.2f, 0.86f, 4},
};
constexpr Part kIntakeParts[] = {
    {"VELOCITY STACKS", 0, 58, 600, 9.5f, 0.8f, 0.08f}, {"INJECTOR HAT", 37600, 97, 700, 8.2f, 0.63f, 0.05f},
    {"HIGH-RISE SCOOP", 54000, 141, 760, 7.3f},         {"DUAL-INLET SCOOP", 63345, 167, 820, 6.5f, 0.78f, 0.08f},
    {"HIGH-FLOW SCOOP", 63345, 230, 950, 5.2f},
};

struct Look {
    const char* name;
    int cost;
    const char* mesh = "";  // only used for tyres
};
constexpr Look kExhausts[] = {
    {"STOCK HEADERS", 0},          {"SHORTY STACKS", 12400}, {"ZOOMIE STACKS", 18500},    {"RAKED TIPS", 22660},
    {"UPSWEPT COLLECTORS", 22660}, {"CLASSIC STUBS", 14800}, {"SWEEP-BACK PIPES", 26400}, {"CURVED COLLECTOR", 28900},
    {"VINTAGE STUBS", 16200},      {"STUBBY QUADS", 13600},  {"BONE CLAWS", 30000},
};
constexpr Look kTyres[] = {{"STOCK", 0}, {"SQUARE", 24000, "square"}, {"SQUARE DEEP", 32000, "deep"}};

struct Shock {
    const char* name;
    int cost, health;
    float wear, springScale, damper;
};
constexpr Shock kShocks[] = {
    {"STOCK SHOCKS", 0, 580, 9.4f, 1, 0},
    {"TWIN-TUBE SHOCKS", 14400, 690, 8.1f, 0.94f, 2500},
    {"COILOVER SHOCKS", 22600, 810, 6.9f, 1.1f, 4500},
    {"BYPASS SHOCKS", 35020, 950, 5.6f, 0.85f, 9000},
    {"TRIPLE BYPASS", 35020, 1120, 4.4f, 1.02f, 12000},
};

struct Gearbox {
    const char* name;
    int cost, health;
    float wear, topSpeed, iconOffset;
};
constexpr Gearbox kGearboxes[] = {
    {"STOCK TRANS", 0, 600, 9, 1, 0.01f},
    {"SHIFT KIT TRANS", 33500, 710, 7.7f, 1.07f, 0.02f},
    {"RACE TRANS", 64300, 840, 6.5f, 1.14f, 0.04f},
    {"TURBO 400", 87550, 980, 5.2f, 1.22f, 0.04f},
    {"PLANETARY DRIVE", 87550, 1140, 4.1f, 1.3f, 0.04f},
};

// Parts that show only in how the truck drives.
struct StatPart {
    const char* name;
    int cost, health;
    float wear, stat, topSpeed = 1, windOut = 1, gearRatio = 0;
};
constexpr StatPart kAxleParts[] = {
    {"STOCK AXLE", 0, 600, 9, 1, 1, 1, 5.38f},
    {"HEAVY-DUTY AXLE", 21500, 720, 7.6f, 0.96f, 1.02f, 1.15f, 5.13f},
    {"FORGED AXLE", 34800, 840, 6.4f, 0.92f, 1.05f, 1.3f, 4.88f},
    {"CHROMOLY AXLE", 52000, 980, 5.1f, 0.87f, 1.07f, 1.5f, 4.56f},
    {"RACE SPOOL AXLE", 68000, 1150, 4, 0.82f, 1.1f, 1.75f, 4.1f},
};
constexpr StatPart kBrakes[] = {
    {"STOCK DRUMS", 0, 580, 9.2f, 1},
    {"VENTED DISCS", 18400, 690, 7.9f, 1.12f},
    {"SLOTTED DISCS", 29600, 810, 6.7f, 1.25f},
    {"SIX-POT CALIPERS", 44200, 950, 5.4f, 1.38f},
    {"CARBON-CERAMIC", 61000, 1100, 4.2f, 1.5f},
};
constexpr StatPart kSteering[] = {
    {"STOCK BOX", 0, 570, 9.1f, 1},           {"QUICK RATIO", 15200, 680, 7.8f, 1.05f},
    {"HYDRO ASSIST", 25900, 800, 6.6f, 1.1f}, {"DUAL RAM", 38700, 940, 5.3f, 1.15f},
    {"FULL HYDRO", 54500, 1090, 4.1f, 1.2f},
};

// ---- From the tables to the list

// Adds the next tier of this type.
UpgradeAsset& Add(UpgradeType type, const char* name, int cost) {
    const bool isFirst = AllUpgrades.empty() || AllUpgrades.back().type != int(type);
    const int tier = isFirst ? 0 : AllUpgrades.back().index + 1;
    UpgradeAsset& part = AllUpgrades.emplace_back();
    part.oid = int(AllUpgrades.size());
    part.type = int(type);
    part.index = tier;
    part.displayName = UpgradeAsset::TitleOf(part.type);
    part.partName = name;
    part.cost = cost;
    part.unlocked = tier == 0;
    part.listScale = 0.63f;
    part.listYOffest = 0.01f;
    return part;
}

// "engine_2" is the part, "engine_icon_2" its icon.
void SetVisual(UpgradeAsset& part, std::string_view prefab) {
    const std::size_t number = prefab.rfind('_');
    part.prefab = prefab;
    part.prefabIcon = fmt::format("{}_icon{}", prefab.substr(0, number), prefab.substr(number));
}

void SetWear(UpgradeAsset& part, int health, float wear) {
    part.health = health;
    part.wearRate = wear;
}

void AddPowerParts(UpgradeType type, std::span<const Part> rows, const Names& visuals) {
    for (const auto& row : rows) {
        UpgradeAsset& part = Add(type, row.name, row.cost);
        SetVisual(part, visuals[part.index]);
        SetWear(part, row.health, row.wear);
        part.horsepower = row.horsepower;
        part.listScale = row.iconScale;
        part.listYOffest = row.iconOffset;
    }
}

void AddExhausts() {
    for (const auto& row : kExhausts) {
        UpgradeAsset& part = Add(UpgradeType::Exhaust, row.name, row.cost);
        SetVisual(part, fmt::format("exhaust_{}", part.index));
        part.cosmetic = true;
    }
}

void AddShocks() {
    for (const auto& row : kShocks) {
        UpgradeAsset& part = Add(UpgradeType::Suspension, row.name, row.cost);
        SetVisual(part, fmt::format("suspension_{}", part.index));
        SetWear(part, row.health, row.wear);
        part.suspensionSpringScale = row.springScale;
        part.suspensionDamper = row.damper;
        part.listScale = 1;
    }
}

void AddGearboxes() {
    for (const auto& row : kGearboxes) {
        UpgradeAsset& part = Add(UpgradeType::Transmission, row.name, row.cost);
        SetVisual(part, fmt::format("transmission_{}", part.index));
        SetWear(part, row.health, row.wear);
        part.topSpeedMultiplier = row.topSpeed;
        part.listScale = 1;
        part.listYOffest = row.iconOffset;
    }
}

// {} in the icon's name stands for the tier
void AddStatParts(UpgradeType type, std::span<const StatPart> rows, std::string_view icon) {
    for (const auto& row : rows) {
        UpgradeAsset& part = Add(type, row.name, row.cost);
        part.prefabIcon = fmt::vformat(icon, fmt::make_format_args(part.index));
        SetWear(part, row.health, row.wear);
        part.statMultiplier = row.stat;
        part.topSpeedMultiplier = row.topSpeed;
        part.windOutScale = row.windOut;
        part.gearRatio = row.gearRatio;
    }
}

void AddTyres() {
    for (const auto& row : kTyres) {
        UpgradeAsset& part = Add(UpgradeType::Tyres, row.name, row.cost);
        part.prefab = row.mesh;
        part.prefabIcon = fmt::format("tyres_icon_{}", part.index);
        part.cosmetic = true;
    }
}

}  // namespace

void SetUpgrades(TruckAsset& truck, SuspensionFamily suspension) {
    const bool showsAxles = suspension != SuspensionFamily::OldSchool;
    truck.upgradePrefab = {Tiers(5, "engine_"),
                           kIntakes,
                           Tiers(11, "exhaust_"),
                           Tiers(5, "transmission_"),
                           SuspensionOf(suspension),
                           showsAxles ? kAxles : kNotSeen,
                           kNotSeen /* brakes */,
                           Names(3) /* tyres: looks of the wheel itself */,
                           kNotSeen /* steering */};
}

void AddUpgrades() {
    AddPowerParts(UpgradeType::Engine, kEngines, Tiers(5, "engine_"));
    AddPowerParts(UpgradeType::Intake, kIntakeParts, kIntakes);
    AddExhausts();
    AddShocks();
    AddGearboxes();
    AddStatParts(UpgradeType::Axle, kAxleParts, "axle_icon_{}");
    AddStatParts(UpgradeType::Brakes, kBrakes, "brakes_icon");
    AddTyres();
    AddStatParts(UpgradeType::Steering, kSteering, "steering_icon");
}

}  // namespace game::DatabaseAssets
