#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "game/modes/roam/events/longest_jump.h"
#include "game/modes/roam/events/raise_the_bar.h"
#include "tests/game/roam/event_table.h"

using namespace engine;

namespace game {
namespace {

// Lets trucks rise and fall over flat ground.
class JumpsTest : public EventTable {
protected:
    static constexpr float kStands = 1;

    JumpsTest() {
        auto& ground = SceneObject::Create("Ground").Add<BoxCollider>();
        ground.SetCentre({0, -1, 0});
        ground.SetSize({1000, 2, 1000});
        Frame();
    }
    void Jump(EventModeBase& mode, int slot, float rise, float length = 0, double seconds = 1) {
        constexpr int kSteps = 20;
        const Vec3 from = trucks[slot].position;
        for (int i = 1; i <= kSteps; i++) {
            const float share = float(i) / kSteps;
            trucks[slot].position = {from.x + length * share, kStands + 4 * rise * share * (1 - share), from.z};
            Play(mode, seconds / kSteps);
        }
        Play(mode, 0.2);
    }
};

TEST_F(JumpsTest, TheHighestJumperHoldsTheBarUntilItSinksBelowAnother) {
    HighestJump2MinMode mode;
    const int a = Join({0, kStands, 0}), b = Join({50, kStands, 0});
    Begin(mode);
    Play(mode, 0.1);
    EXPECT_EQ(HighestJump2MinMode::BarDm(*this), 30);
    Jump(mode, a, 1.9f);
    EXPECT_EQ(At(a).score, 0);  // the movement isn't a jump
    Jump(mode, a, 2.5f);
    EXPECT_EQ(At(a).score, 25);
    EXPECT_FALSE(HighestJump2MinMode::TryGetHolder(*this));
    Jump(mode, a, 5);
    EXPECT_EQ(HighestJump2MinMode::BarDm(*this), 50);
    Jump(mode, b, 5);  // a jump of the same height isn't higher
    EXPECT_TRUE(HighestJump2MinMode::TryGetHolder(*this)->SameAs(At(a)));
    Play(mode, 5);
    EXPECT_LT(HighestJump2MinMode::BarDm(*this), 50);
    EXPECT_GT(At(a).standing, At(b).standing);
    Jump(mode, b, 5);
    EXPECT_TRUE(HighestJump2MinMode::TryGetHolder(*this)->SameAs(At(b)));
    Play(mode, 60);
    EXPECT_EQ(HighestJump2MinMode::BarDm(*this), 25);
    At(b).SetFlag(Flag::Away);
    Play(mode, 0.1);
    EXPECT_FALSE(HighestJump2MinMode::TryGetHolder(*this));
}

TEST_F(JumpsTest, WhoTumblesUpAWallTakesNoBar) {
    HighestJump2MinMode mode;
    const int a = Join({0, kStands, 0});
    Begin(mode);
    Play(mode, 0.1);
    trucks[a].rotation = Quat::AngleAxis(180, Vec3::Forward());
    Jump(mode, a, 6);
    trucks[a].position.y = kStands - 0.5f;  // it lies on its roof
    Play(mode, 0.2);
    trucks[a].rotation = {};
    trucks[a].position.y = kStands;
    Play(mode, 2);
    EXPECT_EQ(At(a).score, 0);
    trucks[a].position.y = kStands - 0.5f;
    Play(mode, 0.2);
    Jump(mode, a, 5);
    EXPECT_EQ(At(a).score, 55) << "a rise counts from the lowest point before it";
}

TEST_F(JumpsTest, AFlipThatIsLandedTakesTheBar) {
    HighestJump2MinMode mode;
    const int a = Join({0, kStands, 0});
    Begin(mode);
    Play(mode, 0.1);
    for (const float height : {3.f, 5.f, 6.f, 4.f, 2.f, kStands - 0.3f, kStands}) {  // the springs give way
        trucks[a].position.y = height;
        trucks[a].rotation = Quat::AngleAxis(height > 4 ? 180 : 0, Vec3::Right());
        trucks[a].velocity = {10, height > kStands && height < 5 ? -8.f : 0, 0};
        Play(mode, 0.1);
    }
    EXPECT_EQ(At(a).score, 0) << "it may still fall over";
    Play(mode, 1);
    EXPECT_EQ(At(a).score, 50);
}

TEST_F(JumpsTest, LandingsInTheBullseyeAndOfWhoIsBehindCountMore) {
    LongestJump2MinMode mode;
    const int a = Join({50, kStands, 0}), b = Join({-40, kStands, 0});
    Begin(mode);
    Play(mode, 0.1);
    Jump(mode, a, 4, 40);
    const int first = At(a).standing;
    EXPECT_NEAR(first, 400, 40);  // the truck takes off and lands above the ground
    EXPECT_EQ(first, At(a).score);
    Jump(mode, b, 4, 40);  // lands in the middle of the target, and has fewer points than the other player
    EXPECT_EQ(At(b).standing, At(b).score * 135 / 100);
    EXPECT_TRUE(LongestJump2MinMode::TryGetMark(*this)->holder.SameAs(At(b)));
}

TEST_F(JumpsTest, WhoIsPlacedAnewInFlightHasNotJumped) {
    LongestJump2MinMode mode;
    const int a = Join({50, kStands, 0});
    Begin(mode);
    Play(mode, 0.1);
    trucks[a].position.y = 5;
    Play(mode, 1);
    EXPECT_TRUE(LongestJump2MinMode::IsAirborne(At(a)));
    MoveTruck(At(a), {120, kStands, 0}, {});
    Play(mode, 0.5);
    EXPECT_FALSE(LongestJump2MinMode::IsAirborne(At(a)));
    EXPECT_EQ(At(a).score, 0);
}

}  // namespace
}  // namespace game
