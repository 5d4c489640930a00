// The end of a knockout event: places, money, and what outlasts it.
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/career/results_table.h"
#include "game/shell/generator.h"

namespace game {

void GameModeKnockout::OnRaced(const Fixture& fixture) {
    const DragResult* const best = fixture.FindBestResult(profileTruck.OID);
    if (sideBySide || !best) return;
    ReportScore("DRAG_" + std::to_string(levelAsset.OID), int64_t(best->Total() * 1000));
    ReportScore("TOTAL_DRAG", int64_t(Database::GetTotalDragTime()));
}

static int SponsorMoney(const Fixture& fixture, const LevelAsset& level, int truck) {
    return (fixture.fastestDrag == truck ? level.fastestDragAward : 0) +
           (fixture.longestLead == truck ? level.longestLeadAward : 0) +
           (fixture.biggestScore == truck ? level.crowdFavouriteAward : 0);
}

void GameModeKnockout::DragFinished() {
    const Fixture& fixture = knockout->fixture;
    const std::vector<int>& positions = fixture.results.positions;
    std::vector<ResultsRow> rows;
    for (std::size_t i = 0; i < (sideBySide ? 8 : positions.size()); i++)
        rows.push_back({positions[i], positions[i] == profileTruck.OID, "", Prize(levelAsset, int(i) + 1)});

    const int place = fixture.FindOverallPosition(profileTruck.OID);
    const float damage = Generator::Trucks::PlayerTruck->damageController->Total();
    endScreen->SetVisibility(true);
    endScreen->ShowWinnings(Prize(levelAsset, place), SponsorMoney(fixture, levelAsset, profileTruck.OID), damage,
                            sideBySide ? "side_by_side" : "drag");
    endScreen->OnCheckRacePosition(place);
    FillResultsTable(*endScreen->positions, rows);

    if (place <= 3) CountUp("TOP_3_WINS");
    if (place == 1) {
        CountUp("wins");
        CheckAchievementsOnFinish(damage);
        levelUnlocked = UnlockPrizeLevel(levelAsset, entry.championshipResults.has_value());
    }
    if (entry.championshipResults) Database::AddChampionshipResults(*entry.championshipResults, positions);
}

}  // namespace game
