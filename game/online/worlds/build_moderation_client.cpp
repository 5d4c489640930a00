#include "game/online/worlds/build_moderation_client.h"

#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::BuildModerationClient {

using Parse::Data;
using Parse::Map;

static constexpr double kPatience = 20;  // time limit of a call, in seconds

Task<Response<>> BanAsync(std::string worldId, std::string userId, std::string reason, int minutes) {
    return ParseUtil::CallWithin<>(
        kPatience, "buildworld_ban",
        {{"worldId", worldId}, {"userObjectId", userId}, {"reason", reason}, {"durationMinutes", minutes}});
}
Task<Response<>> ReportAsync(std::string worldId, std::string userId, std::string reason) {
    return ParseUtil::CallWithin<>(
        kPatience, "buildreport_create",
        {{"worldId", worldId}, {"reportedUserObjectId", userId}, {"reason", reason}, {"context", ""}});
}
Task<Response<>> ResolveReportAsync(std::string reportId) {
    return ParseUtil::CallWithin<>(kPatience, "buildreport_resolve", {{"reportId", reportId}});
}

Task<Response<std::vector<BuildReportInfo>>> ListReportsAsync(std::string worldId) {
    const auto answer = co_await ParseUtil::CallWithin<Data>(kPatience, "buildreport_list",
                                                             {{"includeResolved", false}, {"worldId", worldId}});
    co_return answer.Cast([](const Data& reports) {
        std::vector<BuildReportInfo> all;
        for (const Data& one : reports.List())
            all.push_back({one["reportId"].Text(), one["reportedUserObjectId"].Text(), one["reportedUsername"].Text(),
                           one["reporterUsername"].Text(), one["reason"].Text()});
        return all;
    });
}

Task<Response<std::vector<BuildActivityRow>>> ListActivityAsync(std::string worldId, int hours) {
    const auto answer =
        co_await ParseUtil::CallWithin<Map>(kPatience, "buildactivity_list", {{"worldId", worldId}, {"sinceHours", hours}});
    co_return answer.Cast([](const Map& activity) {
        std::vector<BuildActivityRow> all;
        for (const Data& one : activity["perUser"].List())
            all.push_back({one["userObjectId"].Text(), one["username"].Text(), Conversion::AsNumber(one["added"]).Int(),
                           Conversion::AsNumber(one["removed"]).Int()});
        return all;
    });
}

}  // namespace game::BuildModerationClient
