#include "game/data/store/achievements.h"

#include "game/framework/platform/native_platform.h"
#include "game/framework/util/scoring.h"

namespace game {

void Database::ReportAchievement(std::string_view key) {
    if (NativePlatform::ofGame) NativePlatform::ofGame->ReportAchievementProgress(Scoring::GetKey(key), 1);
}

}  // namespace game
