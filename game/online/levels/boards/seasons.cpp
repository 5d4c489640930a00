#include "game/online/levels/boards/seasons.h"

#include <algorithm>

#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/online/levels/published_level.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr struct Cadence {
    std::string_view wire;
    int months;
    // in the order of the enumeration
} kCadences[] = {{"monthly", 1}, {"quarterly", 3}, {"yearly", 12}, {"unlimited", 0}, {"hourly", 0}};

std::optional<DateTime> PeriodStart(RolloverCadence cadence, DateTime utc, int periodsAhead) {
    if (cadence == RolloverCadence::Unlimited) return {};
    const DateTime::Calendar at = utc.Fields();
    if (cadence == RolloverCadence::Hourly)
        return DateTime::From({at.year, at.month, at.day, at.hour}).After(periodsAhead * 3600);
    const int months = kCadences[int(cadence)].months, month = ((at.month - 1) / months + periodsAhead) * months;
    return DateTime::From({at.year + month / 12, month % 12 + 1});
}

}  // namespace

std::optional<RolloverCadence> ParseCadence(std::string_view wire) {
    const auto found = std::ranges::find(kCadences, wire, &Cadence::wire);
    if (found == std::end(kCadences)) return {};
    return RolloverCadence(found - kCadences);
}
std::string_view WireTextOf(RolloverCadence cadence) { return kCadences[int(cadence)].wire; }

std::optional<DateTime> PeriodStartAtOrBefore(RolloverCadence cadence, DateTime utc) { return PeriodStart(cadence, utc, 0); }
std::optional<DateTime> PeriodStartAfter(RolloverCadence cadence, DateTime utc) { return PeriodStart(cadence, utc, 1); }

RolloverSettings RolloverSettings::FromLevel(const PublishedLevel& level, DateTime now) {
    RolloverSettings season{level.Id(), level.SeasonalLeaderboard(), level.LeaderboardRollover()};
    const std::optional<DateTime> anchor = level.LeaderboardSeasonAnchorUtc();
    if (!season.seasonal || !anchor) return season;
    season.periodStartUtc = std::max(PeriodStartAtOrBefore(season.cadence, now), anchor);
    season.nextRolloverUtc = PeriodStartAfter(season.cadence, now);
    return season;
}

bool RolloverSettings::EndsSeasonNow(RolloverCadence next, DateTime now) const {
    return seasonal && next != cadence && periodStartUtc && PeriodStartAtOrBefore(next, now) > periodStartUtc;
}

RolloverSettings ParseSettings(const Parse::Map& raw) {
    return {raw["levelId"].Text(), raw["seasonal"].Bool(),
            ParseCadence(raw["cadence"].Text()).value_or(RolloverCadence::Quarterly), UtcFromMs(raw["periodStart"]),
            UtcFromMs(raw["nextRolloverAt"])};
}

std::string SeasonStatus(const RolloverSettings& season) {
    if (season.nextRolloverUtc)
        return Language::GetTranslation(LanguageKey("lb_history_current_resets", "Current season resets {0}")
                                            .With(FormatRolloverInstant(*season.nextRolloverUtc)));
    if (season.periodStartUtc) return Language::GetTranslation({"lb_history_never_resets", "Current season never resets"});
    return Language::GetTranslation({"lb_rollover_classic", "All-time leaderboard"});
}

std::string FormatRolloverInstant(DateTime utc) {
    const DateTime local = utc.Local();
    const bool isThisYear = local.Fields().year == DateTime::Now().Local().Fields().year;
    const auto& culture = Language::FormattingCulture();
    return FormatDate(local, isThisYear ? "ddd d MMM" : "ddd d MMM yyyy", culture) + ", " + FormatDate(local, "t", culture);
}

}  // namespace game
