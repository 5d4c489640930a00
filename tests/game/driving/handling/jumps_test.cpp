// Measures jumps in the game's arenas: with random keys, and by a driver who knows what the pedals do in the air.
#include <fmt/format.h>

#include <cmath>
#include <map>
#include <ranges>

#include "content/make/recipe.h"
#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/scene/scenes.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/tricks/tricks.h"
#include "tests/engine_test.h"
#include "tests/game/driving/handling/test_truck.h"

using namespace engine;

namespace game {
namespace {

struct Jump {
    std::string form;
    Vec3 at, ahead;
    float half;  // half of the jump's length in metres
};

std::vector<Jump> JumpsOf(const std::string& level) {
    const std::map<std::string, float> forms{{"kicker", 5}, {"table", 16}, {"pyramid", 10},
                                             {"mound", 8},  {"wall", 6},   {"flip", 4.5f}};
    std::vector<Jump> jumps;
    for (const Node& line : make::ReadRecipe("Assets/Scenes/Levels/" + level + ".level").children) {
        const auto form = forms.find(line.word);
        if (form == forms.end()) continue;
        const Vec2 at = line.At<Vec2>(0);
        const float turn = line.Get("turn", 0.f) * kRadians;
        jumps.push_back({line.word,
                         {at.x, 0, at.y},
                         {std::sin(turn), 0, std::cos(turn)},
                         line.Get("size", Vec2{0, 2 * form->second}).y / 2});
    }
    return jumps;
}

struct Outcome {
    float turned = 0;  // degrees by which it has pitched during the flight; positive: nose up
    float high = 0, air = 0;
    bool landed = false;
    std::vector<std::string> tricks;
};

struct Jumps : EngineTest, testing::WithParamInterface<int> {
    Jumps() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        const Task<Scene> load = Scenes::Load(level, LoadMode::Replace);
        while (!load.Done()) Frame();
    }
    const std::string level = fmt::format("level_{:02}", GetParam());

    // Drives over the jump with so many km/h. During the flight, `fly` presses the keys.
    Outcome Go(const Jump& jump, float speed, float aside, const std::function<void(TestTruck&, const Outcome&)>& fly) {
        const Vec3 right{jump.ahead.z, 0, -jump.ahead.x};
        TestTruck truck(jump.at - jump.ahead * (jump.half + 16) + right * aside + Vec3::Up() * 4, Quat::Look(jump.ahead));
        truck.Launch(jump.ahead * (speed / 3.6f));
        TrickMachine& tricks = *truck->trickController;
        tricks.Enable();
        Outcome outcome;
        const auto watch = tricks.onChangedPhase.Add([&](TruckRoot&, Trick& trick, TrickPhase, TrickPhase to, bool) {
            if (to == TrickPhase::Activated) outcome.tricks.push_back(trick.name);
        });
        bool flown = false;
        float turned = 0, air = 0;
        const float ground = truck.Place().y;
        int since = 0;  // frames since it has landed
        for (int frame = 0; frame < 9 * 60 && since < 100; frame++) {
            const bool up = truck.WheelsDown() == 0;
            if (outcome.air > 0.4f && (truck.WheelsDown() > 1 || truck.Tilt() > 80) && (truck.Place().y < ground + 4))
                since++;
            flown |= up && frame > 10;
            if (since > 0) truck.keys.throttle = truck.keys.braking = truck.keys.steering = 0;
            else if (flown) fly(truck, outcome);
            else truck.Keep(speed + 3);
            Frame();
            outcome.high = std::max(outcome.high, truck.Place().y - ground);
            turned = up ? turned - truck->GetTransform().DirectionToLocal(truck->chassis->Spin()).x / 60 / kRadians : 0;
            air = up ? air + 1 / 60.f : 0;
            outcome.air = std::max(air, outcome.air);
            if (std::abs(turned) > std::abs(outcome.turned)) outcome.turned = turned;
        }
        outcome.landed = truck.OnWheels();
        return outcome;
    }
};

TEST_P(Jumps, WithRandomKeys) {
    Random chance(7);
    std::map<std::string, int> tricks;
    std::map<std::string, Vec3> forms;
    int flips = 0, runs = 0, landed = 0;
    for (const Jump& jump : JumpsOf(level))
        for (int run = 0; run < 4; run++) {
            int hold = 0;
            const Outcome o =
                Go(jump, chance.Range(35.f, 110.f), chance.Range(-2.5f, 2.5f), [&](TestTruck& truck, const Outcome&) {
                    if (--hold > 0) return;
                    hold = chance.Range(15, 70);
                    const int pedal = chance.Range(0, 4), wheel = chance.Range(0, 4);
                    truck.keys.throttle = pedal <= 1, truck.keys.braking = pedal == 2;
                    truck.keys.steering = wheel == 0 ? -1.f : wheel == 1 ? 1.f : 0.f;
                });
            runs++, landed += o.landed;
            flips += std::ranges::any_of(o.tricks, [](const std::string& name) { return name.contains("FLIP"); });
            forms[jump.form] += {1, float(std::abs(o.turned) > 220), o.high};
            for (const std::string& name : o.tricks) tricks[name]++;
        }
    fmt::print("[ figure   ] {}: {} jumps, {} flips, wanted every tenth; {} end on their wheels;", level, runs, flips,
               landed);
    for (const auto& [form, n] : forms) fmt::print(" {} {:.0f}/{:.0f} {:.1f} m", form, n.y, n.x, n.z / n.x);
    fmt::print("; ");
    for (const auto& [name, times] : tricks) fmt::print(" {} {},", name, times);
    fmt::print("\n");
    EXPECT_GE(10 * flips, runs) << "every tenth jump flips";
}

// An experienced driver. On plain jumps he keeps the nose slightly up. On a ramp for flips he holds the throttle until the
// truck has almost turned over.
struct Sense {
    bool flip;
    float turned = 0;

