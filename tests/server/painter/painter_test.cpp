#include <gtest/gtest.h>

#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "server/painter/job.h"
#include "server/painter/prompt.h"
#include "server/painter/region.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game::painter {
namespace {

class PainterTest : public EngineTest {
protected:
    PainterTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static std::string Names(const std::vector<Wanted>& list) {
        std::string names;
        for (const Wanted& one : list) names += (names.empty() ? "" : " ") + one.what;
        return names;
    }
};

TEST_F(PainterTest, FindsInWordsWhatItCanPaint) {
    struct Case {
        std::string prompt, type;
        std::size_t grounds;
        std::string patterns, emblems, lettering, number;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"a black truck with green flames and a white skull", "design", 1, "flames", "skull", "", ""},
             {"blue with a gold lion", "design", 1, "", "lion", "", ""},
             {"Blue and white racing stripes, number 43", "design", 1, "stripes", "", "", "43"},
             {"two tigers", "design", 0, "pelt", "tiger", "", ""},
             {"\"MAD COW\" in red", "design", 1, "", "", "MAD COW", ""},
             {"EAT MY DUST", "text", 0, "", "", "EAT MY DUST", ""},
             {"etwas ganz anderes", "design", 0, "", "", "", ""}}) {
        const Wish wish = ReadPrompt(c.prompt, c.type);
        EXPECT_EQ(wish.ground.size(), c.grounds) << c.prompt;
        EXPECT_EQ(Names(wish.patterns), c.patterns) << c.prompt;
        EXPECT_EQ(Names(wish.emblems), c.emblems) << c.prompt;
        EXPECT_EQ(wish.lettering, c.lettering);
        EXPECT_EQ(wish.number, c.number);
        EXPECT_TRUE(wish.theme);
    }
}

TEST_F(PainterTest, EqualWordsGiveEqualPicturesAndChangesStayWhereTheyWereMarked) {
    const Job job{.kind = "livery", .prompt = "ice and lightning", .body = "livery_pickup_1"};
    const Image first = Paint(job);
    EXPECT_EQ(Paint(job).bytes, first.bytes);
    Job other = job;
    other.seed = 2;
    EXPECT_NE(Paint(other).bytes, first.bytes);

    Job change = job;
    change.prompt = "a red heart";
    change.action = "edit";
    change.from = folder_ / "before.png";
    change.strokes = {{.points = {{0.2f, 0.55f}, {0.25f, 0.55f}}, .radius = 0.04f, .type = "draw"}};
    Files::Replace(change.from, WritePng(first));
    for (const char* action : {"edit", "remove", "regen"}) {
        change.action = action;
        const Image after = Paint(change);
        const std::vector<float> mask = MarkedBy(change.strokes, first.width, first.height, nullptr);
        std::size_t inside = 0, outside = 0;
        for (std::size_t i = 0; i < mask.size(); i++)
            if (!std::equal(&after.bytes[i * 4], &after.bytes[i * 4] + 4, &first.bytes[i * 4]))
                (mask[i] > 0 ? inside : outside)++;
        EXPECT_EQ(outside, 0u) << action;
        EXPECT_GT(inside, 1000u) << action;
    }
}

TEST_F(PainterTest, CreativityAndThePlaceOfTheNameChangeTheDesign) {
    Job job{.kind = "livery", .prompt = "a blue truck", .name = "Howler", .body = "livery_pickup_1", .creativity = 0};
    const Image consistent = Paint(job);
    job.seed = 2;
    EXPECT_EQ(Paint(job).bytes, consistent.bytes) << "a consistent painter doesn't care for the seed";
    job.place = "on the roof";
    EXPECT_NE(Paint(job).bytes, consistent.bytes);
}

TEST_F(PainterTest, RefusesWhatItCannotPaint) {
    for (const Job& job :
         {Job{.kind = "livery", .body = "../../etc/passwd"}, Job{.kind = "livery", .body = "livery_nobody"},
          Job{.kind = "song"}, Job{.kind = "flag", .width = 100'000}, Job{.kind = "flag", .from = "/nowhere.png"}})
        EXPECT_THROW(Paint(job), engine::Error) << job.kind << job.body;
}

}  // namespace
}  // namespace game::painter
