#pragma once

#include <map>

#include "game/online/levels/boards/score_distribution.h"
#include "game/online/levels/leagues/league_progress.h"
#include "game/online/levels/published_level.h"

namespace game {

struct LevelCompletionResult {
    std::optional<std::map<std::string, bool>> newlyCleared;  // by the name of the objective
    int totalCleared = 0;
    int bestTime = 0;  // ms
    bool unlockedNext = false;
};

// One entry on the leaderboard of a level. Only the server writes it.
class Leaderboards final : public engine::Parse::Record {
public:
    using Held = std::shared_ptr<Leaderboards>;
    using List = engine::List<Held>;
    struct PeriodBoard {
        std::string gameMode;            // the mode that these rows belong to
        std::vector<std::string> modes;  // modes that have entries in this period
        List rows;
        Held user;  // the row of the player; null: there is none
    };

    const std::string& GameMode() const { return (*this)["GameMode"].Text(); }
    std::shared_ptr<ParseUser> User() const { return (*this)["user"].As<ParseUser>(); }
    int LevelScore() const { return (*this)["LevelScore"].Int(); }  // points, or ms where it IsTimeBased
    int HorsePower() const { return (*this)["HorsePower"].Int(); }
    int TruckOID() const { return (*this)["TruckOID"].Int(); }
    int Rank() const { return (*this)["Rank"].Int(); }  // from 1
    const std::string& LiveryId() const { return (*this)["liveryId"].Text(); }
    const std::string& LiveryPrefabName() const { return (*this)["liveryPrefabName"].Text(); }
    const std::string& LiveryIconUrl() const { return (*this)["liveryIconUrl"].Text(); }
    const std::string& ReplayUrl() const { return (*this)["replayUrl"].Text(); }

    std::string DisplayName() const { return User() ? User()->Name() : ""; }
    std::string DisplayScore() const { return FormatScore(GameMode(), LevelScore()); }
    static std::string FormatScore(std::string_view gameMode, int levelScore);
    static bool IsTimeBased(std::string_view gameMode);  // true: lower results are better

    // Returns the leaderboards that want the replay of this run. `waited`: seconds since it ended.
    static engine::Task<Response<std::vector<std::string>>> PostCommunityLevelScore(std::shared_ptr<PublishedLevel>,
                                                                                    int score, int horsepower, int truckOID,
                                                                                    std::string gamemode,
                                                                                    std::string liveryId = {},
                                                                                    int bestCombo = 0, double waited = 0);
    // For a level of a league. With nobody signed in it succeeds, and sends nothing.
    static engine::Task<Response<LevelCompletionResult>> PostLevelCompletion(
        std::string levelGroupId, std::shared_ptr<PublishedLevel>, int levelIndex, std::map<std::string, bool> objectives,
        int bestTime, int horsepower, int truckoid, std::string gamemode, std::string liveryId = {});
    static void ClearUserLeaderboardCache(std::string_view levelId, std::string_view gamemode);

    static engine::Task<Response<List>> GetAllByLevel(std::string levelId, int skip, int limit, std::string gameMode,
                                                      CloudFuncOptions = {}, engine::Cancel = {});
    // The player's own entry. Null: there is none, or the call failed. Without `suppressErrors`, a failure is thrown
    // instead. If nobody is signed in, an entry with rank -1.
    static engine::Task<Held> GetLevelUserLeaderboardData(std::string levelId, std::string gamemode,
                                                          bool suppressErrors = true, bool useLocalCache = true);
    static engine::Task<Response<List>> GetNearestRangeFromScore(bool ascending, std::string levelId, std::string gamemode,
                                                                 int score, int range, int horsepower, int truckoid,
                                                                 CloudFuncOptions = {});
    // Null for an empty board.
    static engine::Task<Response<std::shared_ptr<const ScoreDistribution>>> GetScoreDistribution(
        std::optional<std::string> levelGroupId, std::string levelId, std::string gameMode);

    // The caller applies each answer to its level.
    static engine::Task<Response<std::vector<RolloverSettings>>> SetLevelLeaderboardSeasons(
        engine::List<std::string> levelIds, RolloverCadence);
    static engine::Task<Response<PeriodHistory>> GetLevelLeaderboardPeriods(std::string levelId, int skip, int limit,
                                                                            engine::Cancel = {});
    // Without a period, the board of all time. The server chooses a mode that is not given.
    static engine::Task<Response<PeriodBoard>> GetLevelPeriodLeaderboardData(std::string levelId,
                                                                             std::optional<engine::DateTime> periodStartUtc,
                                                                             std::string gamemode, int skip, int limit,
                                                                             engine::Cancel = {});

    // Progress through a league. With nobody signed in, both calls succeed, and send nothing.
    static std::string ProgressKey(std::string_view levelId, int levelIndex);
    static engine::Task<Response<LevelGroupProgressResult>> GetLevelGroupProgress(std::string levelGroupId,
                                                                                  engine::Cancel = {});
    static engine::Task<Response<>> IncrementLevelGroupProgress(std::string levelGroupId, std::string levelId,
                                                                int levelIndex);
};

}  // namespace game
