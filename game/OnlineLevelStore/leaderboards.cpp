#include "game/OnlineLevelStore/leaderboards.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "game/OnlineServices/Parse/account.h"
#include "game/OnlineServices/Parse/cloud_functions.h"
#include "game/OnlineServices/Parse/request/command_runner.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace KRB::OnlineLevelStore {
namespace {

constexpr double kTimeoutSeconds = 30;

const StartupHook hook{Startup::Earliest, [] { Parse::Register<Leaderboards>("Leaderboards"); }};

std::string RaceTime(int ms) {
    const std::string seconds = fmt::format("{:02}.{:03}", ms / 1000 % 60, ms % 1000);
    return ms < 60'000 ? seconds : fmt::format("{:02}:{}", ms / 60'000 % 60, seconds);
}

Parse::Data IdOf(const std::shared_ptr<PublishedLevel>& level) { return level ? Parse::Data(level->Id()) : Parse::Data(); }

Task<Response<Parse::Map>> Post(std::string function, Parse::Map parameters, CloudFuncOptions options) {
    return ParseUtil::CallCloudFunc<Parse::Map>(std::move(function), std::move(parameters),
                                                CancelSource({}, kTimeoutSeconds).Token(), options,
                                                {.timeout = kTimeoutSeconds});
}

// Those that show the player's progress; the pages of completed leagues stay.
void ClearLevelGroupListCache() {
    ParseUtil::ClearLocalCache([](const CachedParseCommand& call) {
        return call.uri.ends_with("GetLevelGroups") ||
               (call.uri.ends_with("GetMyLevelGroups") && call.data["bucket"].Text() == "active");
    });
}

LevelCompletionResult ReadCompletion(const Parse::Map& answer) {
    LevelCompletionResult result;
    result.TotalCleared = Conversion::AsNumber(answer["totalCleared"]).Int();
    result.BestTime = Conversion::AsNumber(answer["bestTime"]).Int();
    result.UnlockedNext = answer["unlockedNext"].Bool();
    if (const auto cleared = answer["newlyCleared"].To<Parse::Map>()) {
        result.NewlyCleared.emplace();
        for (const auto& [objective, isCleared] : *cleared) result.NewlyCleared->emplace(objective, isCleared.Bool());
    }
    return result;
}

}  // namespace

bool Leaderboards::IsTimeBased(std::string_view mode) {
    return mode == "Drag" || mode == "Pointtopoint" || mode == "Floorislava";
}

std::string Leaderboards::DisplayScore() const {
    return IsTimeBased(GameMode()) ? RaceTime(LevelScore())
                                   : FormatNumber(LevelScore(), "#,##0.##", Language::FormattingCulture());
}

Task<Response<std::vector<std::string>>> Leaderboards::PostCommunityLevelScore(std::shared_ptr<PublishedLevel> level,
                                                                               int score, int horsepower, int truckOID,
                                                                               std::string gamemode, std::string liveryId,
                                                                               int bestCombo, CloudFuncOptions options) {
    Parse::Map parameters{{"level", IdOf(level)}, {"horsepower", horsepower}, {"truckoid", truckOID},
                          {"gamemode", gamemode}, {"levelScore", score},      {"appVersion", Application::Info().version}};
    if (!liveryId.empty()) parameters.Set("liveryId", liveryId);
    if (bestCombo > 0) parameters.Set("bestCombo", bestCombo);
    const auto answer = co_await Post("PostCommunityLevelScore_v8", std::move(parameters), options);
    if (!answer.Success()) co_return answer.Typeless();

    if (level) ClearUserLeaderboardCache(level->Id(), gamemode);
    std::vector<std::string> boards;
    for (const Parse::Data& board : answer.Value()["replayBoards"].List())
        if (board.GetKind() == Parse::Data::Kind::Text) boards.push_back(board.Text());
    co_return boards;
}

Task<Response<LevelCompletionResult>> Leaderboards::PostLevelCompletion(
    std::string levelGroupId, std::shared_ptr<PublishedLevel> level, int levelIndex, std::map<std::string, bool> objectives,
    int bestTime, int horsepower, int truckoid, std::string gamemode, std::string liveryId) {
    if (!ParseAccountAPI::User()) co_return LevelCompletionResult();
    Parse::Map reached;
    for (const auto& [objective, isReached] : objectives) reached.Set(objective, isReached);
    Parse::Map parameters{{"levelGroupId", levelGroupId}, {"levelId", IdOf(level)}, {"levelIndex", levelIndex},
                          {"objectives", reached},        {"bestTime", bestTime},   {"horsepower", horsepower},
                          {"truckoid", truckoid},         {"gamemode", gamemode}};
    if (!liveryId.empty()) parameters.Set("liveryId", liveryId);
    const auto answer = co_await Post("PostLevelCompletion_v2", std::move(parameters), {});
    if (answer.Success()) ClearLevelGroupListCache();
    co_return answer.Cast(ReadCompletion);
}

void Leaderboards::ClearUserLeaderboardCache(std::string_view levelId, std::string_view gamemode) {
    ParseUtil::ClearLocalCache([&](const CachedParseCommand& call) {
        return call.uri.ends_with("GetLevelUserLeaderboardData_v2") && call.data["levelId"] == Parse::Data(levelId) &&
               call.data["gamemode"] == Parse::Data(gamemode);
    });
}

}  // namespace KRB::OnlineLevelStore
