#include <set>

#include "engine/physics/body.h"
#include "game/driving/tricks/trick_collision.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

class TricksTest : public TruckTest {
protected:
    // A truck, and a list of its tricks.
    struct Stuntman {
        explicit Stuntman(float x) : truck(NewTruck({x, 0, 0})), machine(*truck.trickController) {
            machine.Enable();
            watch = machine.onTricking.Add([this](TruckRoot&, Trick& trick, float points) {
                if (points > 0) scored.insert(trick.name);
            });
            Run(0.5);
        }

        // Throws the truck into the air so that all its parts turn together. The axes are the truck's, the units m/s and
        // degrees a second. Each body carries its own weight, since otherwise the wheels would pull the truck upright.
        void Throw(float height, Vec3 velocity, Vec3 turning) {
            truck.MoveTo({truck.GetTransform().Position().x, height, 0}, {});
            const Vec3 spin = turning * kRadians, centre = truck.chassis->WorldCentreOfMass();
            for (Body* body : {truck.chassis.Get(), truck.front.Get(), truck.back.Get()}) {
                body->SetVelocity(velocity + Cross(spin, body->WorldCentreOfMass() - centre));
                body->SetSpin(spin);
            }
            for (const Ref<Wheel>& wheel : truck.allWheels) wheel->mass = 0;
            truck.cardynamics->SetEnabled(false);
        }

        TruckRoot& truck;
        TrickMachine& machine;
        std::set<std::string> scored;
        Subscription watch;
    };
};

struct Flight {
    const char* name;
    Vec3 velocity, turning;
    double seconds;
    std::set<std::string> flips;  // all tricks with points, without those that every long flight gets
};

TEST_F(TricksTest, FlipsAreToldApart) {
    const Flight flights[] = {
        {"half a turn", {0, 0, 8}, {-150, 0, 0}, 1.2, {}},
        {"back flip", {0, 0, 8}, {-200, 0, 0}, 1.7, {"BACK FLIP"}},
        {"double back flip", {0, 0, 8}, {-350, 0, 0}, 2.3, {"BACK FLIP", "DOUBLE BACK FLIP"}},
        {"front flip", {0, 0, 12}, {200, 0, 0}, 2.6, {"FRONT FLIP"}},
        {"nose over while flying backwards", {0, 0, -60}, {300, 0, 0}, 1.6, {"REVERSE BACK FLIP"}},
        {"corkscrew", {0, 0, 12}, {0, 0, 330}, 1.7, {"CORKSCREW"}},
        {"flat spin", {0, 0, 12}, {0, 200, 0}, 1.7, {}},
    };
    float x = 0;
    for (const Flight& flight : flights) {
        Stuntman man(x += 40);
        man.Throw(100, flight.velocity, flight.turning);
        Run(flight.seconds);
        for (const char* always : {"AIR", "WHEELIE JUMP", "SKY WHEELIE"}) man.scored.erase(always);
        EXPECT_EQ(man.scored, flight.flips) << flight.name;
    }
}

TEST_F(TricksTest, ABigJumpIsJudgedAtTheLanding) {
    Stuntman man(0);
    man.Throw(1, {0, 26, 26}, {});
    Run(1.5);
    EXPECT_TRUE(man.scored.contains("AIR"));
    EXPECT_FALSE(man.scored.contains("BIG AIR"));
    Run(4);
    EXPECT_TRUE(man.scored.contains("BIG AIR"));
    EXPECT_GT(man.machine.longestJump, 39);
    EXPECT_GT(man.machine.highestJump, 20) << "it landed as high as it had taken off";

    TrickMachine repaired(man.truck, 0.1f);
    repaired.CarryRunFrom(man.machine);
    EXPECT_EQ(repaired.longestJump, man.machine.longestJump);
    EXPECT_EQ(repaired.highestJump, man.machine.highestJump);
}