    void operator()(TestTruck& truck, const Outcome&) {
        const float rate = -truck->GetTransform().DirectionToLocal(truck->chassis->Spin()).x / kRadians;
        turned += rate / 60;
        const bool whole = !flip || turned > 180;
        const float fall = truck->chassis->Velocity().y;
        const float left = std::max((fall + std::sqrt(std::max(fall * fall + 20 * truck.Place().y, 0.f))) / 10, 0.1f);
        const float wanted = flip ? 360 - 25 : 5;
        const float end = (flip ? turned + 25 : truck.NoseUp()) + rate * std::min(left, 1.2f);
        truck.keys.throttle = truck.WheelsDown() > 1 || !whole || end < wanted - 8;
        truck.keys.braking = truck.WheelsDown() == 0 && whole && end > wanted + 12;
        if (truck.keys.braking > 0) truck.keys.throttle = 0;
    }
};

TEST_P(Jumps, WithSense) {
    std::map<std::string, int> tricks;
    std::map<std::string, Vec3> forms;
    int runs = 0, landed = 0, flips = 0, over = 0, tried = 0;
    for (const Jump& jump : JumpsOf(level)) {
        const bool flip = jump.form == "flip";
        const int drives = flip ? 9 : 3;  // so many that no single flip decides
        for (int run = 0; run < drives; run++) {
            const float speed = 45 + 30 * float(run) / float(drives - 1);
            const Outcome o = Go(jump, speed, 0, Sense{flip});
            const bool flipped = flip && o.turned > 220;
            runs++, landed += o.landed, tried += flip, over += flipped, flips += flipped && o.landed;
            forms[jump.form] += {1, float(o.landed), o.high};
            for (const std::string& name : o.tricks) tricks[name]++;
        }
    }
    fmt::print(
        "[ figure   ] {}: {} jumps, {} end on their wheels; at ramps for flips, {} of {} turn over and {} of them stand;",
        level, runs, landed, over, tried, flips);
    for (const auto& [form, n] : forms) fmt::print(" {} {:.0f}/{:.0f} {:.1f} m", form, n.y, n.x, n.z / n.x);
    fmt::print("; ");
    for (const auto& [name, times] : tricks) fmt::print(" {} {},", name, times);
    fmt::print("\n");
    // Some ramps stand where nobody can turn over, but most throw every truck
    EXPECT_GE(3 * over, tried) << "a ramp for flips throws a truck that arrives straight";
    EXPECT_GE(2.5f * float(flips), over) << "who knows the pedals stands a flip";
}

INSTANTIATE_TEST_SUITE_P(Arenas, Jumps, testing::Range(1, 41, 3));

// Ramps that were built for flips, with the right speed.
struct FlipRamps : Jumps {};
TEST_P(FlipRamps, ThePedalsDecide) {
    int runs = 0, stood = 0, idle = 0;
    for (const Jump& jump : JumpsOf(level) | std::views::filter([](const Jump& one) { return one.form == "flip"; }))
        for (int run = -2; run <= 2; run++, runs++) {
            const float speed = 55 + float(run), aside = 0.2f * float(run);
            const Outcome flip = Go(jump, speed, aside, Sense{true});
            stood += flip.turned > 220 && flip.landed;
            const Outcome none = Go(jump, speed, aside,
                                    [](TestTruck& truck, const Outcome&) { truck.keys.throttle = truck.keys.braking = 0; });
            idle += std::abs(none.turned) > 220;
        }
    fmt::print("[ figure   ] {} of {} back flips stand, wanted 8 of 10; {} turn over with no pedal, wanted 0\n", stood, runs,
               idle);
    EXPECT_GE(10 * stood, 8 * runs);
    EXPECT_EQ(idle, 0);
}
INSTANTIATE_TEST_SUITE_P(Arena, FlipRamps, testing::Values(10));

}  // namespace
}  // namespace game
