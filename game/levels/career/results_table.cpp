#include "game/levels/career/results_table.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/label.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/end_screen.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/ordinals.h"
#include "game/levels/career/freestyle_ranking.h"

using namespace engine;

namespace game {

static void FillRow(UIEndPosition& row, const FreestyleRanking& ranking, std::size_t place, const LevelAsset& level) {
    const FreestyleResult& result = ranking.results.at(place);
    for (ui::sprite::Label* label : {row.position.Get(), row.score.Get(), row.points.Get()})
        label->SetColour(result.isPlayer ? Colour{1, 1, 0, 1} : Colour::White());
    const auto earnings = std::min<std::size_t>(std::size_t(result.position - 1), level.positionEarnings.size() - 1);
    row.position->Set(ToFormattedOrdinal(int(place) + 1));
    row.score->Set(Database::Truck(result.truck)->displayName);
    row.points->Set(FormatNumber(result.points, "N0"));
    row.cash->Set("$" + FormatNumber(level.positionEarnings[earnings], "N0"));
}

void FillResultsTable(UIEndPositions& table, const FreestyleRanking& ranking, const LevelAsset& level) {
    const std::size_t first = std::clamp<std::size_t>(ranking.playerPosition, 2, 9) - 2;
    for (std::size_t i = 0; i < table.item.size(); i++) FillRow(*table.item[i], ranking, first + i, level);
    const bool showsWinner = ranking.playerPosition >= 3;
    table.first->GetObject().SetActive(showsWinner);
    if (showsWinner) FillRow(*table.first, ranking, 0, level);
}

}  // namespace game
