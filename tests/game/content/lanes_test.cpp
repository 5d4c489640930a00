// A driver with a stock truck races each lane of each arena against the times of the catalogue. Where he fails, the
// message says which `pace` the recipe needs.
#include <fmt/format.h>

#include "content/make/arena/lane.h"
#include "content/make/recipe.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

using make::Lane;

constexpr int kStockTruck = 1002;   // 800 hp
constexpr float kHalfTruck = 1.9f;  // metres: so far beyond the edge, a wheel is still on the lane

// Aims at a point ahead on his side of the lane, and brakes for bends.
class LaneDriver final : public InputBase {
public:
    float along = Lane::kStart, furthestAside = 0;  // metres

    LaneDriver(const Lane& lane, float side) : lane(lane), aside(side * Lane::kTruck) { isBase = blocked = false; }

    Vec3 Point(float metres) const {
        const Lane::Place place = lane.At(metres);
        const Vec2 at = place.at + place.Right() * aside;
        return {at.x, 0, at.y};
    }

    void Press(CarController& truck, Pedals& ofTruck) override {
        const Vec3 here = truck.GetTransform().Position();
        const Lane::Place place = lane.At(along);
        const Vec2 off = Vec2{here.x, here.z} - place.at;
        along += Dot(off, place.forward);
        furthestAside = std::max(furthestAside, std::fabs(Dot(off, place.Right())));

        const Vec3 way = Point(along + 6 + 0.5f * truck.fVelo) - here;
        const float wrong = DeltaAngle(truck.GetTransform().EulerAngles().y, std::atan2(way.x, way.z) / kRadians);
        steering = std::clamp((wrong - 0.15f * truck.chassis->Spin().y / kRadians) / 14, -1.f, 1.f);
        const float spare = SafeSpeed() - truck.fVelo;
        throttle = Clamp01(spare);
        braking = Clamp01(-spare / 4 - 0.25f);
        InputBase::Press(truck, ofTruck);
    }

private:
    float SafeSpeed() const {
        constexpr float kGrip = 8, kBrakes = 4, kFastest = 22;  // m/s², m/s², m/s
        float speed = kFastest;
        for (float ahead = 0; ahead < 50; ahead += 5) {
            const float bend = lane.At(along + ahead).bend, radius = (1 - bend * aside) / (std::fabs(bend) + 1e-4f);
            speed = std::min(speed, std::sqrt(kGrip * std::max(radius, 4.f) + 2 * kBrakes * ahead));
        }
        return speed;
    }

    const Lane& lane;
    float aside;
};

class LanesTest : public EngineTest, public testing::WithParamInterface<int> {
protected:
    LanesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    const LevelAsset& level = DatabaseAssets::LevelByIndex(GetParam());

    Node LaneLine() const {
        const Node recipe = make::ReadRecipe("Assets/Scenes/Levels/" + level.prefab + ".level");
        return *std::ranges::find(recipe.children, "lane", &Node::word);
    }

    void Race(float side) {
        const Node line = LaneLine();
        const Lane lane(line);
        const auto driver = std::make_shared<LaneDriver>(lane, side);
        const Vec3 start = driver->Point(Lane::kStart) + Vec3::Up() * 3;
        const Quat heading = Quat::Look(driver->Point(Lane::kStart + 3) - driver->Point(Lane::kStart));
        CarController& truck = Generator::Trucks::Create("racer", *DatabaseAssets::TryGetTruck(kStockTruck), start, heading);
        truck.Initialise(true);
        truck.MoveToGround(start, heading);
        truck.SettleOnSprings();
        Run(0.5);
        truck.AddController(driver);

        const double green = Time::Now();
        const Vec3 pace = line.Get("pace", Vec3::One());
        float target = 0;
        for (std::size_t gate = 0; gate < 3; gate++) {
            target += level.minSplit[gate];
            while (driver->along < lane.Gates()[gate] && Time::Now() - green < 2 * target) Loop::Step(0.04);
            const float time = float(Time::Now() - green);
            fmt::print("{} side {} gate {}: {:.2f} s for {:.2f}, at most {:.1f} m aside\n", level.prefab, side, gate + 1,
                       time, target, driver->furthestAside);
            EXPECT_NEAR(time, target, 0.1f * target)
                << fmt::format("{}, side {}: gate {} wants a pace near {:.2f}", level.prefab, side, gate + 1,
                               (&pace.x)[gate] * target / time);
        }
        EXPECT_LT(driver->furthestAside, Lane::kWidth / 2 + kHalfTruck) << level.prefab << ": he left the lane";
        Generator::Trucks::Remove(&truck, false);
        Frame();
    }
};

TEST_P(LanesTest, AreDrivenInTheirTimes) {
    const Task<Scene> load = Scenes::Load(level.prefab, LoadMode::Replace);
    while (!load.Done()) Frame();
    for (const float side : {-1.f, 1.f}) Race(side);
}

INSTANTIATE_TEST_SUITE_P(Career, LanesTest, testing::Range(0, 40));

}  // namespace
}  // namespace game
