// What Leaderboards reads of a level's boards, now and in past seasons.
#include <algorithm>

#include "game/online/backend/account.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr double kDistributionSeconds = 20;
constexpr const char *kPageFunction = "GetLevelAllLeaderboardsData_v3", *kOwnFunction = "GetLevelUserLeaderboardData_v2";

}  // namespace

Task<Response<Leaderboards::List>> Leaderboards::GetAllByLevel(std::string levelId, int skip, int limit,
                                                               std::string gameMode, CloudFuncOptions options,
                                                               Cancel token) {
    return ParseUtil::CallCloudFunc<List>(
        kPageFunction, {{"levelId", levelId}, {"skip", skip}, {"limit", limit}, {"gamemode", gameMode}}, token, options);
}

Task<Leaderboards::Held> Leaderboards::GetLevelUserLeaderboardData(std::string levelId, std::string gamemode,
                                                                   bool suppressErrors, bool useLocalCache) {
    if (!ParseAccountAPI::User()) {
        auto nobody = std::make_shared<Leaderboards>();
        nobody->SetAsServer("Rank", -1);
        nobody->SetAsServer("GameMode", gamemode);
        co_return nobody;
    }
    Parse::Map parameters{{"levelId", levelId}, {"gamemode", gamemode}};
    const auto answer =
        co_await ParseUtil::CallCloudFunc<Held>(kOwnFunction, parameters, {}, {.shouldUseLocalCache = useLocalCache});
    if (!suppressErrors && answer.Exception()) std::rethrow_exception(answer.Exception());
    co_return answer.Value();
}

Task<Response<Leaderboards::List>> Leaderboards::GetNearestRangeFromScore(bool ascending, std::string levelId,
                                                                          std::string gamemode, int score, int range,
                                                                          int horsepower, int truckoid,
                                                                          CloudFuncOptions options) {
    return ParseUtil::CallCloudFunc<List>(ascending ? "GetNearestLeaderboardsDataFromScoreWithRankAscending_v2"
                                                    : "GetNearestLeaderboardsDataFromScoreWithRankDescending_v2",
                                          {{"levelId", levelId},
                                           {"gamemode", gamemode},
                                           {"range", range},
                                           {"score", score},
                                           {"horsepower", horsepower},
                                           {"truckoid", truckoid}},
                                          {}, options);
}

Task<Response<std::shared_ptr<const ScoreDistribution>>> Leaderboards::GetScoreDistribution(
    std::optional<std::string> levelGroupId, std::string levelId, std::string gameMode) {
    Parse::Map parameters{{"levelId", levelId}, {"gamemode", gameMode}};
    if (levelGroupId) parameters.Set("levelGroupId", *levelGroupId);
    const auto answer = co_await CallWithin(kDistributionSeconds, "GetLevelScoreDistribution_v1", std::move(parameters));
    if (!answer.Success()) co_return answer.Typeless();
    std::vector<ScoreDistribution::Point> points;
    for (const Parse::Data& point : answer.Value()["points"].List()) {
        if (!point["rank"] || !point["score"]) co_return InvalidAnswer();
        points.push_back({GetInt(point["rank"]), GetInt(point["score"]), point["name"].Text()});
    }
    co_return points.empty() ? nullptr : std::make_shared<const ScoreDistribution>(std::move(points), IsTimeBased(gameMode));
}

// ---- Seasons

Task<Response<std::vector<RolloverSettings>>> Leaderboards::SetLevelLeaderboardSeasons(engine::List<std::string> levelIds,
                                                                                       RolloverCadence cadence) {
    Parse::Map parameters{{"levelIds", levelIds}, {"cadence", WireTextOf(cadence)}};
    const auto answer = co_await CallWithin<Parse::Data>(kSlowCallSeconds, "SetLevelLeaderboardSeasons", parameters);
    if (!answer.Success()) co_return answer.Typeless();
    ParseUtil::ClearLocalCache([&](const CachedParseCommand& call) {
        return (call.uri.ends_with(kPageFunction) || call.uri.ends_with(kOwnFunction)) &&
               std::ranges::count(levelIds, call.data["levelId"].Text()) > 0;
    });
    std::vector<RolloverSettings> seasons;
    for (const Parse::Data& season : answer.Value().List())
        if (IsMap(season)) seasons.push_back(ParseSettings(season.Map()));
    co_return seasons;
}

Task<Response<PeriodHistory>> Leaderboards::GetLevelLeaderboardPeriods(std::string levelId, int skip, int limit,
                                                                       Cancel token) {
    Parse::Map parameters{{"levelId", levelId}, {"skip", skip}, {"limit", limit}};
    const auto answer = co_await CallWithin(kSlowCallSeconds, "GetLevelLeaderboardPeriods", parameters, token);
    if (!answer.Success()) co_return answer.Typeless();
    const Parse::Data& current = answer.Value()["current"];
    PeriodHistory history{IsMap(current) ? ParseSettings(current.Map()) : RolloverSettings{levelId}, {}};
    for (const Parse::Data& period : answer.Value()["periods"].List()) {
        if (!IsMap(period)) continue;
        const auto start = UtcFromMs(period["periodStart"]), end = UtcFromMs(period["periodEnd"]);
        if (!start || !end) co_return InvalidAnswer();
        history.periods.push_back({*start, *end, ParseCadence(period["cadence"].Text())});
    }
    co_return history;
}

Task<Response<Leaderboards::PeriodBoard>> Leaderboards::GetLevelPeriodLeaderboardData(std::string levelId,
                                                                                      std::optional<DateTime> periodStartUtc,
                                                                                      std::string gamemode, int skip,
                                                                                      int limit, Cancel token) {
    Parse::Map parameters{{"levelId", levelId}, {"skip", skip}, {"limit", limit}};
    if (periodStartUtc) parameters.Set("periodStart", MsOf({periodStartUtc->ticks, true}));
    if (!gamemode.empty()) parameters.Set("gamemode", gamemode);
    const auto answer = co_await CallWithin(kSlowCallSeconds, "GetLevelPeriodLeaderboardData_v2", parameters, token);
    if (!answer.Success()) co_return answer.Typeless();
    const Parse::Map& said = answer.Value();
    PeriodBoard board{said["gamemode"].Text(), TextsOf(said["modes"]), {}, said["user"].As<Leaderboards>()};
    for (const Parse::Data& row : said["rows"].List())
        if (const Held entry = row.As<Leaderboards>()) board.rows.push_back(entry);
    co_return board;
}

}  // namespace game
