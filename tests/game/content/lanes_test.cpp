// The game's own driver races a stock truck down both sides of each arena's lane, in the times of the catalogue. Where he does
// not, the printed `pace` is what the recipe needs.
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "content/make/arena/lane.h"
#include "content/make/recipe.h"
#include "engine/core/time.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

constexpr int kStockTruck = 1002;   // 800 hp
constexpr float kHalfTruck = 1.9f;  // metres: so far beyond the edge, a wheel is still on the lane

class LanesTest : public EngineTest, public testing::WithParamInterface<int> {
protected:
    LanesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    const LevelAsset& level_ = DatabaseAssets::LevelByIndex(GetParam());

    Node ReadLane() const {
        const Node recipe = make::ReadRecipe("Assets/Scenes/Levels/" + level_.prefab + ".level");
        return *std::ranges::find(recipe.children, "lane", &Node::word);
    }
    const Node lane_ = ReadLane();

    struct Result {
        std::array<float, 3> times{};  // seconds to each gate
        float furthestAside = 0;       // metres from the middle of the lane
    };

    Result Race(DragLine& lane, DragLine& other) {
        const Vec3 start = lane.dragStart->Position();
        const Quat heading = lane.dragStart->Rotation();
        TruckRoot& truck = Generator::Trucks::Create("racer", *DatabaseAssets::TryGetTruck(kStockTruck), start, heading);
        truck.Initialise(true);
        truck.Respawn(start, heading, false);
        const auto driver = std::make_shared<InputAIStateMachine>();
        truck.AddController(driver);
        RacingLine& line = *lane.racingLine;
        driver->Initialise(truck, line, *other.racingLine, lane.TrackLength());
        Run(1.5);

        driver->isInit = true;
        const auto green = float(Time::Now());
        CheckpointSetup(line, truck, [](int) {}, green);
        const make::Lane middle(lane_);
        const double placed = truck.respawnTime;
        Result run;
        for (float along = make::Lane::kStart; !line.finished && float(Time::Now()) - green < 2 * level_.MinDragTime();) {
            Run(0.1);
            const Vec3 here = truck.GetTransform().Position();
            const make::Lane::Place place = middle.At(along);
            const Vec2 off = Vec2{here.x, here.z} - place.at;
            along += Dot(off, place.forward);
            run.furthestAside = std::max(run.furthestAside, std::abs(Dot(off, place.Right())));
        }
        EXPECT_TRUE(line.finished) << level_.prefab;
        EXPECT_EQ(truck.respawnTime, placed) << level_.prefab << ": he got lost";
        for (std::size_t gate = 0; gate < 3; gate++)
            run.times[gate] =
                line.finished ? line.nodes[std::size_t(line.splits[gate])].checkpointReachTime - green : kInfinity;
        Generator::Trucks::Remove(&truck, false);
        Frame();
        return run;
    }
};

TEST_P(LanesTest, AreDrivenInTheirTimes) {
    const Task<Scene> load = Generator::Levels::Create(level_.prefab, "GameModeDrag");
    while (!load.Done()) Frame();
    Level& arena = *Level::In(Scenes::Find(level_.prefab));
    arena.Initialise(EventInfoType::Drag, false, true);
    const std::array runs{Race(*arena.player, *arena.competitor), Race(*arena.competitor, *arena.player)};

    for (const Result& run : runs)
        EXPECT_LT(run.furthestAside, make::Lane::kWidth / 2 + kHalfTruck) << level_.prefab << ": he left the lane";
    const Vec3 pace = lane_.Get("pace", Vec3::One());
    float target = 0;
    for (std::size_t gate = 0; gate < 3; gate++) {
        target += level_.minSplit[gate];
        const float left = runs[0].times[gate], right = runs[1].times[gate], time = (left + right) / 2;
        fmt::print("{} gate {}: {:.2f} s and {:.2f} s for {:.2f}, pace {:.3f}\n", level_.prefab, gate + 1, left, right,
                   target, (&pace.x)[gate] * target / time);
        EXPECT_NEAR(time, target, 0.07f * target) << level_.prefab << ": gate " << gate + 1 << " wants another pace";
        EXPECT_NEAR(left, right, 0.15f * target) << level_.prefab << ": one side is faster to gate " << gate + 1;
    }
}

INSTANTIATE_TEST_SUITE_P(Career, LanesTest, testing::Range(0, 40));

}  // namespace
}  // namespace game
