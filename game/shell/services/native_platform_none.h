#pragma once

#include "game/framework/platform/games_service.h"

namespace game {

// For platforms without a games service. Nobody is ever signed in; saved games get answers to try the screens with.
class NativePlatformNone final : public VYRFramework::INativePlatform {
public:
    Availability GetAvailability() const override;
    bool IsAuthenticated() const override;
    engine::Task<bool> Login() override;
    void Logout() override;

    void SubmitScore(const std::string& leaderboardID, int64_t score) override;
    void ShowLeaderboards() override;
    void ShowAchievements() override;
    void ReportAchievementProgress(const std::string& achievementID, double percent) override;

    engine::Task<std::vector<VYRFramework::CloudSaveMetadata>> GetCloudSaves() override;
    engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp() override;
    engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail, std::string filename) override;
    engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName) override;
    engine::Task<bool> DeleteCloudSave(std::string filename) override;
};

}  // namespace game
