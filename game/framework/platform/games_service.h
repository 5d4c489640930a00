#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/date_time.h"
#include "engine/core/task.h"
#include "game/framework/platform/saved_career.h"

namespace game {

struct CloudSaveMetadata {
    std::string name, deviceName;
    engine::DateTime lastModified;
    engine::Bytes thumbnail;
    SavedCareer career = {};  // without the list of earlier states that it came from
    bool isLatest = true;     // no other saved game beside it has gone on from it
    bool hasGoneOn = false;   // whether the career has gone on from the one that was named in the request
};

// The games service of a platform: accounts, leaderboards, achievements, saved games. The game uses it only through
// NativePlatform.
class INativePlatform : public std::enable_shared_from_this<INativePlatform> {
public:
    struct Availability {
        bool isLoginAvailable = false, isLogoutAvailable = false;
        bool isLeaderboardsAvailable = false, isAchievementsAvailable = false;
        bool isCloudSavingAvailable = false;
    };

    virtual ~INativePlatform() = default;
    virtual Availability GetAvailability() const = 0;

    virtual bool IsAuthenticated() const = 0;  // there is a player, and they are signed in
    virtual engine::Task<bool> Login() = 0;
    virtual void Logout() = 0;

    virtual void SubmitScore(const std::string& leaderboardID, int64_t score) = 0;
    virtual void ShowLeaderboards() = 0;
    virtual void ShowAchievements() = 0;
    virtual void ReportAchievementProgress(const std::string& achievementID, double percent) = 0;

    virtual engine::Task<std::vector<CloudSaveMetadata>> GetCloudSaves() = 0;
    virtual engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp() = 0;
    virtual engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail, std::string filename) = 0;
    virtual engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName) = 0;
    virtual engine::Task<bool> DeleteCloudSave(std::string filename) = 0;
};

}  // namespace game
