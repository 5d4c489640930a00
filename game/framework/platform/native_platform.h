#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/framework/platform/games_service.h"

namespace game {

// The game's one door to the games service of the platform. It may always be called: what the service does not offer, or
// not to a player who is signed out, does nothing and gives an empty answer.
class NativePlatform {
public:
    static inline NativePlatform* ofGame = nullptr;  // only set while the game runs

    NativePlatform();  // with the service of the platform that the game runs on
    explicit NativePlatform(std::shared_ptr<INativePlatform>);

    bool IsLoggedIn() const;
    engine::Task<bool> LoginCheck();  // signs the player in if necessary; true: they are signed in now
    void Logout();

    void ReportScore(const std::string& leaderboardID, int64_t score);
    // 0 to 1; does nothing if as much was reported before
    void ReportAchievementProgress(const std::string& achievementID, double progress);
    void ShowLeaderboards();  // only call this and the next function after signing in
    void ShowAchievements();

    // Saved games. Each tries to sign in first.
    engine::Task<std::vector<CloudSaveMetadata>> GetCloudSaves();
    engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp();
    engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail = {}, std::string filename = {});
    engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName);
    engine::Task<bool> DeleteCloudSave(std::string filename);

private:
    std::shared_ptr<INativePlatform> platform_;
    std::map<std::string, double> sessionReportedAchievements_;  // the last reported percentage of each achievement
};

}  // namespace game
