#include <fmt/format.h>

#include "game/data/records/catalogue.h"
#include "game/data/records/database_assets.h"

// Trucks that players have painted: each painted truck is a copy of one of these.
namespace game::DatabaseAssets {
namespace {

struct Row {
    int oid;
    const char *name, *model;  // "livery_" and "chassis_" with the model are the templates
    const char* added;         // the version of the game that added it

    struct {
        const char* chassis = nullptr;  // only set if it has another name than the model
        float at[3] = {0, 0.65f, -0.24f};
        SuspensionFamily suspension = SuspensionFamily::Default;
        const char* logo = "";
        int horsepower = 816;
        bool isInApp = true;
    } more = {};
};

constexpr Row kTemplates[] = {
    {1001,
     "SKULL PANEL VAN",
     "panel_van_skull",
     "4.0.14794",
     {.at = {0, 0.67f, -0.04f}, .suspension = SuspensionFamily::Grim}},
    {1002, "1980 PICKUP", "1980_pickup", "4.0.14794", {.at = {0, 0.65f, -0.32f}, .logo = "logo_bigfoot", .horsepower = 800}},
    {1003, "PANEL VAN", "panel_van", "4.0.14794"},
    {1004, "REPTILE", "reptile", "4.0.14794"},
    {1005, "PICKUP 1", "pickup_1", "4.0.14794"},
    {1006, "PICKUP 2", "pickup_2", "4.0.14794"},
    {1007, "PICKUP 3", "pickup_3", "4.0.14794"},
    {1008, "PICKUP 4", "pickup_4", "4.0.14794"},
    {1009, "VAN", "van", "4.0.14794"},
    {1010, "PICKUP 5", "pickup_5", "4.0.14794"},
    {1011, "TAXI", "taxi", "4.0.14794"},
    {1012, "PICKUP 6", "pickup_6", "4.0.14794"},
    {1013, "1970 PICKUP", "1970_pickup", "4.0.14794"},
    {1014, "PICKUP 7", "pickup_7", "4.0.14794"},
    {1015, "PICKUP 8", "pickup_8", "4.0.14794"},
    {1016, "PICKUP 9", "pickup_9", "4.0.14794"},
    {1017, "PICKUP 10", "pickup_10", "4.0.14794"},
    {1018, "HYBRID REPTILE", "hybrid_reptile", "4.0.14794"},
    {1019, "CAR", "car", "4.0.14794"},
    {1020, "CAR 2", "car_2", "4.0.14794"},
    {1021, "CAR 3", "car_3", "4.0.14794"},
    {1022, "STEELHORN", "steelhorn", "4.0.14794"},
    {1023, "SUV", "suv", "4.0.14794"},
    {1024, "PICKUP 11", "pickup_11", "4.0.14794"},
    {1025, "STING", "sting", "4.0.14794"},
    {1026, "PICKUP 12", "pickup_12", "4.0.15084"},
    {1027, "CAR 4", "car_4", "4.0.15084"},
    {1028, "PICKUP 13", "pickup_13", "4.0.15084"},
    {1029, "CAR 5", "car_5", "4.0.15084"},
    {1030, "CAR 6", "car_6", "3.95", {.isInApp = false}},
    {1031, "TRUCK 1", "truck_1", "4.0.15770"},
    {1032, "TRUCK 2", "truck_2", "4.0.15770"},
    {1033, "TRUCK 3", "truck_3", "4.0.15770"},
    {1036, "SEMI 1", "semi_1", "4.0.15770", {.chassis = "semi_0"}},
    {1037, "SEMI 2", "semi_2", "4.0.15770", {.chassis = "semi_1"}},
    {1038, "SEMI 3", "semi_3", "4.0.15770", {.chassis = "semi_2", .at = {0, 0.38f, -0.72f}}},
};

}  // namespace

void AddLiveryTemplates() {
    for (const Row& row : kTemplates) {
        const auto& more = row.more;
        TruckAsset& truck = AddLivery({
            .oid = row.oid,
            .displayName = row.name,
            .body = fmt::format("livery_{}", row.model),
            .chassis = fmt::format("chassis_{}", more.chassis ? more.chassis : row.model),
            .logo = more.logo,
            .bodyPositionX = more.at[0],
            .bodyPositionY = more.at[1],
            .bodyPositionZ = more.at[2],
            .addedVersion = Version(row.added, "main"),
            .horsepower = more.horsepower,
            .isInApp = more.isInApp,
        });
        SetUpgrades(truck, more.suspension);
    }
}

}  // namespace game::DatabaseAssets
