#include "game/data/store/achievements.h"

#include "game/framework/util/scoring.h"
#include "game/shell/game_mode_machine.h"

namespace game {

void Database::ReportAchievement(std::string_view key) {
    if (GameModeMachine* machine = GameModeMachine::Instance())
        machine->nativePlatform.ReportAchievementProgress(Scoring::GetKey(key), 1);
}

}  // namespace game