TEST_F(TricksTest, ARepairedTruckKeepsWhatWasBankedAndLosesTheComboThatRan) {
    Stuntman man(0);
    TrickMachine& machine = man.machine;
    const auto combo = [&](int tricks) {
        for (int i = 0; i < tricks; i++) machine.TrickStarted(*machine.tricks[i], true);
        machine.Tricking(*machine.tricks[0], 100);
    };
    for (const int tricks : {3, 1}) combo(tricks), machine.StickTrick();
    machine.biggestDamage = 70;
    combo(5);
    ASSERT_EQ(machine.bestMultiplier, 5);

    TrickMachine repaired(man.truck, 0.1f);
    repaired.CarryRunFrom(machine);
    EXPECT_EQ(repaired.bestMultiplier, 3);
    EXPECT_EQ(repaired.total, 400);
    EXPECT_EQ(repaired.bestComboScore, 300) << "the later one was worse";
    EXPECT_EQ(repaired.stuckTricks, 2);
    EXPECT_EQ(repaired.biggestDamage, 70);
    EXPECT_EQ(repaired.score, 0);
    repaired.CancelTrick();
    EXPECT_EQ(repaired.bestMultiplier, 3);
}

TEST_F(TricksTest, HelpInOvertimeCostsFuelOnlyWithACombo) {
    Stuntman man(0);
    for (const bool runs : {false, true}) {
        TrickMachine machine(man.truck, 0.1f), repaired(man.truck, 0.1f);
        machine.overtimeFuel = machine.overtimeGained = 1;
        if (runs) machine.Tricking(*machine.tricks[0], 100);
        repaired.CarryRunFrom(machine);  // the wrench
        repaired.CancelTrick();          // every respawn does this
        machine.CancelTrick();
        EXPECT_EQ(machine.overtimeFuel, runs ? 0 : 1);
        EXPECT_EQ(repaired.overtimeFuel, runs ? 0 : 1);
    }
}

TEST_F(TricksTest, WhatIsMeasuredBeforeATrickBeginsCanBeReadWithItsName) {
    Stuntman man(0);
    std::map<std::string, std::string> read;
    const Subscription display =
        man.machine.onTricking.Add([&](TruckRoot&, Trick& trick, float) { read.try_emplace(trick.name, trick.stat); });
    man.machine.damage.Set(man.machine, 12, 1);
    EXPECT_EQ(read["DESTRUCTION"], "12");
    man.Throw(1, {0, 26, 26}, {});
    Run(6);
    EXPECT_GT(std::atoi(read["BIG AIR"].c_str()), 30) << "feet, or metres";
}

