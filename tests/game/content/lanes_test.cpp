// The game's own driver races a stock truck down both lanes of each arena. The better run takes the times of the catalogue:
// in the other he may have respawned. Where it does not, the message says which `pace` the recipe needs.
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "content/make/recipe.h"
#include "engine/core/time.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/objects/level.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

constexpr int kStockTruck = 1002;  // 800 hp

class LanesTest : public EngineTest, public testing::WithParamInterface<int> {
protected:
    LanesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    const LevelAsset& level_ = DatabaseAssets::LevelByIndex(GetParam());

    Vec3 Pace() const {
        const Node recipe = make::ReadRecipe("Assets/Scenes/Levels/" + level_.prefab + ".level");
        return std::ranges::find(recipe.children, "lane", &Node::word)->Get("pace", Vec3::One());
    }

    // Seconds to each gate.
    std::array<float, 3> Race(DragLine& lane, DragLine& other) {
        const Vec3 start = lane.dragStart->Position();
        const Quat heading = lane.dragStart->Rotation();
        CarController& truck = Generator::Trucks::Create("racer", *DatabaseAssets::TryGetTruck(kStockTruck), start, heading);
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
        while (!line.finished && float(Time::Now()) - green < 2 * level_.MinDragTime()) Run(0.1);
        EXPECT_TRUE(line.finished) << level_.prefab;
        std::array<float, 3> times{};
        for (std::size_t gate = 0; gate < 3; gate++)
            times[gate] = line.finished ? line.nodes[std::size_t(line.splits[gate])].checkpointReachTime - green : kInfinity;
        Generator::Trucks::Remove(&truck, false);
        Frame();
        return times;
    }
};

TEST_P(LanesTest, AreDrivenInTheirTimes) {
    const Task<Scene> load = Generator::Levels::Create(level_.prefab, "GameModeDrag");
    while (!load.Done()) Frame();
    Level& arena = *Level::In(Scenes::Find(level_.prefab));
    arena.Initialise(EventInfoType::Drag, false, true);
    const std::array runs{Race(*arena.player, *arena.competitor), Race(*arena.competitor, *arena.player)};

    const Vec3 pace = Pace();
    float target = 0;
    for (std::size_t gate = 0; gate < 3; gate++) {
        target += level_.minSplit[gate];
        const float time = std::min(runs[0][gate], runs[1][gate]);
        fmt::print("{} gate {}: {:.2f} s for {:.2f}\n", level_.prefab, gate + 1, time, target);
        EXPECT_NEAR(time, target, 0.1f * target)
            << fmt::format("{}: gate {} wants a pace near {:.2f}", level_.prefab, gate + 1, (&pace.x)[gate] * target / time);
    }
}

INSTANTIATE_TEST_SUITE_P(Career, LanesTest, testing::Range(0, 40));

}  // namespace
}  // namespace game
