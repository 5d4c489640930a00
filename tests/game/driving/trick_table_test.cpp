// Tests every trick with a series of poses: once done correctly, and once almost, which must not count.
#include <functional>

#include "engine/physics/body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/tricks.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

// A bit for each wheel that touches the ground.
enum Down { kNone = 0, kFront = 3, kRearLeft = 4, kLeft = 5, kRearRight = 8, kRear = 12, kAll = 15 };

// The truck's state for a tenth of a second. It is 100 m up, and moves on by a metre each time unless the pose says
// otherwise.
struct Pose {
    int down = kAll;
    Vec3 angles = {}, spin = {};
    float speed = 10;  // along its nose
    float way = 1, rise = 0;
    float pedals = 0;  // positive: throttle and steering; negative: the brake
    bool cyclone = false, lastResort = false;
    float hit = 0;
    bool flies = false;  // it moves to the north, whatever direction its nose points in
};

struct Act {
    std::string name;
    int ticks;
    std::function<Pose(int tick, float amount)> pose;
    float enough, tooLittle;
    int points;
};

// Turns by 45 degrees a tick until it has turned so far, and then flies on.
auto Flip(float way, float speed) {
    return [=](int tick, float degrees) -> Pose {
        const float turned = 45 * float(tick + 1);
        return {.down = kNone,
                .angles = {way * std::min(turned, degrees), 0, 0},
                .spin = {turned <= degrees ? way * 7.9f : 0, 0, 0},
                .speed = speed,
                .flies = true};
    };
}

const Act kActs[] = {
    {"DESTRUCTION", 1, [](int, float hit) -> Pose { return {.hit = hit}; }, 30, 0, 300},
    {"AIR", 6, [](int t, float ticks) -> Pose { return {float(t) < ticks ? kNone : kAll}; }, 6, 2, 500 + 35 * (4 + 5)},
    {"SKY WHEELIE", 8, [](int, float up) -> Pose { return {kNone, {-up, 0, 0}}; }, 50, 38, 1500 + 3 * 7 + 3 * 310},
    {"SLAP WHEELIE", 8, [](int, float up) -> Pose { return {kRear, {-up, 0, 0}}; }, 30, 4, 500 + 5 * 7 + 6},
    {"WHEELIE JUMP", 23,
     [](int t, float wheelie) -> Pose {
         return {t >= 15 ? kNone : float(t) < 15 - wheelie ? kAll : kRear, {-20, 0, 0}};
     },
     15, 6, 500 + 35 * (10 + 100)},
    {"BACK FLIP", 9, Flip(-1, 10), 225, 180, 2 * 50},
    {"REVERSE BACK FLIP", 9, Flip(1, -10), 225, 180, 2 * 50},
    {"DOUBLE BACK FLIP", 19, Flip(-1, 10), 675, 585, 2 * 100},
    {"CYCLONE", 11,
     [](int t, float ticks) -> Pose { return {.angles = {0, 31 * float(t + 1), 0}, .cyclone = float(t) < ticks}; }, 11, 8,
     750 + 100},
    {"LAST RESORT", 3, [](int t, float ticks) -> Pose { return {.lastResort = float(t) < ticks}; }, 3, 1, 750},
    {"DRIFT", 6, [](int, float rate) -> Pose { return {.spin = {0, rate, 0}, .speed = 12}; }, 2, 0.9f, 2 * 2 * 5},
    {"BICYCLE", 8, [](int, float roll) -> Pose { return {kLeft, {0, 0, roll}}; }, 60, 38,
     1500 + 5 * (5 + 6 + 7) + 3 * 10 * 60},
    {"FRONT FLIP", 9, Flip(1, 10), 225, 180, 2 * 250},
    {"DOUBLE FORWARD FLIP", 19, Flip(1, 10), 675, 585, 2 * 500},
    {"CORKSCREW", 10, [](int t, float step) -> Pose { return {kNone, {0, 0, step * float(t + 1)}, {0, 0, 7}}; }, 40, 26,
     2000},
    {"MOONWALK", 8, [](int, float dive) -> Pose { return {kFront, {dive, 0, 0}, {}, -2}; }, 80, 38,
     4 + 5 + 6 + 7 + 4 * (5 * 2 + 2 * 80)},
    {"STOPPIE", 8, [](int, float dive) -> Pose { return {kFront, {dive, 0, 0}}; }, 60, 38, 500 + 12 + 15 + 18},
    {"TRIPLE BACK FLIP", 27, Flip(-1, 10), 1035, 945, 2 * 150},
    {"QUAD BACK FLIP", 35, Flip(-1, 10), 1395, 1305, 2 * 200},
    {"TRIPLE FRONT FLIP", 27, Flip(1, 10), 1035, 945, 2 * 750},
    {"QUAD FRONT FLIP", 35, Flip(1, 10), 1395, 1305, 2 * 1000},
    {"PERFECT SAVE", 6,
     [](int, float roll) -> Pose { return {.down = kLeft, .angles = {0, 0, roll}, .spin = {0, 0, 5}, .pedals = 1}; }, 85, 78,
     3 * (1500 + 25 * 85)},
    {"BIG AIR", 12,
     [](int t, float high) -> Pose { return {.down = t < 11 ? kNone : kAll, .way = 4, .rise = t == 5 ? high : 0}; }, 10, 9,
     2000 + 100 * 10 + 25 * 44},
    {"POGO", 9, [](int t, float beat) -> Pose { return {t % int(beat) ? kNone : kRear, {-40, 0, 0}}; }, 4, 8, 800 + 400},
    {"WALK IT", 10, [](int t, float up) -> Pose { return {t / 3 % 2 ? kRearLeft : kRearRight, {-up, 0, 0}}; }, 35, 28,
     1200 + 600},
    {"TRANSFER", 6, [](int t, float dive) -> Pose { return {t == 3 || t == 4 ? kNone : kAll, {t < 5 ? -15 : dive, 0, 0}}; },
     15, 7, 1800},
    {"REVERSE POPPER", 2,
     [](int t, float up) { return t ? Pose{kRear, {-up, 0, 0}, {-4, 0, 0}} : Pose{.speed = -5, .pedals = -1}; }, 75, 43,
     2500},
    {"FORWARD POPPER", 2, [](int t, float dive) { return t ? Pose{kFront, {dive, 0, 0}, {4, 0, 0}} : Pose{.pedals = -1}; },
     65, 43, 2500},
};

