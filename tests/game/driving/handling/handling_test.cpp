// Measures how a truck drives, and compares each figure with the wanted range.
#include <fmt/format.h>

#include <cmath>
#include <deque>
#include <functional>

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"
#include "game/data/store/upgrades.h"
#include "game/driving/vehicle/drivetrain.h"
#include "tests/game/driving/handling/test_truck.h"

using namespace engine;

namespace game {
namespace {

struct Handling : TruckTest {
    // Prints the figure, and fails if it is outside of the wanted range.
    static void Expect(std::string_view what, float figure, float least, float most) {
        const bool fits = figure >= least && figure <= most;
        fmt::print("[ figure   ] {:<58} {:7.1f}   wanted {:g} to {:g}{}\n", what, figure, least, most,
                   fits ? "" : "   <<<<");
        EXPECT_TRUE(fits) << what;
    }
};

// Horsepower: the weakest new truck, the stock truck, and one with the best parts.
constexpr float kWeak = 650, kStock = 800, kStrong = 1950;

TEST_F(Handling, Accelerates) {
    for (const auto& [power, least, most] : {std::tuple{kWeak, 3.f, 4.8f}, {kStock, 2.5f, 4.5f}, {kStrong, 2.f, 3.5f}}) {
        TestTruck truck({}, {}, power);
        const double start = Time::Now();
        truck.keys.throttle = 1;
        float up = 0;
        while (truck.Speed() < 100 && Time::Now() - start < 15) Frame(), up = std::max(up, truck.NoseUp());
        Expect(fmt::format("{} hp: seconds from 0 to 100 km/h", power), float(Time::Now() - start), least, most);
        Expect(fmt::format("{} hp: degrees the nose rises", power), up, 0.5f, 45);
        Run(5);
        Expect(fmt::format("{} hp: km/h 5 s later", power), truck.Speed(), 105, 150);
    }
}

TEST_F(Handling, ShiftsUpOnceAndNeverBackAndForth) {
    for (const float power : {kStock, kStrong})
        for (const float speed : {30.f, 45.f, 55.f, 70.f}) {
            TestTruck truck({}, {}, power);
            truck.Accelerate(speed);
            int gear = truck->drivetrain->gear, shifts = 0;
            for (int frame = 0; frame < 600; frame++) {
                truck.Keep(speed), Frame();
                shifts += std::exchange(gear, truck->drivetrain->gear) != gear;
            }
            Expect(fmt::format("{} hp, 10 s at {} km/h: shifts", power, speed), float(shifts), 0, 1);
        }
}

TEST_F(Handling, TopSpeedDiffersByTruck) {
    float before = 0;
    for (const std::string chassis : {"CrunchTime", "BigfootSummit", "Copperhead"}) {
        TestTruck truck({}, {}, kStock, nullptr, chassis);
        truck.keys.throttle = 1;
        Run(12);
        Expect(chassis + ": km/h at most", truck.Speed(), before + 5, 140);
        before = truck.Speed();
    }
}

TEST_F(Handling, BetterEnginesAreFelt) {
    const auto secondsOver100m = [](float power) {
        TestTruck truck({}, {}, power);
        truck.keys.throttle = 1;
        const double start = Time::Now();
        while (truck.Place().z < 100 && Time::Now() - start < 15) Frame();
        return float(Time::Now() - start);
    };
    const float weak = secondsOver100m(kWeak);
    for (const auto& [power, least] : {std::pair{kStock, 4.f}, {1200.f, 12.f}, {kStrong, 18.f}})
        Expect(fmt::format("{} hp: % less time over 100 m than with {}", power, kWeak),
               100 * (1 - secondsOver100m(power) / weak), least, 40);
}

TEST_F(Handling, BrakesAndDives) {
    for (const float speed : {50.f, 100.f}) {
        TestTruck truck({});
        truck.Accelerate(speed);
        float dive = 0;
        const float metres = truck.MetresToAStop(&dive);
        if (speed == 100) Expect("metres from 100 km/h to a stop", metres, 25, 40);
        else Expect("metres from 50 km/h to a stop", metres, 6, 14);
        Expect(fmt::format("degrees of dive from {} km/h", speed), dive, 4, 6);
        Expect(fmt::format("degrees off its heading", speed), std::abs(DeltaAngle(0, truck.Heading())), 0, 8);
    }
}

TEST_F(Handling, ReversesSlowly) {
    TestTruck truck({});
    truck.keys.braking = 1;
    Run(6);
    Expect("km/h in reverse", truck.Speed(), 28, 42);
}

// Holds a key for a certain time, and then releases it.
TEST_F(Handling, LeavesABendWhenTheKeyIsLetGo) {
    for (const float speed : {40.f, 70.f, 100.f}) {
        TestTruck truck({});
        truck.Accelerate(speed);
        const float before = truck.Heading();
        truck.keys.steering = 1;
        for (int frame = 0; frame < 48; frame++) truck.Keep(speed), Frame();
        const float turned = DeltaAngle(before, truck.Heading());
        truck.keys.steering = 0;
        double calm = 0;
        for (int frame = 0; frame < 150; frame++) {
            truck.Keep(speed), Frame();
            if (std::abs(truck->chassis->Spin().y) > 5 * kRadians) calm = frame / 60.0;
        }
        Expect(fmt::format("{} km/h, key held 0.8 s: degrees turned by then", speed), turned, 10, 50);
        Expect(fmt::format("{} km/h, key held 0.8 s: degrees in the end", speed), DeltaAngle(before, truck.Heading()), 15,
               75);
        Expect(fmt::format("{} km/h, key held 0.8 s: seconds until it runs straight", speed), float(calm), 0, 1);
    }
}

TEST_F(Handling, LeansInABend) {
    for (const float speed : {25.f, 50.f, 70.f, 100.f}) {
        TestTruck truck({});
        truck.Accelerate(speed);
        truck.keys.steering = 1;
        float lean = 0, most = 0, turn = 0, way = 0;
        int least = 4;
        for (int frame = 0; frame < 240; frame++) {
            const Vec3 before = truck->chassis->Velocity();
            truck.Keep(speed), Frame();
            most = std::max(most, truck.Tilt()), least = std::min(least, truck.WheelsDown());
            if (frame < 90) continue;
            const Vec3 now = truck->chassis->Velocity();
            lean += truck.Tilt() / 150;
            turn += std::abs(DeltaAngle(std::atan2(before.x, before.z) / kRadians, std::atan2(now.x, now.z) / kRadians));
            way += std::hypot(now.x, now.z) / 60;
        }
        fmt::print("             {} km/h held: {:.0f} km/h, radius {:.0f} m, most tilt {:.0f}, least wheels {}\n", speed,
                   truck.Speed(), way / std::max(turn * kRadians, 0.01f), most, least);
        if (speed >= 50) Expect(fmt::format("{} km/h, key held: degrees of lean", speed), lean, 4, 8);
    }
}

// Drives fast on flat ground, and holds random keys. Most trucks must not roll over.
TEST_F(Handling, TheCarelessRollOver) {
    Random chance(3);
    constexpr int kDrivers = 60;
    int over = 0;
    for (int driver = 0; driver < kDrivers; driver++) {
        TestTruck truck({});
        truck.Accelerate(110);
        float most = 0;
        for (int frame = 0, held = 0; frame < 15 * 60; frame++) {
            if (--held <= 0) {
                held = chance.Range(15, 110);
                const int pedal = chance.Range(0, 4), wheel = chance.Range(0, 3);
                truck.keys.throttle = pedal <= 1, truck.keys.braking = pedal == 2;
                truck.keys.steering = wheel == 0 ? -1.f : wheel == 1 ? 1.f : 0.f;
            }
            Frame(), most = std::max(most, truck.Tilt());
        }
        over += most > 80;
    }
    Expect("% of the careless who roll over within 15 s", 100.f * float(over) / kDrivers, 3, 35);
}

// The driver looks ten times a second, and presses keys 0.2 s later. The task is to reach a lane 1.5 m to the side, and to
// stay on it.
TEST_F(Handling, ALaneIsHeldWithKeys) {
    for (const float speed : {30.f, 50.f, 70.f, 90.f, 200.f}) {
        TestTruck truck({1.5f, 0, 0}, Quat::Euler({0, 3, 0}));
        std::deque<int> fingers(2);
        int key = 0;
        float most = 0;
        for (int frame = 0; frame < 60 * 60 && truck.Place().z < 350; frame++) {
            if (frame % 6 == 0) {
                const Vec3 at = truck.Place(), velocity = truck->chassis->Velocity();
                const float ahead = std::max(12.f, 1.8f * Length(velocity));
                const float wrong = std::atan2(-at.x, ahead) / kRadians - std::atan2(velocity.x, velocity.z) / kRadians -
                                    0.6f * truck->chassis->Spin().y / kRadians;
                const float enough = key ? 1 : 2.5f;  // degrees: a key is released later than it is pressed
                fingers.push_back(frame < 30 || std::abs(wrong) < enough ? 0 : wrong > 0 ? 1 : -1);
                key = fingers.front();
                fingers.pop_front();
            }
            truck.keys.steering = float(key);
            truck.Keep(speed), Frame();
            if (truck.Place().z > 100) most = std::max(most, std::abs(truck.Place().x));
        }
        Expect(fmt::format("{}: most metres off the lane", speed < 200 ? fmt::format("{} km/h", speed) : "full throttle"),
               truck.Place().z < 350 ? 999 : most, 0, 3);
    }
}

TEST_F(Handling, LandsOnItsWheels) {
    for (const float pitch : {-40.f, -20.f, 0.f, 20.f, 40.f})
        for (const float roll : {0.f, 25.f, 50.f}) {
            TestTruck truck({});
            truck->MoveTo({0, 4.5f, 0}, Quat::Euler({pitch, 0, roll}));
            truck.Launch({0, 0, 15});
            Run(4);
            EXPECT_TRUE(truck.OnWheels()) << "pitch " << pitch << ", roll " << roll;
        }
}

// How much of its horizontal speed the truck loses, from the jump until a second after it has landed.
TEST_F(Handling, LandingsCostSpeed) {
    for (const float height : {1.f, 3.f, 6.f}) {
        TestTruck truck({});
        truck->MoveTo({0, height, 0}, {});
        truck.Launch({0, 0, 20});
        const auto ahead = [&] { return truck->chassis->Velocity().z; };
        while (truck.WheelsDown() == 0) Frame();
        const float before = ahead();
        Run(1);
        Expect(fmt::format("% of speed lost in a landing from {} m", height), 100 * (1 - ahead() / before), 0, 5);
    }
}

// Compares the best part of each kind with the stock part. A driver must notice the difference within one run.
TEST_F(Handling, EveryPartIsFelt) {
    using enum UpgradeType;
    Database::Open();
    const TruckAsset& model = *DatabaseAssets::AllTrucks[6];

    const auto secondsOver100m = [&] {
        TestTruck truck({}, {}, 0, &model);
        truck.keys.throttle = 1;
        const double start = Time::Now();
        while (truck.Place().z < 100 && Time::Now() - start < 15) Frame();
        return float(Time::Now() - start);
    };
    const auto speedAfter10s = [&] {
        TestTruck truck({}, {}, 0, &model);
        truck.keys.throttle = 1;
        Run(10);
        return truck.Speed();
    };
    const auto metresToAStop = [&] {
        TestTruck truck({}, {}, 0, &model);
        truck.Accelerate(100);
        return truck.MetresToAStop();
    };
    const auto turnAt70 = [&] {
        TestTruck truck({}, {}, 0, &model);
        truck.Accelerate(70);
        truck.keys.steering = 1;
        for (int frame = 0; frame < 48; frame++) truck.Keep(70), Frame();
        return truck.Heading();
    };
    const auto reboundAfterAFall = [&] {
        TestTruck truck({}, {}, 0, &model);
        const float rest = truck.Place().y;
        truck->MoveTo({0, rest + 2, 0}, {});
        Run(1);
        float highest = 0;
        for (int frame = 0; frame < 180; frame++) Frame(), highest = std::max(highest, truck.Place().y - rest);
        return highest;
    };
    struct Row {
        UpgradeType type;
        std::string_view what;
        std::function<float()> measure;
        float least;  // the least change in percent
    };
    for (const auto& [type, what, measure, least] : {
             Row{Engine, "engine: less time over 100 m", secondsOver100m, 10},
             Row{Intake, "intake: less time over 100 m", secondsOver100m, 4},
             Row{Axle, "axle: less time over 100 m", secondsOver100m, 4},
             Row{Transmission, "gearbox: more speed after 10 s", speedAfter10s, 8},
             Row{Brakes, "brakes: a shorter way from 100 km/h to a stop", metresToAStop, 10},
             Row{Steering, "steering: a wider turn at 70 km/h", turnAt70, 10},
             Row{Suspension, "shocks: less rebound", reboundAfterAFall, 20},
         }) {
        Database::SetAttachedUpgrade(model.oid, int(type), 0);
        const float stock = measure();
        Database::SetAttachedUpgrade(model.oid, int(type), 4);
        Expect(fmt::format("% that the best part gives; {}", what), 100 * std::abs(measure() / stock - 1), least, 60);
        Database::SetAttachedUpgrade(model.oid, int(type), 0);
    }
}

}  // namespace
}  // namespace game
