#include "game/shell/services/native_platform_none.h"

#include "engine/core/log.h"

using namespace engine;

namespace game {

static void Warn(const std::string& operation) {
    Log::Warning("NativePlatformNone:" + operation + ": No native platform selected");
}

NativePlatformNone::Availability NativePlatformNone::GetAvailability() const {
    return {.IsAchievementsAvailable = true, .IsCloudSavingAvailable = true};
}

bool NativePlatformNone::IsAuthenticated() const {
    Warn("get_UserProfile");
    return false;
}
Task<bool> NativePlatformNone::Login() {
    Warn("Login()");
    co_return true;
}
void NativePlatformNone::Logout() { Warn("Logout()"); }

void NativePlatformNone::SubmitScore(const std::string& leaderboardID, int64_t score) {
    Log::Info("Submitting test data with leaderboardID: " + leaderboardID + " and score: " + std::to_string(score));
}
void NativePlatformNone::ShowLeaderboards() { Warn("ShowLeaderboards()"); }
void NativePlatformNone::ShowAchievements() { Warn("ShowAchievements()"); }
void NativePlatformNone::ReportAchievementProgress(const std::string& achievementID, double percent) {
    Warn("ReportAchievementProgress()");
    if (float(percent) >= 100) Log::Info("<color=blue>Unlocked the acheivement: " + achievementID + "</color>");
}

Task<std::vector<CloudSaveMetadata>> NativePlatformNone::GetCloudSaves() {
    Warn("GetCloudSaves()");
    constexpr double kDay = 86'400;
    const DateTime now = DateTime::Now().Local();
    co_return std::vector<CloudSaveMetadata>{{"TestSave1", "Test Device", now, {}},
                                             {"TestSave2", "Test Device 2", now.After(-kDay), {}}};
}
Task<std::optional<DateTime>> NativePlatformNone::GetMostRecentSaveTimestamp() {
    Warn("GetMostRecentSaveTimestamp()");
    co_return DateTime::Now().Local();
}
Task<bool> NativePlatformNone::SaveToCloud(Bytes, Bytes, std::string) {
    Warn("SaveToCloud()");
    co_return true;
}
Task<std::optional<Bytes>> NativePlatformNone::LoadFromCloud(std::string, std::string) {
    Warn("LoadFromCloud()");
    co_return std::nullopt;
}
Task<bool> NativePlatformNone::DeleteCloudSave(std::string) {
    Warn("DeleteCloudSave()");
    co_return false;
}

}  // namespace game
