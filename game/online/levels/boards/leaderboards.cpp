#include "game/online/levels/boards/leaderboards.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/time_texts.h"
#include "game/online/backend/account.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

const StartupHook hook{Startup::Earliest, [] { Parse::Register<Leaderboards>("Leaderboards"); }};

std::map<std::string, bool> ReadObjectives(const Parse::Data& said) {
    std::map<std::string, bool> objectives;
    for (const auto& [objective, isCleared] : said.Map()) objectives.emplace(objective, isCleared.Bool());
    return objectives;
}

LevelCompletionResult ReadCompletion(const Parse::Map& answer) {
    LevelCompletionResult result;
    result.totalCleared = GetInt(answer["totalCleared"]);
    result.bestTime = GetInt(answer["bestTime"]);
    result.unlockedNext = answer["unlockedNext"].Bool();
    if (IsMap(answer["newlyCleared"])) result.newlyCleared = ReadObjectives(answer["newlyCleared"]);
    return result;
}

}  // namespace

bool Leaderboards::IsTimeBased(std::string_view mode) {
    return mode == "Drag" || mode == "Pointtopoint" || mode == "Floorislava";
}

std::string Leaderboards::FormatScore(std::string_view gameMode, int score) {
    return IsTimeBased(gameMode) ? TimeConverterUtility::MillisecondsToTimeFormat(score)
                                 : FormatNumber(score, "#,##0.##", Language::FormattingCulture());
}

Task<Response<std::vector<std::string>>> Leaderboards::PostCommunityLevelScore(std::shared_ptr<PublishedLevel> level,
                                                                               int score, int horsepower, int truckOID,
                                                                               std::string gamemode, std::string liveryId,
                                                                               int bestCombo, double waited) {
    Parse::Map parameters{{"level", IdOf(level.get())}, {"horsepower", horsepower},
                          {"truckoid", truckOID},       {"gamemode", gamemode},
                          {"levelScore", score},        {"appVersion", Application::Info().version}};
    if (!liveryId.empty()) parameters.Set("liveryId", liveryId);
    if (bestCombo > 0) parameters.Set("bestCombo", bestCombo);
    if (waited >= 1) parameters.Set("waited", std::floor(waited));
    const auto answer = co_await CallWithin(kSlowCallSeconds, "PostCommunityLevelScore_v8", std::move(parameters));
    if (!answer.Success()) co_return answer.Typeless();

    if (level) ClearUserLeaderboardCache(level->Id(), gamemode);
    co_return TextsOf(answer.Value()["replayBoards"]);
}

Task<Response<LevelCompletionResult>> Leaderboards::PostLevelCompletion(
    std::string levelGroupId, std::shared_ptr<PublishedLevel> level, int levelIndex, std::map<std::string, bool> objectives,
    int bestTime, int horsepower, int truckoid, std::string gamemode, std::string liveryId) {
    if (!ParseAccountAPI::User()) co_return LevelCompletionResult();
    Parse::Map reached;
    for (const auto& [objective, isReached] : objectives) reached.Set(objective, isReached);
    Parse::Map parameters{{"levelGroupId", levelGroupId}, {"levelId", IdOf(level.get())}, {"levelIndex", levelIndex},
                          {"objectives", reached},        {"bestTime", bestTime},         {"horsepower", horsepower},
                          {"truckoid", truckoid},         {"gamemode", gamemode}};
    if (!liveryId.empty()) parameters.Set("liveryId", liveryId);
    const auto answer = co_await CallWithin(kSlowCallSeconds, "PostLevelCompletion_v2", std::move(parameters));
    if (answer.Success()) LevelGroupLeaderboards::ClearLevelGroupListCache();
    co_return answer.Cast(ReadCompletion);
}

void Leaderboards::ClearUserLeaderboardCache(std::string_view levelId, std::string_view gamemode) {
    ParseUtil::ClearLocalCache([&](const CachedParseCommand& call) {
        const bool showsHim =
            call.uri.ends_with("GetLevelUserLeaderboardData_v2") || call.uri.ends_with("GetLevelAllLeaderboardsData_v3");
        return showsHim && call.data["levelId"] == Parse::Data(levelId) && call.data["gamemode"] == Parse::Data(gamemode);
    });
}

// ---- Leagues

std::string Leaderboards::ProgressKey(std::string_view levelId, int levelIndex) {
    return fmt::format("{}#{}", levelId, levelIndex);
}

Task<Response<LevelGroupProgressResult>> Leaderboards::GetLevelGroupProgress(std::string levelGroupId, Cancel token) {
    LevelGroupProgressResult progress;
    if (!ParseAccountAPI::User()) co_return progress;
    Parse::Map parameters{{"levelGroupId", levelGroupId}};
    const auto answer = co_await CallWithin<Parse::Data>(kSlowCallSeconds, "GetLevelGroupProgress", parameters, token);
    if (!answer.Success()) co_return answer.Typeless();
    if (!IsMap(answer.Value())) co_return Response<>::Failure();
    progress.rotationStartMs = Conversion::AsNumber(answer.Value()["rotationStart"]).Long();
    progress.skips = GetInt(answer.Value()["skips"]);
    for (const auto& [key, level] : answer.Value()["metadata"].Map())
        if (IsMap(level))
            progress.metadata[key] = {GetInt(level["levelIndex"]), ReadObjectives(level["objectives"]),
                                      GetInt(level["bestTime"])};
    co_return progress;
}

Task<Response<>> Leaderboards::IncrementLevelGroupProgress(std::string levelGroupId, std::string levelId, int levelIndex) {
    if (!ParseAccountAPI::User()) co_return Response<>::Successful();
    Parse::Map parameters{{"levelGroupId", levelGroupId}, {"levelId", levelId}, {"levelIndex", levelIndex}};
    const Response<> answer = co_await CallWithin<void>(kSlowCallSeconds, "IncrementLevelGroupProgress", parameters);
    if (answer.Success()) LevelGroupLeaderboards::ClearLevelGroupListCache();
    co_return answer;
}

}  // namespace game
