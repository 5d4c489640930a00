#include "engine/core/time.h"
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

// Two opponents of the career race each other in an arena.
class CareerLanes : public EngineTest, public testing::WithParamInterface<int> {
protected:
    CareerLanes() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    struct Racer {
        Racer(DragLine& lane, DragLine& other, const Level& level, const LevelAsset& asset)
            : line(*lane.racingLine),
              truck(Generator::Trucks::Create("racer", *DatabaseAssets::AllTrucks[6], lane.dragStart->Position(),
                                              lane.dragStart->Rotation())) {
            truck.Initialise(false, &asset, level.powerMultiplier);
            truck.Respawn(lane.dragStart->Position(), lane.dragStart->Rotation(), false);
            truck.AddController(driver);
            driver->Initialise(truck, line, *other.racingLine, lane.TrackLength());
        }
        void Go() {
            driver->isInit = true;
            started = float(Time::Now());
            CheckpointSetup(
                line, truck,
                [this](int) {
                    if (line.finished) driver->OnCompleteRace();
                },
                started);
        }
        float Seconds() const { return line.nodes[std::size_t(line.splits.back())].checkpointReachTime - started; }

        RacingLine& line;
        TruckRoot& truck;
        const std::shared_ptr<InputAIStateMachine> driver = std::make_shared<InputAIStateMachine>();
        float started = 0;
    };
};

TEST_P(CareerLanes, BothFinishInAboutTheTimeOfTheCatalogue) {
    const LevelAsset& asset = DatabaseAssets::AllLevels[std::size_t(GetParam() - 1)];
    const Task<Scene> load = Generator::Levels::Create(asset.prefab, "GameModeDrag");
    while (!load.Done()) Frame();
    Level& level = *Level::In(Scenes::Find(asset.prefab));
    level.Initialise(EventInfoType::Drag, false, true);

    level.ShowLineup(std::span(DatabaseAssets::AllTrucks).first(GetParam() == 28 ? 11 : 0));  // there the row is on the lane

    Racer racers[] = {{*level.player, *level.competitor, level, asset}, {*level.competitor, *level.player, level, asset}};
    Run(1.5);
    for (Racer& racer : racers) racer.Go();
    for (int second = 0; second < 60 && !(racers[0].line.finished && racers[1].line.finished); second++) Run(1);
    for (const Racer& racer : racers) {
        ASSERT_TRUE(racer.line.finished);
        EXPECT_LT(racer.Seconds(), 2 * asset.MinDragTime());
    }
}

INSTANTIATE_TEST_SUITE_P(Arenas, CareerLanes, testing::Range(1, 41), testing::PrintToStringParamName());

}  // namespace game
