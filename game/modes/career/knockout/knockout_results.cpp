// The end of a knockout event: places, money, and what outlasts it.
#include <utility>

#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/career/results_table.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

namespace game {

void GameModeKnockout::OnRaced(const Fixture& fixture) {
    const DragResult* const best = fixture.FindBestResult(profileTruck_.oid);
    if (sideBySide_ || !best) return;
    ReportScore("DRAG_" + std::to_string(levelAsset_.oid), int64_t(best->Total() * 1000));
    ReportScore("TOTAL_DRAG", int64_t(Database::GetTotalDragTime()));
}

static Winnings WinningsIn(const Fixture& fixture, const LevelAsset& level, int truck) {
    return {Prizes::ForEvent(level, fixture.FindOverallPosition(truck)),
            Prizes::DragSponsor(level, {.fastest = fixture.fastestDrag == truck,
                                        .longestLead = fixture.longestLead == truck,
                                        .crowdFavourite = fixture.biggestScore == truck})};
}

void GameModeKnockout::PayInAdvance(int cash) {
    if (cash == advance_) return;
    Database::profile->AddCash(cash - std::exchange(advance_, cash));
    Database::Save();
}

void GameModeKnockout::OnDecided(const Fixture& fixture) {
    TruckRoot& truck = *Generator::Trucks::playerTruck;
    truck.SaveDamage();
    const int place = fixture.FindOverallPosition(profileTruck_.oid);
    Database::SaveTogether([&] {
        PayInAdvance(0);
        Pay(WinningsIn(fixture, levelAsset_, profileTruck_.oid), *endScreen_, sideBySide_ ? "side_by_side" : "drag");
        if (place == 1) levelUnlocked_ = UnlockPrizeLevel(levelAsset_, entry_.championshipResults.has_value());
        if (entry_.championshipResults)
            Database::AddChampionshipResults(*entry_.championshipResults, fixture.results.positions);
    });
    if (entry_.championshipResults) UIPause::HideRestart();  // a restart would take the place of the next event
    if (place <= 3) CountUp("TOP_3_WINS");
    if (place != 1) return;
    CountUp("wins");
    CheckAchievementsOnFinish(truck.damageController->Total());
}

void GameModeKnockout::ShowResults() {
    const Fixture& fixture = knockout_->fixture;
    const std::vector<int>& positions = fixture.results.positions;
    std::vector<ResultsRow> rows;
    for (std::size_t i = 0; i < (sideBySide_ ? 8 : positions.size()); i++)
        rows.push_back(
            {positions[i], positions[i] == profileTruck_.oid, "", Prizes::ForEvent(levelAsset_, int(i) + 1).Cash()});
    endScreen_->SetVisibility(true);
    endScreen_->ShowWinnings(Generator::Trucks::playerTruck->damageController->Total());
    endScreen_->OnCheckRacePosition(fixture.FindOverallPosition(profileTruck_.oid));
    FillResultsTable(*endScreen_->positions, rows);
}

}  // namespace game
