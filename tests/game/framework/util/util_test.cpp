#include <gtest/gtest.h>

#include "game/framework/util/engine_id.h"
#include "game/framework/util/lint.h"
#include "game/framework/util/time_texts.h"
#include "game/framework/util/vectors.h"
#include "game/framework/util/words.h"

namespace game {
namespace {

using namespace engine;

TEST(EngineId, MachinesKeepTheirNames) {
    EXPECT_EQ(EngineID::ShortIdOf("0123456789abcdef0123456789abcdef"), "AggressivePurpleMoose06");
    EXPECT_EQ(EngineID::ShortIdOf("abcd"), "WildCopperFly50");
    EXPECT_EQ(EngineID::ShortIdOf("abc"), "InvalidShortIdabc");
}

TEST(EngineId, PlayersAreCalledNothingThatInsults) {
    int renamed = 0;
    for (int i = 0; i < 2000; i++) {
        const std::string id = "machine" + std::to_string(i), name = EngineID::PlayerNameOf(id);
        for (const char* insult : {"Monkey", "Racial", "Obscene", "Uppity"}) EXPECT_FALSE(name.contains(insult)) << name;
        renamed += name != EngineID::ShortIdOf(id);
    }
    EXPECT_GT(renamed, 100);
}

TEST(Lint, GoesRound) {
    lint level(1, 3);
    EXPECT_EQ(level.Value(), 0);
    EXPECT_EQ(level.Next(), 1);
    EXPECT_EQ(level.Previous(), 3);
    EXPECT_EQ(level.Next(), 1);
    level.SetValue(9);
    EXPECT_EQ(level.Value(), 3);
}

TEST(TimeTexts, SayHowLongAgo) {
    const struct {
        int days;
        const char *past, *future;
    } cases[] = {{0, "Today", "Today"},
                 {-1, "Yesterday", "Tomorrow"},
                 {6, "6 days ago", "6 days"},
                 {9, "1 week 2 days ago", "1 week 2 days"},
                 {14, "2 weeks ago", "2 weeks"},
                 {365, "1 year ago", "1 year"},
                 {366, "1 year 1 day ago", "1 year 1 day"},
                 {400, "1 year 5 weeks ago", "1 year 5 weeks"}};
    for (const auto& [days, past, future] : cases) {
        EXPECT_EQ(ToRelativeTimeString(days), past);
        EXPECT_EQ(ToRelativeTimeString(days, false), future);
    }
    EXPECT_EQ(ToFileNameString(*DateTime::Parse("2031-05-04T16:20:05Z")), "2031-05-04--16-20-05");
}

TEST(Vectors, TurnAboutAnAxis) {
    EXPECT_FLOAT_EQ(AngleSigned(Vec3::Forward(), Vec3::Right(), Vec3::Up()), 90);
    EXPECT_FLOAT_EQ(AngleSigned(Vec3::Right(), Vec3::Forward(), Vec3::Up()), -90);
    EXPECT_NEAR(SignedAngleProjectedOnAxis({0, 7, 1}, {2, -3, 0}, {0, 5, 0}), 90, 1e-4);
    EXPECT_EQ(SignedAngleProjectedOnAxis({0, 7, 0}, {2, -3, 0}, {0, 5, 0}), 0);
    EXPECT_EQ(FlattenAndNormalize({3, 7, 4}), Vec3(0.6f, 0, 0.8f));
    EXPECT_EQ(FlattenAndNormalize({0, 5, 0}), Vec3());
}

TEST(Words, FilterLists) {
    const auto matches = [](std::string_view text, std::string_view typed) { return MatchesFilter(text, GetWords(typed)); };
    EXPECT_TRUE(matches("Stone Ramp", " RAMP  st "));
    EXPECT_TRUE(matches("Große Rampe", "ROß"));
    EXPECT_FALSE(matches("Stone Ramp", "stone wall"));
    EXPECT_TRUE(matches("Stone Ramp", "  "));
    EXPECT_TRUE(matches("", ""));
    EXPECT_FALSE(matches(" ", "a"));
    EXPECT_EQ(GetWords("two\xC2\xA0words"), (std::vector<std::string>{"two", "words"}));
}

TEST(Words, CannotDoHarm) {
    EXPECT_EQ(EscapeRichText("<b>x</b>"), "‹b›x‹/b›");
    EXPECT_EQ(ReplaceInvalidFileNameChars("../a:b\n"), "..ab");
    EXPECT_EQ(ReplaceInvalidFileNameChars("/home/x", "_"), "_home_x");
}

}  // namespace
}  // namespace game