class TrickTable : public TruckTest {
protected:
    struct Outcome {
        int times = 0, points = 0;
    };

    TrickTable() {
        truck_.replayDriven = true;
        truck_.CancelCalls();
    }

    Outcome Perform(int index, float amount, int repeats = 1) {
        TrickMachine machine(truck_, 0.1f);
        machine.Enable();
        Outcome outcome;
        const auto counted = machine.onChangedPhase.Add([&](TruckRoot&, Trick& trick, TrickPhase, TrickPhase to, bool) {
            if (trick.index != index || to != TrickPhase::Activated) return;
            EXPECT_EQ(trick.name, kActs[index].name);
            outcome.times++;
        });
        const auto scored = machine.onTricking.Add([&](TruckRoot&, Trick& trick, float points) {
            if (trick.index == index) outcome.points += int(points);
        });
        for (int round = 0; round < repeats; round++) {
            for (int tick = -12; tick < kActs[index].ticks + 45; tick++)
                Strike(machine, tick >= 0 && tick < kActs[index].ticks ? kActs[index].pose(tick, amount) : Pose());
        }
        return outcome;
    }

    void Strike(TrickMachine& machine, const Pose& pose) {
        Loop::Step(0.1);
        north_ += pose.way;
        truck_.MoveTo({0, 100 + pose.rise, north_}, Quat::Euler(pose.angles));
        const Transform& place = truck_.GetTransform();
        for (Body* body : {truck_.chassis.Get(), truck_.front.Get(), truck_.back.Get()}) {
            body->SetVelocity((pose.flies ? Vec3::Forward() : place.Forward()) * pose.speed);
            body->SetSpin(place.DirectionToWorld(pose.spin));
        }
        const Vec3 angles = place.EulerAngles();
        truck_.xAngle = angles.x, truck_.yAngle = angles.y, truck_.zAngle = angles.z;
        truck_.veloKmh = 3.6f * std::abs(pose.speed);
        truck_.isCyclone = pose.cyclone, truck_.isLastResort = pose.lastResort;
        truck_.inputController->throttle = truck_.inputController->steering = std::max(pose.pedals, 0.f);
        truck_.inputController->braking = std::max(-pose.pedals, 0.f);
        truck_.pedals = *truck_.inputController;
        for (int wheel = 0; wheel < 4; wheel++) truck_.allWheels[wheel]->SetOnGround(pose.down >> wheel & 1);
        truck_.replayDriven = false;  // a replay's tricks were counted when it was driven
        if (pose.hit > 0) machine.damage.Set(machine, pose.hit, 1);
        truck_.replayDriven = true;
        machine.ManualFastUpdate();
        machine.ManualUpdate();
    }

    TruckRoot& truck_ = NewTruck();
    float north_ = 0;
};

TEST_F(TrickTable, EachIsDetectedOnceAndScoredByTheNumbers) {
    ASSERT_EQ(std::size(kActs), truck_.trickController->tricks.size());
    for (int index = 0; const Act& act : kActs) {
        const Outcome outcome = Perform(index++, act.enough);
        EXPECT_EQ(outcome.times, 1) << act.name;
        EXPECT_NEAR(outcome.points, act.points, 1) << act.name;
    }
}

