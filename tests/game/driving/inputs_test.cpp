#include "engine/input/device.h"
#include "engine/physics/body.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/shell/game_mode_base.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

class Inputs : public TruckTest {
protected:
    template <class T, class... A> static T& Hand(TruckRoot& truck, A&&... arguments) {
        const auto driver = std::make_shared<T>(std::forward<A>(arguments)...);
        truck.AddController(driver);
        return *driver;
    }

    // A computer driver that always presses the same.
    struct Stubborn : GameAIStateMachine {
        using GameAIStateMachine::bestProgress_;
        using GameAIStateMachine::GameAIStateMachine;
        Outputs GetOutputs() override { return wanted; }
        Outputs wanted;
    };
    Stubborn& Replace(InputAIStateMachine& racer, TruckRoot& truck) const {
        racer.Initialise(truck, line_, line_, kLength);
        racer.isInit = true;
        racer.aiStateMachine = std::make_unique<Stubborn>(truck, line_, line_, AIDriverTuning::Shipped());
        return static_cast<Stubborn&>(*racer.aiStateMachine);
    }

    static RacingLine& BentLine() {
        auto& bent = SceneObject::Create("Line").Add<RacingLine>();
        for (const Vec2 at : {Vec2{0, 0}, {0, 20}, {0, 40}, {0, 60}, {20, 100}, {80, 140}})
            bent.nodes.push_back({{{at.x, 1, at.y}}});
        bent.RegenerateTrack();
        return bent;
    }
    RacingLine& line_ = BentLine();
    static constexpr float kLength = 176;  // metres
};

TEST_F(Inputs, RespawnsAndGadgetsShareACooldown) {
    struct Mode : IRespawnMode {
        void Respawn() override { respawns++; }
        int respawns = 0;
    } mode;
    TruckRoot& truck = NewTruck();
    truck.truckBody = &SceneObject::Create("Body", &truck.GetTransform()).Add<TruckBody>();
    std::vector<bool> fires;
    const Subscription heard = truck.truckBody->onTruckAction.Add([&](bool on) { fires.push_back(on); });
    auto& player = Hand<InputiPhone>(truck, InputMode::Tap, InputMode::Tap);
    player.Initialise(truck);
    player.gameMode = &mode;
    Run(2.1);
    player.OnRespawn();  // too early, so it has no effect
    player.allowInput = true;
    for (int tap = 0; tap < 2; tap++, Run(0.4)) player.OnRespawn(), player.OnFireAction();
    EXPECT_EQ(mode.respawns, 1);
    EXPECT_TRUE(fires.empty());
    for (int tap = 0; tap < 3; tap++) Run(0.5), player.OnFireAction();
    EXPECT_EQ(fires, (std::vector{true, false}));
}

// With 1,300 HP and the throttle held down, the truck would stay on its rear wheels until it falls over.
TEST_F(Inputs, AStrongTruckOnItsRearWheelsComesDownForWhoSteersOrRaces) {
    for (const bool races : {false, true}) {
        TruckRoot& truck = NewTruck({races ? 100.f : 0.f, 0, 0});
        truck.drivetrain->powerMultiplier = 3.1f;
        auto& player = Hand<InputiPhone>(truck, InputMode::Tap, InputMode::Tap);
        races ? player.Initialise(truck, line_, kLength) : player.Initialise(truck);
        player.allowInput = true;
        truck.MoveTo({races ? 100.f : 0.f, 2.1f, 0}, Quat::Euler({-25, 0, 0}));
        for (Body* body : {truck.chassis.Get(), truck.front.Get(), truck.back.Get()}) body->SetVelocity({0, 0, 9});
        for (auto& wheel : truck.allWheels) wheel->angularVelocity = 9 / wheel->radius;
        player.OnThrottleChanged(1);
        if (!races) player.OnSteerChanged(1);
        Run(2);
        EXPECT_GT(truck.GetTransform().Up().y, 0.8f);
        if (races) continue;
        EXPECT_GT(truck.GetTransform().EulerAngles().y, 20);
        EXPECT_LT(truck.GetTransform().EulerAngles().y, 100);
    }
}

