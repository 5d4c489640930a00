#include "game/run/drag/tables.h"

#include <algorithm>
#include <cmath>

#include "game/data/records/truck_asset.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/language.h"

namespace game {

static constexpr int kQualifiers = 8;
static constexpr float kNoTime = 60;  // seconds that count for a run which was not finished

static std::string Translated(std::string_view text) { return Language::GetTranslation({text, text}); }

// The difference between two times as players read them, with thousandths cut off.
static std::string Behind(float first, float time) {
    const auto shown = [](float seconds) { return std::floor(seconds * 1000); };
    return "+" + TimeHelperS::SmmmDot((shown(time) - shown(first) + 0.5f) / 1000);
}

HeatTexts TextsOf(const HeatResult::Side& side) {
    using enum HeatResult::Outcome;
    const bool timed = side.outcome == Timed;
    HeatTexts texts;
    texts.time = timed ? TimeHelperS::SSmmmDot(side.total) : Translated(side.outcome == DNF ? "DNF" : "FORFEIT");
    texts.reaction = !timed && side.reactionTime == 0 ? "00.000"
                     : side.reactionTime < 0          ? Translated("TOO EARLY")
                                                      : TimeHelperS::SmmmDot(side.reactionTime);
    std::ranges::transform(side.splits, texts.splits.begin(), [](float split) { return TimeHelperS::SSmmmDot(split); });
    return texts;
}

QualifyingTable QualifyingOf(const Fixture& fixture, int playerTruck, int rows) {
    const auto& order = fixture.dragResults;
    const auto player = std::ranges::find(order, playerTruck, &Fixture::DragResult::truck);
    const int own = int(player - order.begin()), first = std::clamp(own - 2, 0, int(order.size()) - rows);

    QualifyingTable table{.position = player->position,
                          .ownRow = std::size_t(own - first),
                          .qualified = fixture.NextRoundContains(playerTruck)};
    for (int place = first + 1; place <= first + rows; place++) {
        const auto& result = order[std::size_t(place - 1)];
        const bool timed = result.Total() < kNoTime;
        table.rows.push_back({place, Database::Truck(result.truck)->displayName,
                              timed ? TimeHelperS::SSmmmDot(result.Total()) : Translated("DNF"),
                              timed && place > 1 ? Behind(order[0].Total(), result.Total()) : "", result.isPlayer,
                              place <= kQualifiers});
    }
    return table;
}

}  // namespace game
