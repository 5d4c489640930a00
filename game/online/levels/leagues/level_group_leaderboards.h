#pragma once

#include <map>

#include "game/online/levels/published_level.h"

namespace game {

// A row on the board of a league's level, as the server sends it; and all that concerns ranks in leagues.
class LevelGroupLeaderboards final : public engine::Parse::Record {
public:
    struct OverallEntry {
        std::string userId, displayName;
        int points = 0, rank = 0, truckOID = 0, horsePower = 0;
        std::string liveryIconUrl;
    };
    struct UserStanding {
        int points = 0, rank = 0, total = 0, gapToFirst = 0, gapToNext = 0;
    };
    struct LevelPlacement {
        int rank = 0, total = 0, levelScore = 0;
    };
    struct Standings {
        std::vector<OverallEntry> leaderboard;
        std::optional<UserStanding> user;
        std::map<std::string, LevelPlacement> levels;  // the player's, by Leaderboards::ProgressKey
    };
    struct LeaderboardRow {
        int rank = 0;
        std::string userId, displayName;
        int points = 0, levelScore = 0;
        std::string gameMode, replayUrl;

        std::string DisplayScore() const { return FormatScore(gameMode, levelScore); }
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
        std::optional<int64_t> rotationStartMs = {};  // start of the season in which it was driven. None: the present one
    };
    struct RunResult {
        bool isPersonalBest = false, firstRun = false;
        int placesMovedUp = 0, stageRank = 0, stageTotal = 0;  // a rank below 1: not placed
        std::vector<LeaderboardRow> leaderboard;
        int currentLevelIndex = 0;
        std::vector<std::string> replayBoards;  // leaderboards that want the replay of this run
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
    static void ClearLevelGroupListCache();  // only drops lists with the player's progress; completed leagues stay
};

// Gets the standings from the service at this address.
engine::Task<Response<engine::Parse::Map>> FetchStandingsFromContainer(std::string baseUrl, std::string levelGroupId,
                                                                       engine::Cancel);

}  // namespace game
