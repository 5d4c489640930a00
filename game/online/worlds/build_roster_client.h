#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/cancel.h"
#include "engine/core/task.h"
#include "game/framework/core/response.h"

// The players in a world and their rights, as the backend knows them.
namespace game {

struct BuildRosterEntry {
    int fusionId = 0;  // the player's number in the session
    std::string userId, username, role;
};

// The backend's answer when a game reports that its player is still there.
struct BuildWorldWord {
    std::string role = {};  // of the player. Empty: there was no answer
    bool closed = false;
    int restores = 0;  // see BuildWorldState
};

namespace BuildRosterClient {

using engine::Cancel;
using engine::Task;
using WeekHours = std::array<int, 168>;  // a number for each hour of the week, from Sunday 0:00 UTC

constexpr bool IsWriterRole(std::string_view role) { return role == "owner" || role == "admin" || role == "trusted"; }

Task<BuildWorldWord> AnnounceAsync(std::string worldId, int fusionId, Cancel = {});
Task<Response<std::vector<BuildRosterEntry>>> LoadRosterAsync(std::string worldId, Cancel = {});
Task<> LeaveRosterAsync(std::string worldId, int fusionId);
Task<std::optional<WeekHours>> TrustedScheduleAsync(std::string worldId, Cancel = {});

std::string FormatSchedule(const std::optional<WeekHours>&, int offsetHours);  // "Mon 7pm–10pm, Sat 2pm–5pm", by local time

}  // namespace BuildRosterClient
}  // namespace game
