#include <gtest/gtest.h>

#include "game/qa/client/game_config.h"

namespace game {
namespace {

TEST(GameConfigTest, OverridesHoldForTheMachinesThatTheyName) {
    const GameConfig::Device device{.gpu = "AMD Radeon 780M", .platform = "Linux", .megabytes = 16'000, .width = 1920};
    const std::pair<const char*, const char*> cases[] = {
        {R"({})", "new"},
        {R"({"gpu":"amd*"})", "new"},
        {R"({"gpu":"*780m"})", "new"},
        {R"({"gpu":"*Radeon*"})", "old"},  // only one star, at the beginning or at the end, has a meaning
        {R"({"platform":"Windows"})", "old"},
        {R"({"systemMemoryMB":{"min":8000,"max":"16000"}})", "new"},
        {R"({"systemMemoryMB":{"max":15999}})", "old"},
        {R"({"systemMemoryMB":{"max":4096.5}})", "new"},  // not a whole number, so it doesn't count as a limit
        {R"({"systemMemoryMB":{"max":"lots"}})", "new"},
        {R"({"systemMemoryMB":{"max":"4096 MB"}})", "new"},
        {R"({"screenSize":{"minWidth":1921}})", "old"},
        {R"({"gpu":"amd*","platform":"Windows"})", "old"},
    };
    for (const auto& [match, expected] : cases) {
        const Json::Map config = Json::ParseObject(std::string(R"({"variables":{"a":"old","b":2},"overrides":[{"match":)") +
                                                   match + R"(,"variables":{"a":"n\u0065w"}}]})");
        EXPECT_EQ(Json(GameConfig::Resolve(config, device)), Json(Json::Map{{"a", expected}, {"b", "2"}})) << match;
    }
}

}  // namespace
}  // namespace game
