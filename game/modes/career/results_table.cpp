#include "game/modes/career/results_table.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/end_screen.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/ordinals.h"

using namespace engine;

namespace game {

static void FillRow(UIEndPosition& shown, std::span<const ResultsRow> rows, std::size_t index) {
    const ResultsRow& row = rows[index];
    for (ui::sprite::Label* label : {shown.position.Get(), shown.score.Get(), shown.points.Get()})
        label->SetColour(row.isPlayer ? Colour{1, 1, 0, 1} : Colour::White());
    shown.position->Set(ToLocalizedOrdinal(int(index) + 1));
    shown.score->Set(Database::Truck(row.truck)->displayName);
    shown.points->Set(row.points);
    shown.cash->Set("$" + FormatNumber(row.prize, "N0"));
}

void FillResultsTable(UIEndPositions& table, std::span<const ResultsRow> rows) {
    const auto player = std::size_t(std::ranges::find_if(rows, &ResultsRow::isPlayer) - rows.begin());
    const std::size_t places = table.item.size(), last = rows.size() - std::min(rows.size(), places);
    const std::size_t first = std::min(player - std::min<std::size_t>(player, places / 2), last);
    for (std::size_t i = 0; i < places; i++) {
        const bool isTaken = first + i < rows.size();
        table.item[i]->GetObject().SetActive(isTaken);
        if (isTaken) FillRow(*table.item[i], rows, first + i);
    }
    const bool showsWinner = player >= 3;
    table.first->GetObject().SetActive(showsWinner);
    if (showsWinner) FillRow(*table.first, rows, 0);
}

}  // namespace game
