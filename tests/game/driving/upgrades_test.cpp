#include <set>

#include "engine/net/base64.h"
#include "engine/physics/body.h"
#include "engine/physics/joint.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/shell/generator.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

using enum UpgradeType;

class UpgradesTest : public TruckTest {
protected:
    UpgradesTest() {
        for (const Task<> opening = Database::OpenAsync(); !opening.Done();) Frame();
        for (int type = 0; type < kUpgradeTypes; type++) Fit(UpgradeType(type), 0);
    }
    ~UpgradesTest() override { Generator::Trucks::ClearAll(); }

    void Fit(UpgradeType type, int tier) const { Database::SetAttachedUpgrade(asset_.oid, int(type), tier); }

    TruckRoot& Truck(float aside = 0) const {
        TruckRoot& truck = Generator::Trucks::Create("player", asset_, {aside, 1, -1900}, {});
        truck.truckUpgrades->Initialise();
        truck.AddController(std::make_shared<Driver>());
        truck.Initialise(true);
        truck.MoveToGround({aside, 1, -1900}, {});
        truck.SettleOnSprings();
        return truck;
    }

    const TruckAsset& asset_ = *Database::Truck(7);
};

TEST_F(UpgradesTest, MorePowerPullsAwayFaster) {
    TruckRoot& stock = Truck();
    Fit(Engine, 4), Fit(Intake, 4);
    TruckRoot& tuned = Truck(20);
    const float weak = float(asset_.horsepower + 142 + 58), strong = float(asset_.horsepower + 620 + 230);
    EXPECT_FLOAT_EQ(stock.drivetrain->powerMultiplier, weak * 0.0024f);
    EXPECT_FLOAT_EQ(tuned.drivetrain->powerMultiplier, strong * 0.0024f + 0.026f);

    Run(1);
    stock.inputController->throttle = tuned.inputController->throttle = 1;
    Run(3.5);  // in the first seconds, the grip of the tyres limits both trucks
    RecordProperty("stock_kmh", std::to_string(stock.veloKmh));
    RecordProperty("tuned_kmh", std::to_string(tuned.veloKmh));
    EXPECT_GT(tuned.veloKmh, 1.08f * stock.veloKmh);
}

TEST_F(UpgradesTest, GearboxAndAxleRaiseTheTopSpeedByTheirFactors) {
    Fit(Engine, 4), Fit(Intake, 4);
    TruckRoot& stock = Truck();
    Fit(Transmission, 4), Fit(Axle, 4);
    TruckRoot& tuned = Truck(200);
    EXPECT_FLOAT_EQ(tuned.fitted->PartTopSpeedMultiplier(), 1.3f * 1.1f);

    Run(1);
    stock.inputController->throttle = tuned.inputController->throttle = 1;
    Run(35);
    RecordProperty("stock_kmh", std::to_string(stock.veloKmh));
    RecordProperty("tuned_kmh", std::to_string(tuned.veloKmh));
    EXPECT_NEAR(tuned.veloKmh / stock.veloKmh, 1.3f * 1.1f, 0.02f);
}

TEST_F(UpgradesTest, ChangesStartFromStockEachTime) {
    TruckRoot& truck = Truck();
    const float weight = truck.fitted->TotalWeightKg();
    for (const int tier : {2, 4}) {
        for (const UpgradeType type : {Brakes, Steering, Suspension, Axle}) Fit(type, tier);
        const float announced = truck.fitted->EquippedWeightKg();
        EXPECT_FALSE(truck.fitted->RebuildForPart(Brakes));
        EXPECT_TRUE(truck.fitted->RebuildForPart(Suspension));
        EXPECT_TRUE(truck.fitted->RebuildForPart(Axle));
        EXPECT_FLOAT_EQ(truck.fitted->TotalWeightKg(), announced);
    }
    EXPECT_FLOAT_EQ(truck.allWheels[0]->handbrakeFrictionTorque, 1.5f * 4000);
    EXPECT_FLOAT_EQ(truck.allWheels[3]->maxSteeringAngle, 1.2f * -10);
    EXPECT_FLOAT_EQ(truck.fitted->TotalWeightKg(), weight - 0.18f * (750 + 850 + 850));

    truck.rig->RebuildSuspensionJoints();  // a repair does this
    EXPECT_EQ(truck.cFront->Along(Joint::Y).drive, (Drive{1.02f * (truck.cardynamics->springShare * 222720), 12000, 80000}));
}

TEST_F(UpgradesTest, EveryTierLooksDifferent) {
    TruckUpgrades& upgrades = *Truck().truckUpgrades;
    for (const UpgradeType type : {Engine, Intake, Exhaust, Transmission, Suspension, Axle, Tyres}) {
        std::set<const Mesh*> seen;
        for (const UpgradeAsset* tier : Database::Upgrades(int(type))) {
            upgrades.ChangeUpgrade(*tier);
            const auto* filter = upgrades.TryGetMount(type)->loadedObject->Get<MeshFilter>(Where::Below);
            EXPECT_TRUE(seen.insert(filter->SharedMesh()).second) << tier->PartName();
        }
    }
    EXPECT_EQ(upgrades.TryGetMount(Engine)->GetTransform().Children().size(), 1u);
}

TEST_F(UpgradesTest, AWiderTrackMovesThePinsOutFromWhereTheyRest) {
    TruckRoot& truck = Truck();
    const Transform &front = *truck.GetTransform().Find("AxleFront/Pins/ShockFRPin"),
                    &back = *truck.GetTransform().Find("AxleBack/Pins/ShockBRPin");
    const float rest = front.LocalPosition().x;
    truck.fitted->SetAxleTrack(1.5f, 1.5f);
    truck.fitted->SetAxleTrack(1.2f, 1);
    EXPECT_NEAR(front.LocalPosition().x, 1.2f * rest, 0.002f);
    EXPECT_NEAR(back.LocalPosition().x, rest, 0.002f);
}

class Pennant final : public Behaviour, public ISaveableComponentData {
public:
    float height = 1;
    std::vector<int> stripes;

    std::string DataGuid() const override { return "pennant"; }
    void OnDataLoaded() override {
        if (height < 0) throw Error("below the roof");
    }
    static void Describe(Type<Pennant>& t) {
        t.Name("Pennant").Base<Behaviour>();
        t.Field("height", &Pennant::height).With(Saveable{"height"});
        t.Field("stripes", &Pennant::stripes).With(Saveable{"stripes"});
    }
};

TEST_F(UpgradesTest, OnlyPlainValuesOfARewardReachTheTruck) {
    TruckRoot& truck = Truck();
    const Pennant& pennant = truck.GetObject().Add<Pennant>();
    const auto blob = [](float height) {
        return ToBase64(ToBinary(PropertyMaps{{"pennant", {{"height", height}, {"stripes", std::vector{1, 2}}}}}));
    };
    EXPECT_TRUE(truck.fitted->ApplyRewardBlob(blob(2)));
    EXPECT_EQ(pennant.height, 2);
    EXPECT_TRUE(pennant.stripes.empty());
    for (const std::string& bad : {std::string(), std::string("abcde"), std::string("AAAA"), blob(-1)})
        EXPECT_FALSE(truck.fitted->ApplyRewardBlob(bad)) << bad;
}

}  // namespace game
