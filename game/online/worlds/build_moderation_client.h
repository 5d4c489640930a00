#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/core/response.h"

// Bans, reports and activity of a world. The backend decides who may ask for what.
namespace game {

struct BuildReportInfo {
    std::string reportId, reportedUserObjectId, reportedUsername, reporterUsername, reason;
};

struct BuildActivityRow {
    std::string userObjectId, username;
    int added = 0, removed = 0;
};

namespace BuildModerationClient {

using engine::Task;

Task<Response<>> BanAsync(std::string worldId, std::string userId, std::string reason, int minutes);  // 0: for good
Task<Response<>> ReportAsync(std::string worldId, std::string userId, std::string reason);
Task<Response<>> ResolveReportAsync(std::string reportId);
Task<Response<std::vector<BuildReportInfo>>> ListReportsAsync(std::string worldId);  // only reports that are still open
Task<Response<std::vector<BuildActivityRow>>> ListActivityAsync(std::string worldId, int hours);

}  // namespace BuildModerationClient
}  // namespace game
