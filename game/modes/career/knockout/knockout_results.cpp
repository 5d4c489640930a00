// The end of a knockout event: places, money, and what outlasts it.
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/career/results_table.h"
#include "game/shell/generator.h"

namespace game {

void GameModeKnockout::OnRaced(const Fixture& fixture) {
    const DragResult* const best = fixture.FindBestResult(profileTruck_.oid);
    if (sideBySide_ || !best) return;
    ReportScore("DRAG_" + std::to_string(levelAsset_.oid), int64_t(best->Total() * 1000));
    ReportScore("TOTAL_DRAG", int64_t(Database::GetTotalDragTime()));
}

static int SponsorMoney(const Fixture& fixture, const LevelAsset& level, int truck) {
    return (fixture.fastestDrag == truck ? level.fastestDragAward : 0) +
           (fixture.longestLead == truck ? level.longestLeadAward : 0) +
           (fixture.biggestScore == truck ? level.crowdFavouriteAward : 0);
}

void GameModeKnockout::DragFinished() {
    const Fixture& fixture = knockout_->fixture;
    const std::vector<int>& positions = fixture.results.positions;
    std::vector<ResultsRow> rows;
    for (std::size_t i = 0; i < (sideBySide_ ? 8 : positions.size()); i++)
        rows.push_back({positions[i], positions[i] == profileTruck_.oid, "", PaidPrize(levelAsset_, int(i) + 1)});

    const int place = fixture.FindOverallPosition(profileTruck_.oid);
    const float damage = Generator::Trucks::playerTruck->damageController->Total();
    Generator::Trucks::playerTruck->SaveDamage();  // with the prize, whatever becomes of the program
    endScreen_->SetVisibility(true);
    endScreen_->ShowWinnings(Prize(levelAsset_, place), SponsorMoney(fixture, levelAsset_, profileTruck_.oid), damage,
                             sideBySide_ ? "side_by_side" : "drag");
    endScreen_->OnCheckRacePosition(place);
    FillResultsTable(*endScreen_->positions, rows);

    if (place <= 3) CountUp("TOP_3_WINS");
    if (place == 1) {
        CountUp("wins");
        CheckAchievementsOnFinish(damage);
        levelUnlocked_ = UnlockPrizeLevel(levelAsset_, entry_.championshipResults.has_value());
    }
    if (entry_.championshipResults) Database::AddChampionshipResults(*entry_.championshipResults, positions);
}

}  // namespace game
