#pragma once

#include <map>

#include "game/OnlineLevelStore/published_level.h"

namespace KRB::OnlineLevelStore {

struct LevelCompletionResult {
    std::optional<std::map<std::string, bool>> NewlyCleared;  // by objective
    int TotalCleared = 0;
    int BestTime = 0;  // ms
    bool UnlockedNext = false;
};

// One entry on the leaderboard of a level. Only the server writes it.
class Leaderboards final : public engine::Parse::Record {
public:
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
    std::string DisplayScore() const;
    static bool IsTimeBased(std::string_view gameMode);  // then less is better

    // Gives the boards that want the replay of this run.
    static engine::Task<Response<std::vector<std::string>>> PostCommunityLevelScore(
        std::shared_ptr<PublishedLevel>, int score, int horsepower, int truckOID, std::string gamemode,
        std::string liveryId = {}, int bestCombo = 0, CloudFuncOptions = {});
    // For a level of a league. With nobody signed in it succeeds, and sends nothing.
    static engine::Task<Response<LevelCompletionResult>> PostLevelCompletion(
        std::string levelGroupId, std::shared_ptr<PublishedLevel>, int levelIndex, std::map<std::string, bool> objectives,
        int bestTime, int horsepower, int truckoid, std::string gamemode, std::string liveryId = {});
    static void ClearUserLeaderboardCache(std::string_view levelId, std::string_view gamemode);
};

}  // namespace KRB::OnlineLevelStore
