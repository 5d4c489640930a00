#include "game/replay/ghost/ghost_options.h"

#include "game/online/levels/published_level.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {

using GhostOptions = ScriptedBackendTest;

TEST_F(GhostOptions, OfferAGhostOnlyWhenSomebodyHasLeftARun) {
    const auto rows = [](const std::string& json) { return Says(R"({"result":[)" + json + "]}"); };
    const std::tuple<std::string, WebReply, std::string, bool> cases[] = {
        {"broken", Refuses(141), "Ghost unavailable", false},
        {"empty", rows(""), "Ghost: no top replay yet", false},
        {"played",
         rows(R"({"__type":"Object","className":"Leaderboards","objectId":"b","replayUrl":"https://files.test/b"})"),
         "Ghost: ", true},
    };
    auto& options = SceneObject::Create("Options").Add<GhostModeOptions>();
    for (const auto& [id, reply, text, offered] : cases) {
        const auto level = std::make_shared<PublishedLevel>();
        level->SetId(id);
        replies_ = {reply};
        options.Show(*level, "FREESTYLE");
        RunUntil([&] { return !options.rival.contains("checking"); });
        EXPECT_TRUE(options.rival.starts_with(text)) << options.rival;
        EXPECT_EQ(options.available, offered) << id;
    }
    EXPECT_EQ(GhostModeOptions::BoardMode("FREESTYLE"), "Freestyle");
}

}  // namespace game
