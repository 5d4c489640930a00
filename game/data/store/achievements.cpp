#include "game/data/store/achievements.h"

#include "engine/core/log.h"
#include "game/ui/menus/scoring.h"

namespace game {

void Database::ReportAchievement(std::string_view key) { engine::Log::Info("Achievement: " + Scoring::GetKey(key)); }

}  // namespace game
