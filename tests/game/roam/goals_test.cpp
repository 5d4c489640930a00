#include "game/modes/roam/event_goals.h"

#include "engine/assets/assets.h"
#include "engine/render/lines.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/label.h"
#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

class EventGoalsTest : public EventTable {
protected:
    template <class T> T& Spawn(const char* name, Vec3 at) {
        return *SpawnObjective(Assets::Load<SceneObject>(std::string("Events/") + name), at, {})->Get<T>();
    }
};

TEST_F(EventGoalsTest, AWaypointIsReachedAtAnyHeightAndHasFlagsOnBothSides) {
    auto& goal = Spawn<NetworkEventWaypoint>("NetworkEventWaypoint", {10, 0, 0});
    goal.gateFlag = Assets::Load<SceneObject>("Primitives/Cube");
    goal.Configure(4, 1);
    Frame();
    EXPECT_EQ(goal.GetTransform().Children().size(), 2u);  // ring and beam
    goal.Configure(4, 1, {0, 0, 2});
    Frame(), Frame();
    ASSERT_EQ(goal.GetTransform().Children().size(), 4u);
    EXPECT_EQ(goal.GetTransform().Children()[2]->Position(), Vec3(14, 0, 0));
    EXPECT_EQ(goal.GetTransform().Children()[3]->Position(), Vec3(6, 0, 0));
    EXPECT_EQ(goal.Get<LineRenderer>(Where::Below)->Points()[0], Vec3(4, 0.4f, 0));
    EXPECT_TRUE(goal.Reached({14, 30, 0}));
    EXPECT_FALSE(goal.Reached({14.1f, 0, 0}));
}

TEST_F(EventGoalsTest, ALetterIsGoneUntilItComesBack) {
    auto& letter = Spawn<NetworkEventCollectible>("NetworkEventCollectible", {});
    letter.Configure(CollectibleKind::LetterB, 3);
    Frame();
    const auto& label = *letter.Get<ui::sprite::Label>(Where::Below);
    EXPECT_EQ(label.Text(), "B");
    EXPECT_EQ(letter.LetterBit(), 4);
    EXPECT_TRUE(letter.Touched({0, 3, 0}));
    EXPECT_FALSE(letter.Touched({0, 3.1f, 0}));
    for (const bool there : {false, true}) {
        there ? letter.Respawn() : void(letter.TryCollect());
        Frame();
        EXPECT_EQ(letter.Touched({}), there);
        EXPECT_EQ(label.GetObject().ActiveInHierarchy(), there);
    }
}

TEST_F(EventGoalsTest, WhatIsPutSomewhereLeavesTheTruckThatCarriesIt) {
    auto& flag = Spawn<NetworkEventProp>("NetworkEventProp", {});
    auto& truck = Spawn<NetworkEventWaypoint>("NetworkEventWaypoint", {50, 0, 0});
    flag.carrier = truck.Network()->Id();
    Run(1);
    EXPECT_NEAR(flag.GetTransform().Position().x, 50, 1);
    flag.MoveTo({-20, 0, 0});
    Run(1);
    EXPECT_NEAR(flag.GetTransform().Position().x, -20, 1);
}

}  // namespace
}  // namespace game
