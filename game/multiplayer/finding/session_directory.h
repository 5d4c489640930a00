#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/core/response.h"

// The backend's list of the sessions in all regions, as their heartbeats have told it.
namespace game::SessionDirectory {

struct Listing {
    std::string sessionKey = {};  // the name to join it by
    std::string kind = {};        // "matchmaking" or "lobby"
    std::string region = {};
    int players = 0, maxPlayers = 0;
    std::string lobbyName = {}, gameMode = {}, levelName = {}, levelId = {}, runMode = {};
    int maxPing = 0;  // the highest ping that the host accepts; 0: any
    int ageMs = 0;
};

struct Snapshot {
    std::vector<Listing> sessions;
    std::map<std::string, int> playersByRegion;
    // For each world, how many players are there, and its region
    std::map<std::string, std::pair<int, std::string>> worldsById;
};

struct OnlineCounts {
    int matchmaking = 0, lobby = 0, freeroam = 0;  // players, in all regions
    int menu = 0;                                  // who have the multiplayer menu open
};

engine::Task<Response<OnlineCounts>> FetchOnlineCounts(engine::Cancel = {});
engine::Task<Response<Snapshot>> ListAsync(std::string excludeSessionKey, engine::Cancel = {});
// Returns a listing without a sessionKey if there is no such session
engine::Task<Response<Listing>> FindByJoinCodeAsync(std::string joinCode, engine::Cancel = {});

}  // namespace game::SessionDirectory
