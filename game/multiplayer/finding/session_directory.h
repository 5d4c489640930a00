#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/core/response.h"

// The backend's list of the sessions in all regions, as their heartbeats have told it.
namespace MultiplayerFusion::SessionDirectory {

struct Listing {
    std::string SessionKey = {};  // the name to join it by
    std::string Kind = {};        // "matchmaking" or "lobby"
    std::string Region = {};
    int Players = 0, MaxPlayers = 0;
    std::string LobbyName = {}, GameMode = {}, LevelName = {}, LevelId = {}, RunMode = {};
    int MaxPing = 0;  // that its host accepts; 0: any
    int AgeMs = 0;
};

struct Snapshot {
    std::vector<Listing> Sessions;
    std::map<std::string, int> PlayersByRegion;
    std::map<std::string, std::pair<int, std::string>> WorldsById;  // players, region
};

engine::Task<VYRGames::Response<Snapshot>> ListAsync(std::string excludeSessionKey, engine::Cancel = {});
engine::Task<VYRGames::Response<Listing>> FindByJoinCodeAsync(std::string joinCode,
                                                              engine::Cancel = {});  // no key: not found

}  // namespace MultiplayerFusion::SessionDirectory
