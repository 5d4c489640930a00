#pragma once

#include <map>
#include <string>

#include "engine/core/path.h"
#include "game/framework/platform/games_service.h"

namespace game {

// For platforms without a games service. Everybody who uses the machine counts as signed in. Saved games are folders in
// "CloudSaves", beside the save store. Achievements are lines in the log, and there are no leaderboards.
class NativePlatformNone : public INativePlatform {
public:
    Availability GetAvailability() const override;
    bool IsAuthenticated() const override { return true; }
    engine::Task<bool> Login() override { co_return true; }
    void Logout() override {}

    void SubmitScore(const std::string& leaderboardID, int64_t score) override {}
    void ShowLeaderboards() override;
    void ShowAchievements() override;
    void ReportAchievementProgress(const std::string& achievementID, double percent) override;

    engine::Task<std::vector<CloudSaveMetadata>> GetCloudSaves() override;  // the newest first
    engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp() override;
    engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail, std::string filename) override;
    engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName) override;
    engine::Task<bool> DeleteCloudSave(std::string filename) override;

    static std::map<std::string, engine::Path> Archives();  // of all saved games, by their names. Any thread
};

}  // namespace game
