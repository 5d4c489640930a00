#include "game/framework/rendering/skidmarks.h"

#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class SkidmarksTest : public EngineTest {
protected:
    SkidmarksTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static const MeshData& Page(int page) {
        return Find::ByName("/Skidmarks/Page" + std::to_string(page))->Get<MeshFilter>()->SharedMesh()->Data();
    }
    // The visible quads, with the opacity at both ends of each.
    static List<std::pair<int, int>> Shown(Skidmarks& marks) {
        Run(0.1);
        marks.Update();
        List<std::pair<int, int>> shown;
        const MeshData& page = Page(0);
        for (std::size_t i = 0; i < page.indices.size(); i += 6)
            if (const uint32_t corner = page.indices[i]; page.indices[i + 1] != 0)
                shown.push_back({page.colours[corner].a, page.colours[corner + 2].a});
        return shown;
    }

    bool Lay(Skidmarks& marks, Vec3 place, Vec3 normal = Vec3::Up()) {
        const bool begins = last_ == -1;
        return marks.AddSkidMark({.pos = place,
                                  .normal = normal,
                                  .axle = {1, 0, 0},
                                  .width = 1,
                                  .diameter = 1.5f,
                                  .intensity = 1,
                                  .fadeIn = begins},
                                 last_, before_);
    }

    int last_ = -1, before_ = -1;  // the indices of the strip's last points
};

TEST_F(SkidmarksTest, AStripFadesInAndEndsSoftly) {
    Skidmarks marks(600);
    EXPECT_EQ(Page(0).points.size(), 2048u);
    EXPECT_EQ(Page(1).points.size(), 352u);  // 88 marks
    for (int i = 0; i < 6; i++) EXPECT_TRUE(Lay(marks, {0, 0, 0.5f * float(i)}));
    const List<std::pair<int, int>> expected{{0, 71}, {71, 142}, {142, 213}, {213, 255}, {255, 0}};
    EXPECT_EQ(Shown(marks), expected);
}

TEST_F(SkidmarksTest, OnlyNeighboursOnTheSameSlopeAreJoined) {
    Skidmarks marks(100);
    EXPECT_TRUE(Lay(marks, {}));
    EXPECT_FALSE(Lay(marks, {0, 0, 0.1f}));
    EXPECT_TRUE(Lay(marks, {0, 0, 1.6f}));              // too far from the last point, so a new strip starts
    EXPECT_TRUE(Lay(marks, {0, 0.5f, 2}, {0, 0, -1}));  // the ground has become a wall
    EXPECT_TRUE(Shown(marks).empty());
    EXPECT_TRUE(Lay(marks, {0, 1, 2}, {0, 0, -1}));
    EXPECT_EQ(Shown(marks).size(), 1u);
    marks.Clear();
    EXPECT_TRUE(Shown(marks).empty());
}

TEST_F(SkidmarksTest, TheRingGoesRoundForEver) {
    Skidmarks marks(40);
    for (int i = 0; i < 200; i++) Lay(marks, {0, 0, 0.5f * float(i)});
    EXPECT_LE(Shown(marks).size(), 40u);
    EXPECT_LT(last_, 40);
}

TEST_F(SkidmarksTest, HardGroundTakesOnlyWhatIsSeen) {
    Skidmarks marks(40);
    Skidmarks::WheelContact contact{.normal = Vec3::Up(),
                                    .axle = {1, 0, 0},
                                    .width = 1,
                                    .diameter = 1.5f,
                                    .lateralSlide = 0.9f + 0.4f * 2.2f,
                                    .hardGround = true,
                                    .carriedLoad = 0.05f};
    last_ = 3;
    marks.LayWheelMark(contact, last_, before_);
    EXPECT_EQ(last_, -1);
    contact.lateralSlide = 3;
    marks.LayWheelMark(contact, last_, before_);
    EXPECT_EQ(last_, 0);
}

TEST_F(SkidmarksTest, HueIsBrightAndPale) {
    EXPECT_EQ(Skidmarks::MarkHue(Colour::Black()), Colour::White());
    const Colour red = Skidmarks::MarkHue({0.5f, 0, 0});
    EXPECT_NEAR(red.r, 0.7196f, 0.0001f);
    EXPECT_NEAR(red.g, 0.1196f, 0.0001f);
}

}  // namespace game