TEST_F(Inputs, KeysThatLieThereForTenSecondsEarnNothingMore) {
    TruckRoot& truck = NewTruck();
    auto& player = Hand<InputiPhone>(truck, InputMode::Tap, InputMode::Tap);
    player.Initialise(truck);
    truck.trickController->Enable();
    Run(12);  // before the start, nobody can drive
    player.allowInput = true;
    const auto counts = [&] { return truck.trickController->allowNewTricks; };
    const auto expectTenSeconds = [&](std::string_view after) {
        Run(9.5);
        EXPECT_TRUE(counts()) << after;
        Run(1);
        EXPECT_FALSE(counts()) << after;
    };
    expectTenSeconds("nothing was touched");  // others' bumpers earn nothing, either
    player.OnThrottleChanged(1);
    expectTenSeconds("throttle");
    player.OnSteerChanged(1);
    expectTenSeconds("throttle and steering");
    player.OnSteerChanged(0);
    Run(9.5);
    truck.MoveTo({0, 20, 0}, {});
    Run(1.5);
    EXPECT_TRUE(counts()) << "the jump began before";
    Run(2);
    EXPECT_FALSE(counts()) << "it has landed";
}

// A throttle that is held while the truck rolls over would throw it on.
TEST_F(Inputs, AfterAFallTheThrottleWaitsForAHand) {
    TruckRoot& truck = NewTruck();
    auto& player = Hand<InputiPhone>(truck, InputMode::Tap, InputMode::Tap);
    player.Initialise(truck);
    player.allowInput = true;
    const auto drives = [&] { return Run(0.1), truck.pedals.throttle > 0; };
    const auto scores = [&] { return truck.trickController->allowNewTricks; };
    const auto fall = [&] {
        player.OnThrottleChanged(1);
        EXPECT_TRUE(drives() && scores());
        truck.MoveTo({0, 3, 0}, Quat::Euler({0, 0, 180}));
        truck.cardynamics->footing = 0;
        EXPECT_FALSE(drives() || scores());
    };
    fall();
    player.OnSteerChanged(1);
    EXPECT_TRUE(drives() && scores()) << "that may bring it back onto its wheels";
    truck.chassis->SetVelocity({0, 0, 8});
    Run(0.04);
    EXPECT_EQ(truck.pedals.throttle, 0) << "it would roll on";
    truck.MoveTo({0, 3, 0}, Quat::Euler({0, 0, 180}));
    truck.chassis->SetVelocity({});
    player.OnSteerChanged(0);
    EXPECT_FALSE(drives() || scores());
    const auto pressAnew = [&] {
        player.OnThrottleChanged(0);
        Run(0.1);
        player.OnThrottleChanged(1);
    };
    pressAnew();
    EXPECT_FALSE(drives() || scores()) << "it still lies";

    const auto landOnWheels = [&] {
        truck.MoveTo({0, 1, 0}, {});
        EXPECT_FALSE(drives()) << "it may still roll on";
        Run(1.2);
        EXPECT_TRUE(drives()) << "it stands, so the key must not seem dead";
        EXPECT_FALSE(scores()) << "no hand has moved";
    };
    landOnWheels();
    pressAnew();
    EXPECT_TRUE(drives() && scores());
    truck.Respawn(false);
    fall();
    landOnWheels();
    player.OnSteerChanged(1);
    EXPECT_TRUE(drives() && scores());
    player.OnSteerChanged(0);

    truck.Respawn(false);
    fall();
    truck.Respawn(false);
    EXPECT_TRUE(drives() && scores()) << "put upright";

    fall();
    landOnWheels();
    Run(3.5);
    EXPECT_TRUE(drives() && scores()) << "it has been steady for long enough";
}

