#include "tests/game/driving/damage/damage_fixture.h"

namespace game {
namespace {

using Id = TruckFailureId;
using Strains = std::vector<std::pair<Id, int>>;  // the damaged system, and the truck's corner where it was reported

struct Spy final : ITruckFailureModule {
    Spy(TruckFailureId id, Strains& told, bool axleStrikes) : id(id), told(told), axleStrikes(axleStrikes) {}
    TruckFailureId Id() const override { return id; }
    void Initialise(DamageController&) override {}
    void OnImpact(const TruckImpact& impact) override {
        if (axleStrikes ? impact.axleStrike : impact.landing) told.emplace_back(id, impact.wheelIndex);
    }
    void ApplyFailure(int) override {}
    std::vector<int> GetLatchedParams() const override { return {}; }
    void ResetState() override {}

    TruckFailureId id;
    Strains& told;
    bool axleStrikes;
};

class SensingTest : public DamageTest {
protected:
    void Listen(bool toAxleStrikes) {
        for (const Id id : {Id::Suspension, Id::LinkRod, Id::ChassisTwist})
            damage_.AddModule(std::make_unique<Spy>(id, told_, toAxleStrikes));
    }
    Strains told_;
};

TEST_F(SensingTest, ALandingStrainsWhatItComesDownOn) {
    constexpr Id kSpring = Id::Suspension, kRod = Id::LinkRod, kFrame = Id::ChassisTwist;
    const struct {
        const char* how;
        Vec3 turn;
        float steering, speed;
        Strains strains;
    } cases[] = {
        {"softly", {}, 0, 5.4f, {}},
        {"flat", {}, 0, 10, {{kSpring, 0}, {kSpring, 1}, {kSpring, 2}, {kSpring, 3}}},
        {"steering", {}, 0.5f, 10, {{kRod, 1}, {kFrame, 1}}},
        {"on its tail", {-30, 0, 1}, 0.5f, 10, {{kRod, 2}, {kRod, 3}, {kFrame, 3}}},
        {"on a side", {1, 0, -15}, 0, 10, {{kSpring, 0}, {kSpring, 2}, {kRod, 0}, {kFrame, 0}}},
    };
    Listen(false);
    for (const auto& [how, turn, steering, speed, strains] : cases) {
        told_.clear();
        truck_.MoveTo({0, 5, 0}, Quat::Euler(turn));
        for (const Ref<Wheel>& wheel : damage_.wheels) wheel->steering = steering;
        damage_.EvaluateLanding(speed);
        EXPECT_EQ(told_, strains) << how;
    }
}

TEST_F(SensingTest, ADropIsJudgedOnceAndItsLoadsAreSampled) {
    Listen(false);
    float heaviest = 0, fastest = 0;
    const Subscription loads = damage_.suspensionLoadSampled.Add([&](const TruckSuspensionLoad& load) {
        heaviest = std::max(heaviest, load.contactLoad);
        fastest = std::max(fastest, load.compressionRate);
    });
    truck_.MoveTo({0, 4, 0}, Quat::Euler({4, 0, 0}));  // its nose rises as it falls
    Run(2);
    EXPECT_EQ(told_.size(), 4);
    EXPECT_GT(heaviest, 2);
    EXPECT_GT(fastest, 3);
}

TEST_F(SensingTest, APostBetweenTheWheelsStrikesTheAxle) {
    Listen(true);
    SceneObject& post = SceneObject::Create("Post");
    post.SetLayer(engine::Layers::Index("Wall"));
    post.GetTransform().SetPosition({0.3f, 0, 4});
    post.Add<BoxCollider>().SetSize({0.2f, 1.4f, 0.2f});
    DriveIntoWall(8);
    ASSERT_GE(told_.size(), 3);
    EXPECT_LT(told_[0].second, 2) << "the front axle";
}

TEST_F(SensingTest, GripFactorsMultiplyAndRepairTakesThemBack) {
    const Wheel& wheel = *damage_.wheels[2];
    const float whole = wheel.gripMaterial;
    damage_.SetGripFactor(Id::TireDeflate, 2, 0.5f);
    damage_.SetGripFactor(Id::OilLeak, 2, 0.8f);
    EXPECT_FLOAT_EQ(wheel.gripMaterial, 0.4f * whole);
    damage_.SetGripFactor(Id::TireDeflate, 2, 1);
    EXPECT_FLOAT_EQ(wheel.gripMaterial, 0.8f * whole);
    damage_.ResetFailures();
    EXPECT_EQ(wheel.gripMaterial, whole);
}

TEST_F(SensingTest, ACollapsedAxleCarriesTheChassisQuietly) {
    Run(1);
    const float height = truck_.GetTransform().Position().y;
    damage_.SetAxleSag(Id::Suspension, 0, 0, 1);
    Run(4);
    EXPECT_LT(Length(truck_.chassis->Velocity()), 0.3f);
    EXPECT_LT(truck_.GetTransform().Position().y, height - 0.1f);
    damage_.ClearAxleSag(Id::Suspension);
    Run(3);
    EXPECT_NEAR(truck_.GetTransform().Position().y, height, 0.03f);
}

}  // namespace
}  // namespace game
