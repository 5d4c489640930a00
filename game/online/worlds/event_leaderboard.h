#pragma once

#include <string>
#include <vector>

#include "game/framework/core/response.h"

// Leaderboards for free-roam events: each player's best score in events that keep records, and the players with the most
// wins lately.
namespace game {

struct EventRecordRow {
    std::string objectId, username, userId, liveryIconUrl;
    int bestScore = 0, rank = 0;
};
struct EventRecordBoard {
    std::string eventType;  // "HighestJump2Min"
    std::vector<EventRecordRow> rows;
};
struct EventChampionRow {
    std::string username, liveryIconUrl;
    int wins = 0, rank = 0;
};

namespace FreeroamEventLeaderboard {

using engine::Task;

Task<Response<>> PostRecordAsync(std::string eventType, int score, std::string liveryId = {});
// Failures are only logged.
Task<> PostEventWinAsync(std::string eventType, std::string liveryId = {});

Task<Response<std::vector<EventRecordBoard>>> FetchAsync(int limit);
Task<Response<std::vector<EventChampionRow>>> FetchChampionsAsync(int days, int limit);

Task<bool> AdminDeleteScoreAsync(std::string objectId);
Task<bool> AdminSetBannedAsync(std::string userId, bool banned, std::string reason = {});

}  // namespace FreeroamEventLeaderboard
}  // namespace game
