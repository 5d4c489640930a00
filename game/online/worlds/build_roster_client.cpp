#include "game/online/worlds/build_roster_client.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/net/session/session.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::BuildRosterClient {

using Parse::Data;
using Parse::Map;

static constexpr double kQuick = 20, kSlow = 30;  // time limits of calls, in seconds

Task<BuildWorldWord> AnnounceAsync(std::string worldId, int fusionId, Cancel cancel) {
    const Map parameters{{"worldId", worldId}, {"fusionId", fusionId}, {"networkVersion", NetworkSession::gameVersion}};
    const auto answer =
        co_await ParseUtil::CallWithin<Map>(kSlow, "buildworld_announce_v2", parameters, cancel, CloudFuncOptions::NoRetry);
    if (!answer.Success())  // the backend refuses like this if the world is closed to visitors
        co_return {.closed = ParseUtil::WhyFailed(answer).contains("This world is closed")};
    const Map& word = answer.Value();
    co_return {word["role"].Text(), word["closed"].Bool(), Conversion::AsNumber(word["restores"]).Int()};
}

Task<Response<std::vector<BuildRosterEntry>>> LoadRosterAsync(std::string worldId, Cancel cancel) {
    const auto answer = co_await ParseUtil::CallWithin<Data>(kQuick, "buildworld_roster_v2", {{"worldId", worldId}}, cancel);
    co_return answer.Cast([](const Data& records) {
        std::vector<BuildRosterEntry> all;
        for (const Data& one : records.List())
            if (const int id = Conversion::AsNumber(one["fusionId"]).Int(); id > 0 && !one["userId"].Text().empty())
                all.push_back({id, one["userId"].Text(), one["username"].Text(), one["role"].Text()});
        return all;
    });
}

Task<> LeaveRosterAsync(std::string worldId, int fusionId) {
    co_await ParseUtil::CallWithin<>(kSlow, "buildworld_leaveRoster", {{"worldId", worldId}, {"fusionId", fusionId}}, {},
                                     CloudFuncOptions::NoRetry);
}

Task<std::optional<WeekHours>> TrustedScheduleAsync(std::string worldId, Cancel cancel) {
    const auto answer =
        co_await ParseUtil::CallWithin<Map>(kQuick, "buildworld_trustedSchedule", {{"worldId", worldId}}, cancel);
    if (!answer.Success()) co_return std::nullopt;
    WeekHours hours{};
    std::size_t next = 0;
    for (const Data& count : answer.Value()["presence"].List())
        if (next < hours.size()) hours[next++] = Conversion::AsNumber(count).Int();
    co_return hours;
}

static std::string Hour(int hour) {
    hour %= 24;
    return fmt::format("{}{}", hour % 12 ? hour % 12 : 12, hour < 12 ? "am" : "pm");
}

std::string FormatSchedule(const std::optional<WeekHours>& utc, int offsetHours) {
    constexpr int kWeek = 168, kMostDays = 3;
    constexpr float kBusy = 0.35f;  // hours with at least this share of the busiest hour's players count as busy
    if (!utc)
        return Language::GetTranslation({"menu_multiplayer_freeroam_build_schedule_not_enough", "Not enough data yet."});
    WeekHours local{};
    for (int i = 0; i < kWeek; i++) local[((i + offsetHours) % kWeek + kWeek) % kWeek] += (*utc)[i];
    const int most = std::ranges::max(local);
    if (most <= 0)
        return Language::GetTranslation(
            {"menu_multiplayer_freeroam_build_schedule_none", "No one has built here yet — be the first!"});
    const int busy = std::max(1, int(std::nearbyint(float(most) * kBusy)));
    std::string text;
    for (int day = 0, shown = 0; day < 7 && shown < kMostDays; day++) {
        int from = 0, length = 0;
        for (int hour = 0, run = 0; hour < 24; hour++) {
            run = local[day * 24 + hour] >= busy ? run + 1 : 0;
            if (run > length) length = run, from = hour + 1 - run;
        }
        if (!length) continue;
        static constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
        text = Language::Joined(
            {text, shown++ ? ", " : "", Said(kDays[day]), fmt::format(" {}–{}", Hour(from), Hour(from + length))});
    }
    return text;
}

}  // namespace game::BuildRosterClient
