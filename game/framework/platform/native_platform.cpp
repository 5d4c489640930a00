#include "game/framework/platform/native_platform.h"

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "game/framework/platform/native_platform_none.h"
#include "game/framework/qa/snagwire.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

using Service = std::shared_ptr<INativePlatform>;

Task<bool> SignIn(Service service) {
    if (service->IsAuthenticated()) co_return true;
    if (!co_await service->Login()) Log::Warning("Login attempt failed.");
    co_return service->IsAuthenticated();
}

// Saved games may be there without an account, so a failed sign-in does not matter.
template <class T, class F> Task<T> AskForSaves(Task<bool> loginCheck, Service service, F operation) {
    co_await std::move(loginCheck);
    if (!service->GetAvailability().isCloudSavingAvailable) co_return T{};
    co_return co_await operation(*service);
}

Task<> SignInThen(Service service, void (*open)(INativePlatform&)) {
    if (service->IsAuthenticated() || co_await service->Login()) open(*service);
}

GoalBuilder CoreGoal(const char* key, const char* instructions) {
    return Snagwire::Goal(key, key, instructions).Category("Core Gameplay");
}

void OpenLeaderboards(INativePlatform& service) {
    const bool available = service.GetAvailability().isLeaderboardsAvailable;
    CoreGoal("Open the leaderboards from the game", "Sign in, then open the leaderboards from the main menu.")
        .IsTrue(available, "leaderboards were not available after sign-in, so nothing opened");
    if (available) service.ShowLeaderboards();
}
void OpenAchievements(INativePlatform& service) {
    const bool available = service.GetAvailability().isAchievementsAvailable;
    CoreGoal("Open the achievements from the game", "Sign in, then open the achievements from the main menu.")
        .IsTrue(available, "achievements were not available after sign-in, so nothing opened");
    if (available) service.ShowAchievements();
}

bool IsBlank(const std::string& text) { return text.find_first_not_of(" \t\r\n") == text.npos; }

}  // namespace

NativePlatform::NativePlatform() : NativePlatform(std::make_shared<NativePlatformNone>()) {}
NativePlatform::NativePlatform(Service service) : platform_(std::move(service)) {}

bool NativePlatform::IsLoggedIn() const { return platform_->IsAuthenticated(); }
Task<bool> NativePlatform::LoginCheck() { return SignIn(platform_); }
void NativePlatform::Logout() {
    if (platform_->GetAvailability().isLogoutAvailable) platform_->Logout();
}

void NativePlatform::ReportScore(const std::string& leaderboardID, int64_t score) {
    if (score == 0 || IsBlank(leaderboardID)) return;
    const bool submittable = platform_->GetAvailability().isLeaderboardsAvailable && IsLoggedIn();
    CoreGoal("A finished run submits its score to the platform leaderboard", "Sign in, then finish a run with a score.")
        .IsTrue(submittable,
                "the score was not submitted: leaderboards unavailable or not signed in to Game Center/Play Games");
    if (submittable) platform_->SubmitScore(leaderboardID, score);
}

void NativePlatform::ReportAchievementProgress(const std::string& achievementID, double progress) {
    if (progress == 0 || IsBlank(achievementID)) return;
    const auto reported = sessionReportedAchievements_.find(achievementID);
    if (reported != sessionReportedAchievements_.end() && reported->second >= progress * 100) return;

    const double percent = std::clamp(std::nearbyint(progress * 1000) / 1000, 0.0, 1.0) * 100;
    sessionReportedAchievements_[achievementID] = percent;
    if (platform_->GetAvailability().isAchievementsAvailable && IsLoggedIn() && percent != 0)
        platform_->ReportAchievementProgress(achievementID, percent);
}

void NativePlatform::ShowLeaderboards() { SignInThen(platform_, &OpenLeaderboards).Forget(); }
void NativePlatform::ShowAchievements() { SignInThen(platform_, &OpenAchievements).Forget(); }

Task<std::vector<CloudSaveMetadata>> NativePlatform::GetCloudSaves() {
    return AskForSaves<std::vector<CloudSaveMetadata>>(LoginCheck(), platform_,
                                                       [](INativePlatform& p) { return p.GetCloudSaves(); });
}
Task<std::optional<DateTime>> NativePlatform::GetMostRecentSaveTimestamp() {
    return AskForSaves<std::optional<DateTime>>(LoginCheck(), platform_,
                                                [](INativePlatform& p) { return p.GetMostRecentSaveTimestamp(); });
}
Task<bool> NativePlatform::SaveToCloud(Bytes data, Bytes thumbnail, std::string filename) {
    return AskForSaves<bool>(LoginCheck(), platform_,
                             [=](INativePlatform& p) { return p.SaveToCloud(data, thumbnail, filename); });
}
Task<std::optional<Bytes>> NativePlatform::LoadFromCloud(std::string filename, std::string deviceName) {
    return AskForSaves<std::optional<Bytes>>(LoginCheck(), platform_,
                                             [=](INativePlatform& p) { return p.LoadFromCloud(filename, deviceName); });
}
Task<bool> NativePlatform::DeleteCloudSave(std::string filename) {
    return AskForSaves<bool>(LoginCheck(), platform_, [=](INativePlatform& p) { return p.DeleteCloudSave(filename); });
}

}  // namespace game
