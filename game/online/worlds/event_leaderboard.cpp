#include "game/online/worlds/event_leaderboard.h"

#include "engine/net/parse/record.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::FreeroamEventLeaderboard {

using Parse::Data;
using Parse::Map;

static constexpr double kPatience = 20;  // time limit of a call, in seconds

static int Number(const Data& value) { return Conversion::AsNumber(value).Int(); }

static Map With(Map parameters, const char* key, const std::string& text) {
    if (!text.empty()) parameters.Set(key, text);
    return parameters;
}

Task<Response<>> PostRecordAsync(std::string eventType, int score, std::string liveryId) {
    const Map parameters = With({{"eventType", eventType}, {"score", score}}, "liveryId", liveryId);
    co_return co_await ParseUtil::CallWithin<>(kPatience, "PostEventRecord_v2", parameters, {}, CloudFuncOptions::NoRetry);
}

Task<> PostEventWinAsync(std::string eventType, std::string liveryId) {
    if (eventType.empty() || !ParseAccountAPI::User()) co_return;
    co_await ParseUtil::CallWithin<>(kPatience, "PostEventWin_v2", With({{"eventType", eventType}}, "liveryId", liveryId),
                                     {}, CloudFuncOptions::NoRetry);
}

// A row is a record of its own, or a map.
static EventRecordRow ReadRecord(const Data& row) {
    const auto record = row.As<Parse::Record>();
    const auto field = [&](const char* key) -> Data { return record ? (*record)[key] : row[key]; };
    return {record ? record->Id() : row["objectId"].Text(),
            field("Username").Text(),
            field("userId").Text(),
            field("liveryIconUrl").Text(),
            Number(field("BestScore")),
            Number(field("Rank"))};
}

Task<Response<std::vector<EventRecordBoard>>> FetchAsync(int limit) {
    co_return (co_await ParseUtil::CallWithin<Map>(kPatience, "GetEventLeaderboards", {{"limit", limit}}))
        .Cast([](const Map& answer) {
            std::vector<EventRecordBoard> boards;
            for (const auto& [type, rows] : answer) {
                EventRecordBoard& board = boards.emplace_back(type);
                for (const Data& row : rows.List()) board.rows.push_back(ReadRecord(row));
            }
            return boards;
        });
}

Task<Response<std::vector<EventChampionRow>>> FetchChampionsAsync(int days, int limit) {
    co_return (co_await ParseUtil::CallWithin<Map>(kPatience, "GetEventChampions", {{"days", days}, {"limit", limit}}))
        .Cast([](const Map& answer) {
            std::vector<EventChampionRow> champions;
            for (const Data& row : answer["champions"].List())
                champions.push_back(
                    {row["Username"].Text(), row["liveryIconUrl"].Text(), Number(row["Wins"]), Number(row["Rank"])});
            return champions;
        });
}

Task<bool> AdminDeleteScoreAsync(std::string objectId) {
    if (objectId.empty()) co_return false;
    co_return (co_await ParseUtil::CallWithin<>(kPatience, "AdminDeleteEventScore", {{"objectId", objectId}})).Success();
}

Task<bool> AdminSetBannedAsync(std::string userId, bool banned, std::string reason) {
    if (userId.empty()) co_return false;
    const Map parameters = With({{"userId", userId}, {"banned", banned}}, "reason", reason);
    co_return (co_await ParseUtil::CallWithin<>(kPatience, "AdminSetUserBanned", parameters)).Success();
}

}  // namespace game::FreeroamEventLeaderboard
