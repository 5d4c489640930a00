#pragma once

#include <string>
#include <vector>

#include "engine/core/task.h"

// Paint that was taken down: its maker is told, and administrators can look through what is there.
namespace game::ZOZizizaModerationClient {

using engine::Cancel;
using engine::Task;

// Shows messages that the player hasn't seen yet, one after another.
Task<> CheckAndShowAsync(int dialogSortingOrder = 0);

struct LiveryRow {
    std::string EventId, UserId, Username, TruckName, TruckModelName, ThumbUrl;
    std::string ModerationStatus;   // a state to search for
    int PlayCount = 0;              // this and the next two are only set for liveries in use
    std::string UserLiveryTruckId;  // the backend's copy of the truck
    bool HasReward = false;         // whether that copy knows how the truck was customised
};
struct LiveryPage {
    std::vector<LiveryRow> Rows;
    bool HasMore = false;
};

// For administrators; the backend refuses others. A failure is an empty page.
struct LiverySearch {
    std::string query = {}, status = "all", userId = {};
    int limit = 50, skip = 0;
};
Task<LiveryPage> SearchAsync(LiverySearch, Cancel = {});
Task<LiveryPage> BrowseUsedLiveriesAsync(int limit = 50, int skip = 0, bool sample = false, Cancel = {});
Task<std::string> GetLiveryRewardAsync(std::string userLiveryTruckId, Cancel = {});  // Base64; empty: none

}  // namespace game::ZOZizizaModerationClient
