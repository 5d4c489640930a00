#include "game/online/levels/leagues/level_group_leaderboards.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "engine/net/address.h"
#include "engine/net/parse/fault.h"
#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/online/backend/account.h"
#include "game/online/backend/parse_cfg.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

using Boards = LevelGroupLeaderboards;

constexpr double kSubmitSeconds = 8;  // the time limit of each try
constexpr const char* kStandingsFunction = "GetLevelGroupStandings";

const StartupHook hook{Startup::Earliest, [] { Parse::Register<Boards>("LevelGroupLeaderboards"); }};

std::optional<std::pair<std::string, Boards::Standings>> s_lastStandings;

// ---- Reading answers

std::pair<std::string, std::string> IdAndName(const Parse::Data& data) {
    const auto user = data.As<ParseUser>();
    if (!user) return {};
    return {user->Id(), user->Name()};
}

Boards::OverallEntry ParseOverallEntry(const Parse::Data& entry) {
    const auto [id, name] = IdAndName(entry["user"]);
    return {id,
            name,
            GetInt(entry["Points"]),
            GetInt(entry["Rank"]),
            GetInt(entry["TruckOID"]),
            GetInt(entry["HorsePower"]),
            entry["liveryIconUrl"].Text()};
}

Boards::Standings ParseStandings(const Parse::Map& answer) {
    Boards::Standings standings;
    for (const Parse::Data& entry : answer["leaderboard"].List())
        if (IsMap(entry)) standings.leaderboard.push_back(ParseOverallEntry(entry));
    if (const Parse::Data& own = answer["user"]; IsMap(own))
        standings.user = {GetInt(own["points"]), GetInt(own["rank"]), GetInt(own["total"]), GetInt(own["gapToFirst"]),
                          GetInt(own["gapToNext"])};
    for (const auto& [key, level] : answer["levels"].Map())
        if (IsMap(level))
            standings.levels[key] = {GetInt(level["rank"]), GetInt(level["total"]), GetInt(level["levelScore"])};
    return standings;
}

std::optional<Boards::LeaderboardRow> ParseLeaderboardRow(const Parse::Data& data) {
    const auto record = data.As<Boards>();
    if (!record) return {};
    const Boards& row = *record;
    const auto [id, name] = IdAndName(row["user"]);
    return Boards::LeaderboardRow{
        row["Rank"].Int(),      id, name, row["Points"].Int(), row["LevelScore"].Int(), row["GameMode"].Text(),
        row["replayUrl"].Text()};
}

Boards::RunResult ParseRunResult(const Parse::Data& answer) {
    if (!answer) return {};
    const auto getBool = [&](const char* key, bool otherwise) { return answer[key] ? GetInt(answer[key]) != 0 : otherwise; };
    Boards::RunResult result{.isPersonalBest = getBool("isPersonalBest", true),
                             .firstRun = getBool("firstRun", false),
                             .placesMovedUp = GetInt(answer["placesMovedUp"]),
                             .stageRank = GetInt(answer["stageRank"]),
                             .stageTotal = GetInt(answer["stageTotal"]),
                             .leaderboard = {},
                             .currentLevelIndex = GetInt(answer["currentLevelIndex"]),
                             .replayBoards = TextsOf(answer["replayBoards"])};
    for (const Parse::Data& data : answer["levelLeaderboard"].List())
        if (const auto row = ParseLeaderboardRow(data)) result.leaderboard.push_back(*row);
    return result;
}

// ---- The service of standings

// Whether the session's token can be sent to this address without anybody on the way reading it.
bool IsPrivateWayTo(std::string_view url) {
    const std::string origin = OriginOf(url);
    if (origin.starts_with("https:")) return true;
    const auto address = origin.starts_with("http:") ? ReadSocketAddress("ws" + origin.substr(4)) : std::nullopt;
    return address && IsLoopback(address->host);
}

Parse::Fault ContainerFault(const WebReply& reply) {
    if (reply.end == WebEnd::Cancelled || reply.end == WebEnd::OutOfTime) return {124, "League standings timed out"};
    const int code = reply.end == WebEnd::NoAnswer || reply.status == 429 ? 100
                     : reply.status >= 500                                ? 1
                     : reply.status == 401                                ? 209
                     : reply.status == 404                                ? 101
                                                                          : -1;
    return {code,
            fmt::format("League standings {}: {}", reply.status, reply.body.empty() ? reply.error : AsText(reply.body))};
}

}  // namespace

