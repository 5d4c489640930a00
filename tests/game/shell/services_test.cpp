#include <fmt/ranges.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/shell/services/game_config.h"
#include "tests/engine_test.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;

namespace game {

class ServicesTest : public EngineTest {
protected:
    using Map = Parse::Map;

    template <class T> static T Result(Task<T> task) {
        std::optional<T> result;
        const Task<> waiting = [](Task<T> task, std::optional<T>* into) static -> Task<> {
            *into = co_await std::move(task);
        }(std::move(task), &result);
        while (!waiting.Done()) Frame();
        return result.value();
    }

    // Each request waits until the test answers it.
    void PlayBackend() {
        CloudStandIn::Install([this](std::string, Map) {
            return
                [](Promise<Map> answer) static -> Task<Response<Map>> { co_return co_await answer; }(calls_.emplace_back());
        });
    }
    void Answer(std::size_t call, Map answer) {
        calls_.at(call).TrySet(std::move(answer));
        Frame();
    }
    std::vector<Promise<Map>> calls_;
};

TEST_F(ServicesTest, TheServersValuesAreConvertedOrGiveWayToDefaults) {
    EXPECT_TRUE(Result(GameConfig::Initialize())) << "to be offline is no failure";
    EXPECT_FALSE(GameConfig::FeaturesLoaded());
    PlayBackend();
    GameConfig::Initialize().Forget();
    Answer(0, {{"success", true},
               {"config", Map{{"text", "12"}, {"half", 2.5}, {"none", {}}, {"word", "many"}, {"huge", 1e12}}},
               {"features", Map{{"one", 1}, {"loud", "TRUE"}, {"none", {}}, {"word", "maybe"}}}});
    for (const auto& [key, expected] :
         {std::pair{"text", 12}, {"half", 2}, {"none", 0}, {"word", -1}, {"huge", -1}, {"?", -1}})
        EXPECT_EQ(GameConfig::GetInt(key, -1), expected) << key;
    EXPECT_TRUE(GameConfig::IsFeatureEnabled("one", false));
    EXPECT_TRUE(GameConfig::IsFeatureEnabled("loud", false));
    EXPECT_FALSE(GameConfig::IsFeatureEnabled("none", true));
    EXPECT_TRUE(GameConfig::IsFeatureEnabled("word", true));
    EXPECT_EQ(GameConfig::GetString("none", "default"), "default");
    EXPECT_TRUE(Result(GameConfig::Initialize()));
    EXPECT_EQ(calls_.size(), 1u) << "they are fresh";
}

TEST_F(ServicesTest, AnAnswerForTheFormerAccountIsDropped) {
    PlayBackend();
    GameConfig::Initialize().Forget();
    ParseAccountAPI::OnLogin.Raise();
    Answer(1, {{"success", true}, {"features", Map{{"replays", true}}}});
    Answer(0, {{"success", true}, {"features", Map{{"replays", false}}}});
    EXPECT_TRUE(GameConfig::IsFeatureEnabled("replays", false));

    ParseAccountAPI::OnLogout.Raise();
    Answer(2, {{"success", "yes"}, {"features", Map{{"replays", true}}}});
    EXPECT_FALSE(GameConfig::FeaturesLoaded());
}

TEST_F(ServicesTest, SavedGamesAreRealFilesThatStayInTheirFolder) {
    NativePlatform platform;
    const Bytes data{std::byte{1}, std::byte{2}}, picture{std::byte{3}};
    EXPECT_TRUE(Result(platform.GetCloudSaves()).empty());
    EXPECT_FALSE(Result(platform.GetMostRecentSaveTimestamp()));
    EXPECT_TRUE(Result(platform.SaveToCloud(data, picture)));
    for (const char* name : {"../out", "..", "/tmp/out"}) {
        EXPECT_FALSE(Result(platform.SaveToCloud(data, {}, name))) << name;
        EXPECT_FALSE(Result(platform.DeleteCloudSave(name))) << name;
    }
    EXPECT_FALSE(Result(platform.DeleteCloudSave("")));

    const auto saves = Result(platform.GetCloudSaves());
    ASSERT_EQ(saves.size(), 1u);
    EXPECT_TRUE(saves[0].name.starts_with("SAVEGAME_20"));
    EXPECT_EQ(saves[0].thumbnail, picture);
    EXPECT_EQ(CloudSaveUtility::GetSaveDisplayName(saves[0].lastModified), "Today");
    EXPECT_EQ(Result(platform.LoadFromCloud(saves[0].name, "")), data);
    EXPECT_TRUE(Result(platform.DeleteCloudSave(saves[0].name)));
    EXPECT_FALSE(Result(platform.LoadFromCloud(saves[0].name, "")));
}

TEST_F(ServicesTest, ANewModeClosesAllAreasFromTheInside) {
    KrbAnalytics::EnterMode("GameModeMainMenu");
    for (const char* area : {"options", "collection", "options"}) KrbAnalytics::EnterSubArea(area);
    SnagwireRuntime::started = true;
    KrbAnalytics::ExitSubArea("never entered");
    KrbAnalytics::EnterMode("GameModeGarage");
    SnagwireRuntime::started = false;
    std::vector<std::string> told;
    const Json::Map notes = SnagwireRuntime::Notes();
    for (const Json& step : *notes["breadcrumbs"].AsList())
        if (const Json::Map& area = *step.AsMap(); area.GetString("category") == "area")
            told.push_back(Json::ParseObject(area.GetString("data")).GetString("areaAction") + ": " +
                           area.GetString("message"));
    EXPECT_EQ(fmt::format("{}", fmt::join(told, ", ")), "exit: collection, exit: options, exit: main_menu, enter: garage");
}

TEST_F(ServicesTest, MarksOfMemoryDontPushOutWhatThePlayerDid) {
    SnagwireRuntime::started = true;
    Snagwire::Breadcrumb("input", "GARAGE");
    for (int i = 0; i < 500; i++) Snagwire::MemoryMark("truck");
    SnagwireRuntime::started = false;
    const Json::Map notes = SnagwireRuntime::Notes();
    EXPECT_TRUE(std::ranges::any_of(*notes["breadcrumbs"].AsList(),
                                    [](const Json& step) { return step.AsMap()->GetString("message") == "GARAGE"; }));
}

}  // namespace game
