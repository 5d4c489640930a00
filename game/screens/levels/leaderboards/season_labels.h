#pragma once

#include <string>
#include <vector>

#include "game/framework/localization/language_key.h"
#include "game/online/levels/boards/seasons.h"

namespace game {

LanguageKey NameOf(std::optional<RolloverCadence>);  // nothing: the name of the board of all time

// "2026", "Q3 2026" or "Jul 2026" if the season fills such a period; otherwise its first and last day.
std::string SeasonLabel(engine::DateTime start, std::optional<engine::DateTime> end,
                        std::optional<RolloverCadence> fullCadence, engine::DateTime now = engine::DateTime::Now());

// The boards to choose from: the current one, the past ones, that of all time. None for a level without seasons.
std::vector<std::string> SeasonLabels(const RolloverSettings&, const std::vector<PastPeriod>&);

}  // namespace game