TEST_F(TrickTable, NearMissesAreNone) {
    for (int index = 0; const Act& act : kActs) {
        const Outcome outcome = Perform(index++, act.tooLittle);
        EXPECT_EQ(outcome.times + outcome.points, 0) << act.name;
    }
}

// The longest balancing that is possible in a run, at angles at which the truck looks as if it were lost.
TEST_F(TrickTable, BalancingNeverLosesACombo) {
    const std::pair<const char*, Pose> balanced[] = {
        {"SLAP WHEELIE", {kRear, {-100, 0, 0}}},
        {"BICYCLE", {kLeft, {0, 0, 125}}},
        {"STOPPIE", {kFront, {105, 0, 0}}},
        {"MOONWALK", {kFront, {135, 0, 0}, {}, -2}},
    };
    for (const auto& [name, pose] : balanced) {
        TrickMachine machine(truck_, 0.1f);
        machine.Enable();
        int lost = 0;
        const auto count = machine.onCancel.Add([&] { lost++; });
        for (int tick = 0; tick < 600; tick++) Strike(machine, pose);
        EXPECT_GT(machine.score, 5000) << name;
        const int worth = machine.score * machine.multiplier;
        for (int tick = 0; tick < 40; tick++) Strike(machine, {.speed = 0, .way = 0});
        EXPECT_EQ(lost, 0) << name;
        EXPECT_EQ(machine.total, worth) << name;
    }
}

TEST_F(TrickTable, ATrickThatOutlastsItsComboBeginsTheNextOne) {
    TrickMachine machine(truck_, 0.1f);
    machine.Enable();
    const auto wheelie = [&] {
        for (int tick = 0; tick < 20; tick++) Strike(machine, {kRear, {-40, 0, 0}});
        return machine.score * machine.multiplier;
    };
    EXPECT_GT(wheelie(), 500);
    machine.CancelTrick();
    const int second = wheelie();
    EXPECT_GT(second, 500);
    machine.StickTrick();
    machine.StickTrick();
    EXPECT_EQ(machine.total, second) << "once";
    EXPECT_GT(wheelie(), 500);
}

TEST_F(TrickTable, AComboStaysOpenWhileTheTruckDrivesOn) {
    TrickMachine machine(truck_, 0.1f);
    machine.Enable();
    for (int tick = 0; tick < 20; tick++) Strike(machine, {kRear, {-40, 0, 0}});
    const int worth = machine.score * machine.multiplier;
    for (int tick = 0; tick < 100; tick++) Strike(machine, {.speed = 6});
    EXPECT_EQ(machine.total, 0);
    for (int tick = 0; tick < 10; tick++) Strike(machine, {.speed = 4});
    EXPECT_EQ(machine.total, worth);
}

// Does one trick after the other without a break, as players do to get overtime.
TEST_F(TrickTable, OvertimeLastsAsLongAsItsCombo) {
    TrickMachine machine(truck_, 0.1f);
    machine.Enable();
    int begun = 0, ended = 0;
    const Subscription watch[] = {machine.overtime.Add([&] { begun++; }), machine.endOvertime.Add([&] { ended++; })};
    const auto mix = [&](int seconds) {
        for (int tick = 0; tick < 10 * seconds; tick++)
            Strike(machine, tick / 8 % 2 ? Pose{kLeft, {0, 0, 60}} : Pose{kRear, {-40, 0, 0}});
    };
    for (int tick = 0; tick < 600; tick++) Strike(machine, tick / 10 % 2 ? Pose() : Pose{kRear, {-40, 0, 0}});
    EXPECT_LT(machine.overtimeFuel, 0.1f) << "the same trick again and again earns none";
    mix(5);
    EXPECT_EQ(begun, 0);
    mix(25);
    EXPECT_EQ(begun, 1);
    for (int tick = 0; tick < 300; tick++) Strike(machine, {});
    EXPECT_EQ(ended, 0) << "thirty quiet seconds hardly burn its fuel";
    machine.CancelTrick();
    Strike(machine, {});
    EXPECT_EQ(ended, 1);

    machine.overtimeStays = true;  // set where players take turns
    mix(30);
    EXPECT_EQ(begun, 2);
    machine.CancelTrick();
    mix(1);
    EXPECT_EQ(ended, 1);
    machine.StopOvertime();
    EXPECT_EQ(ended, 2);
}

TEST_F(TrickTable, ASecondBackFlipCountsToo) { EXPECT_EQ(Perform(kBackFlipTrick, 225, 2).times, 2); }

}  // namespace
}  // namespace game