// Each moves by less than a tenth of its range in a physics step.
TEST_F(Inputs, AStickThatSwaysAndATriggerThatBalancesEarnOn) {
    TruckRoot& truck = NewTruck();
    auto& player = Hand<InputiPhone>(truck, InputMode::Tap, InputMode::Tap);
    player.Initialise(truck);
    player.allowInput = true;
    const auto pad = Pad::Add("Test");
    for (const bool steers : {true, false})
        for (double second = 0; second < 14; second += 0.1) {
            const float sway = 0.55f + 0.3f * std::sin(float(second));
            PadState state;
            state.axes[std::size_t(PadAxis::LeftX)] = steers ? sway : 0;
            state.axes[std::size_t(PadAxis::RightTrigger)] = steers ? 1 : sway;
            pad->Queue(state);
            Run(0.1);
            EXPECT_TRUE(truck.trickController->allowNewTricks) << "after " << second << " s";
        }
    EXPECT_GT(player.throttle, 0.2f);
}

// Sounds, the cockpit and the recorder read the pressed controls, and the tyres' grip depends on the steering. All of this
// must work for scripts, too.
TEST_F(Inputs, AScriptDrivesAsADriverDoes) {
    TruckRoot &byDriver = NewTruck(), &byScript = NewTruck({100, 0, 0});
    byDriver.inputController->throttle = 1;
    byDriver.inputController->steering = 0.3f;
    byScript.scriptInput.throttle = 1;
    byScript.scriptInput.steer = 0.3f;
    Run(3);
    EXPECT_EQ(byScript.pedals.throttle, 1);
    EXPECT_GT(byDriver.yAngle, 30);
    EXPECT_NEAR(byScript.yAngle, byDriver.yAngle, 3);
}

TEST_F(Inputs, AScriptHoldsOnlyWhatItNames) {
    TruckRoot& truck = NewTruck();
    truck.inputController->throttle = truck.inputController->steering = 1;
    truck.scriptInput.throttle = 0;
    Run(1);
    EXPECT_LT(truck.veloKmh, 1);
    EXPECT_EQ(truck.steering, 1);
}

TEST_F(Inputs, ARacerWaitsForGreenAndFollowsItsLine) {
    TruckRoot& truck = NewTruck();
    auto& racer = Hand<InputAIStateMachine>(truck);
    racer.Initialise(truck, line_, line_, kLength);
    Run(2);
    EXPECT_LT(truck.veloKmh, 1);
    racer.isInit = true;
    while (racer.trackPercentage < 1 && Time::Now() < 20) Frame();
    EXPECT_LT(Distance(truck.GetTransform().Position(), {80, 0, 140}), 6);
}

TEST_F(Inputs, ARacerBrakesLightlyInPulses) {
    TruckRoot& truck = NewTruck();
    auto& racer = Hand<InputAIStateMachine>(truck);
    Replace(racer, truck).wanted.brake = 0.25f;
    for (int update = 1; update <= 8; update++) {
        racer.ManualAIUpdate(truck);
        EXPECT_EQ(racer.braking, update % 4 == 0);
    }
}

TEST_F(Inputs, ARacerThatStaysStuckIsPutEverFurtherBack) {
    TruckRoot& truck = NewTruck();
    auto& racer = Hand<InputAIStateMachine>(truck);
    Stubborn& driver = Replace(racer, truck);
    driver.wanted.respawn = true;
    driver.bestProgress_ = 41;
    float north = driver.bestProgress_ + 1;
    for (int respawn = 0; respawn < 3; respawn++) {
        racer.ManualAIUpdate(truck);
        EXPECT_LT(truck.GetTransform().Position().z, north);
        EXPECT_GT(truck.allWheels[0]->angularVelocity * truck.allWheels[0]->radius, 5) << "it rolls on";
        north = truck.GetTransform().Position().z - 1;
    }
}

}  // namespace
}  // namespace game