Task<Response<Parse::Map>> FetchStandingsFromContainer(std::string baseUrl, std::string levelGroupId, Cancel token) {
    while (baseUrl.ends_with('/')) baseUrl.pop_back();
    WebRequest request{.url = baseUrl + "/standings/" + Web::Escape(levelGroupId), .limit = kSlowCallSeconds};
    if (const auto user = ParseAccountAPI::User(); user && !user->SessionToken().empty() && IsPrivateWayTo(baseUrl))
        request.headers.push_back({"X-Parse-Session-Token", user->SessionToken()});
    WebReply reply = co_await Web::Send(std::move(request), token);
    if (reply.end != WebEnd::Ok) co_return ContainerFault(reply);
    try {
        if (const Parse::Data body = co_await Parse::Read(std::move(reply.body)); IsMap(body)) co_return body.Map();
    } catch (const FormatError&) {  // treated like any other answer that is no map
    }
    co_return Parse::Fault(100, "Invalid response from server");
}

Task<Response<Boards::Standings>> Boards::GetLevelGroupStandings(std::string levelGroupId, Cancel token,
                                                                 bool useLocalCache) {
    const std::string service = ParseCfg::GetConfigurationParams().leagueStandingsUrl;
    auto asking = !service.empty() ? FetchStandingsFromContainer(service, levelGroupId, token)
                                   : CallWithin(kSlowCallSeconds, kStandingsFunction, {{"levelGroupId", levelGroupId}},
                                                token, {.shouldUseLocalCache = useLocalCache});
    const auto answer = co_await std::move(asking);
    if (!answer.Success()) co_return answer.Typeless();
    if (answer.Value().empty()) co_return Response<>::Failure();
    co_return s_lastStandings.emplace(levelGroupId, ParseStandings(answer.Value())).second;
}

const Boards::Standings* Boards::CachedStandings(std::string_view levelGroupId) {
    return s_lastStandings && s_lastStandings->first == levelGroupId ? &s_lastStandings->second : nullptr;
}

// ---- Runs

Task<Response<Boards::RunResult>> Boards::SubmitLevelGroupRun(Run run) {
    Parse::Map parameters{{"levelGroupId", run.levelGroupId},
                          {"level", IdOf(run.level.get())},
                          {"levelIndex", run.levelIndex},
                          {"levelScore", run.score},
                          {"horsepower", run.horsepower},
                          {"truckoid", run.truckoid},
                          {"gamemode", run.gamemode},
                          {"forfeited", run.forfeited},
                          {"toRecord", run.toRecord},
                          {"skip", run.skip},
                          {"limit", run.limit},
                          {"appVersion", Application::Info().version}};
    if (!run.liveryId.empty()) parameters.Set("liveryId", run.liveryId);
    if (run.objectives) parameters.Set("objectives", Parse::Map({run.objectives->begin(), run.objectives->end()}));
    if (run.bestTime > 0) parameters.Set("bestTime", run.bestTime);
    if (!run.runId.empty()) parameters.Set("runId", run.runId);
    if (run.bestCombo > 0) parameters.Set("bestCombo", run.bestCombo);
    if (run.rotationStartMs) parameters.Set("rotationStart", *run.rotationStartMs);
    ClearStandingsCache(run.levelGroupId);  // the server may know the run long before the answer is here
    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Data>(
        "SubmitLevelGroupRun_v3", std::move(parameters), {}, CloudFuncOptions::RetryTransient, {.timeout = kSubmitSeconds});
    if (answer.Success()) {
        ClearStandingsCache(run.levelGroupId);
        ClearLevelGroupListCache();
    }
    co_return answer.Cast(ParseRunResult);
}

Task<Response<std::optional<Boards::LeaderboardRow>>> Boards::GetLevelGroupLeader(std::string levelGroupId,
                                                                                  std::string levelId, std::string gamemode,
                                                                                  Cancel token) {
    Parse::Map parameters{{"levelGroupId", levelGroupId}, {"level", levelId}, {"gamemode", gamemode}};
    const auto answer = co_await CallWithin(kSlowCallSeconds, "GetLevelGroupLeader_v1", parameters, token);
    co_return answer.Cast([](const Parse::Map& said) { return ParseLeaderboardRow(said["leader"]); });
}

std::string Boards::FormatScore(std::string_view gameMode, int levelScore) {
    return Leaderboards::FormatScore(gameMode, levelScore);
}

void Boards::ClearStandingsCache(std::string_view levelGroupId) {
    ParseUtil::ClearLocalCache([&](const CachedParseCommand& call) {
        return call.uri.ends_with(kStandingsFunction) && call.data["levelGroupId"].Text() == levelGroupId;
    });
}

void Boards::ClearLevelGroupListCache() {
    ParseUtil::ClearLocalCache([](const CachedParseCommand& call) {
        return call.uri.ends_with("GetLevelGroups") ||
               (call.uri.ends_with("GetMyLevelGroups") && call.data["bucket"].Text() == "active");
    });
}

}  // namespace game
