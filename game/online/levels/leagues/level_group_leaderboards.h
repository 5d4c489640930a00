#pragma once

#include <map>

#include "game/online/levels/published_level.h"

namespace KRB::OnlineLevelStore {

// A row on the board of a league's level, as the server sends it; and all that concerns ranks in leagues.
class LevelGroupLeaderboards final : public engine::Parse::Record {
public:
    struct OverallEntry {
        std::string UserId, DisplayName;
        int Points = 0, Rank = 0, TruckOID = 0, HorsePower = 0;
        std::string LiveryIconUrl;
    };
    struct UserStanding {
        int Points = 0, Rank = 0, Total = 0, GapToFirst = 0, GapToNext = 0;
    };
    struct LevelPlacement {
        int Rank = 0, Total = 0, LevelScore = 0;
    };
    struct Standings {
        std::vector<OverallEntry> Leaderboard;
        std::optional<UserStanding> User;
        std::map<std::string, LevelPlacement> Levels;  // the player's, by Leaderboards::ProgressKey
    };
    struct LeaderboardRow {
        int Rank = 0;
        std::string UserId, DisplayName;
        int Points = 0, LevelScore = 0;
        std::string GameMode, ReplayUrl;

        std::string DisplayScore() const { return FormatScore(GameMode, LevelScore); }
    };
    struct Run {
        std::string levelGroupId;
        std::shared_ptr<PublishedLevel> level;
        int levelIndex = 0, score = 0, horsepower = 0, truckoid = 0;
        std::string gamemode;
        bool forfeited = false, toRecord = true;
        std::string liveryId = {};
        std::optional<std::map<std::string, bool>> objectives = {};
        int bestTime = 0, skip = 0, limit = 10;
        std::string runId = {};  // by which the server knows a run that is sent again
        int bestCombo = 0;
    };
    struct RunResult {
        bool IsPersonalBest = false, FirstRun = false;
        int PlacesMovedUp = 0, StageRank = 0, StageTotal = 0;  // a rank below 1: not placed
        std::vector<LeaderboardRow> Leaderboard;
        int CurrentLevelIndex = 0;
        std::vector<std::string> ReplayBoards;  // that want this run's replay
    };

    // From the service that `leagueStandingsUrl` names, or else from the backend.
    static engine::Task<Response<Standings>> GetLevelGroupStandings(std::string levelGroupId, engine::Cancel = {},
                                                                    bool useLocalCache = true);
    static const Standings* CachedStandings(std::string_view levelGroupId);  // the last that came, if they are this league's

    static engine::Task<Response<RunResult>> SubmitLevelGroupRun(Run);
    static engine::Task<Response<std::optional<LeaderboardRow>>> GetLevelGroupLeader(std::string levelGroupId,
                                                                                     std::string levelId,
                                                                                     std::string gamemode,
                                                                                     engine::Cancel = {});

    static std::string FormatScore(std::string_view gameMode, int levelScore);
    static void ClearStandingsCache(std::string_view levelGroupId);
    static void ClearLevelGroupListCache();  // those that show the player's progress; completed leagues stay
};

// The standings as the service at this address has them.
engine::Task<Response<engine::Parse::Map>> FetchStandingsFromContainer(std::string baseUrl, std::string levelGroupId,
                                                                       engine::Cancel);

}  // namespace KRB::OnlineLevelStore