TEST_F(TricksTest, OnlyADifferentTrickRaisesTheMultiplierAndNoneCountsAfterTheEnd) {
    Stuntman man(0);
    TrickMachine& machine = man.machine;
    std::vector<int> multipliers;
    for (const int trick : {3, 3, 4, 3}) {
        machine.TrickStarted(*machine.tricks[trick], true);
        multipliers.push_back(machine.multiplier);
    }
    EXPECT_EQ(multipliers, (std::vector{1, 1, 2, 3}));
    machine.Tricking(*machine.tricks[3], 100);
    machine.allowNewTricks = false;
    machine.TrickStarted(*machine.tricks[5], true);
    machine.Tricking(*machine.tricks[5], 100);
    machine.StickTrick();
    EXPECT_EQ(machine.total, 300) << "what was done in time";
    for (int i = 0; i < 3; i++) machine.AddPoints(2'000'000'000);  // a script could do that
    EXPECT_EQ(machine.total, 1'000'000'000);
}

TEST_F(TricksTest, ATruckThatIsPutElsewhereHasNotJumpedThere) {
    Stuntman man(0);
    man.Throw(10, {0, 16, 4}, {});
    Run(0.8);
    man.truck.MoveTo(man.truck.GetTransform().Position() + Vec3{300, 0, 0}, {});
    Run(5);
    EXPECT_TRUE(man.scored.contains("AIR"));
    EXPECT_FALSE(man.scored.contains("BIG AIR")) << "high enough, but not far";
    EXPECT_LT(man.machine.longestJump, 39);
}

TEST_F(TricksTest, AQuietTruckBanksItsCombo) {
    Stuntman man(0);
    TrickMachine& machine = man.machine;
    machine.damage.Set(machine, 10, 1);
    machine.damage.Set(machine, 10, 1);  // the same thing is hit again too soon, so it doesn't count
    machine.damage.Set(machine, 20, 2);
    machine.damage.Set(machine, 9, 3);  // the truck only leans on it
    EXPECT_EQ(machine.score, 300);
    EXPECT_EQ(machine.multiplier, 1);
    Run(3);
    EXPECT_EQ(machine.total, 0);
    Run(1.5);
    EXPECT_EQ(machine.total, 300);
    EXPECT_EQ(machine.score, 0);
    EXPECT_EQ(machine.stuckTricks, 1);
}

TEST_F(TricksTest, ATruckOnItsRoofLosesItsCombo) {
    Stuntman man(0);
    TrickMachine& machine = man.machine;
    machine.damage.Set(machine, 10, 1);
    man.truck.MoveTo({0, 1.6f, 0}, Quat::Euler({0, 0, 180}));
    bool lost = false;
    const Subscription watch = machine.onCancel.Add([&] { lost = true; });
    Run(4.5);
    EXPECT_FALSE(lost);
    EXPECT_EQ(machine.total, 0) << "waiting doesn't land it";
    machine.damage.Set(machine, 10, 2);  // nor does that save it
    Run(1);
    EXPECT_TRUE(lost);
    EXPECT_EQ(machine.score + machine.total, 0);
}

TEST_F(TricksTest, PropsScoreByTheSpeedOfTheHit) {
    struct Case {
        const char* layer;
        bool isReplay, scores;
    };
    for (float z = 0; const auto [layer, isReplay, scores] :
                      {Case{"Debris", false, true}, {"SoftNoDrive", false, false}, {"Debris", true, false}}) {
        Stuntman man(std::exchange(z, z + 50));
        man.truck.replayDriven = isReplay;
        SceneObject& prop = SceneObject::Create("Sign");
        prop.SetLayer(Layers::Index(layer));
        prop.GetTransform().SetPosition(man.truck.GetTransform().Position() + Vec3{0, 1.5f, 0});
        prop.Add<SphereCollider>();
        prop.Add<TrickCollision>().trickMultiplier = 2;
        prop.Add<Body>().SetVelocity({0, -10, 0});
        Run(0.2);
        EXPECT_NEAR(man.machine.score, scores ? 100 * 10 * 2 : 0, scores ? 120 : 0) << layer << isReplay;
    }
}

TEST_F(TricksTest, CrushingCarsScores) {
    Stuntman man(0);
    for (const float z : {12.f, 15.f, 18.f})
        Instantiate(*Assets::Load<SceneObject>("Assets/Scenes/Levels/Props/car_sedan"), {0, 0, z}, Quat::Euler({0, 90, 0}));
    float points = 0;
    const auto link = man.machine.onTricking.Add([&](TruckRoot&, Trick& trick, float more) {
        if (&trick == &man.machine.damage) points += more;
    });
    man.truck.inputController->throttle = 0.6f;
    Run(5);
    RecordProperty("points", std::to_string(points));
    EXPECT_GT(points, 50);
    EXPECT_LT(points, 3000);
}

TEST_F(TricksTest, DifferentTricksRaiseTheMultiplierAndFeedTheFlame) {
    Stuntman man(0);
    man.Throw(100, {0, 0, 12}, {-330, 0, 200});
    Run(2);
    EXPECT_GE(man.machine.multiplier, 2);
    EXPECT_GT(man.machine.overtimeFuel, 0.03f);
}

}  // namespace game
