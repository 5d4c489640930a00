#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/cancel.h"
#include "engine/core/task.h"

namespace game {

struct MPBanInfo {
    std::string userObjectId, username, reason, bannedBy;
    int expiresInMinutes = 0;  // below 1: for good
};

// Bans are kept by the backend, under the account whose sessions they are for. Failures are logged.
namespace MultiplayerModerationClient {

using engine::Cancel;
using engine::Task;

Task<bool> BanAsync(std::string ownerObjectId, std::string userObjectId, std::string reason, int durationMinutes,
                    Cancel = {});
Task<bool> UnbanAsync(std::string ownerObjectId, std::string userObjectId, Cancel = {});
// Nothing: the call has failed
Task<std::optional<std::vector<MPBanInfo>>> ListBansAsync(std::string ownerObjectId, Cancel = {});

}  // namespace MultiplayerModerationClient
}  // namespace game
