#include "game/screens/levels/leaderboards/season_labels.h"

#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;
using namespace game;

namespace game {

LanguageKey NameOf(std::optional<RolloverCadence> cadence) {
    static const LanguageKey names[] = {{"lb_monthly", "Monthly"},
                                        {"lb_quarterly", "Quarterly"},
                                        {"lb_yearly", "Yearly"},
                                        {"lb_unlimited", "Unlimited"},
                                        {"lb_hourly", "Hourly"}};
    return cadence ? names[int(*cadence)] : LanguageKey("lb_all_time", "All-time");
}

std::string SeasonLabel(DateTime start, std::optional<DateTime> end, std::optional<RolloverCadence> fullCadence,
                        DateTime now) {
    constexpr int64_t kDay = 24 * 60 * 60 * DateTime::kTicksPerSecond;
    const auto date = [](DateTime at, const char* format) { return FormatDate(at, format, Language::FormattingCulture()); };
    const auto dayMonth = [&](DateTime at) {
        return date(at, at.Fields().year == now.Fields().year ? "d MMM" : "d MMM yyyy");
    };
    if (fullCadence == RolloverCadence::Yearly) return date(start, "yyyy");
    if (fullCadence == RolloverCadence::Monthly) return date(start, "MMM yyyy");
    if (fullCadence == RolloverCadence::Quarterly)
        return Language::GetTranslation(
            LanguageKey("lb_history_quarter", "Q{0} {1}").With((start.Fields().month - 1) / 3 + 1, start.Fields().year));
    if (!end) return Language::GetTranslation(LanguageKey("lb_history_since", "Since {0}").With(dayMonth(start)));
    if (end->ticks - start.ticks < kDay) return FormatRolloverInstant(start);
    const DateTime lastMoment{end->ticks - 1, true};
    return Language::GetTranslation(
        LanguageKey("lb_history_range", "{0} – {1}").With(dayMonth(start), dayMonth(lastMoment)));
}

std::vector<std::string> SeasonLabels(const RolloverSettings& season, const std::vector<PastPeriod>& past) {
    if (!season.periodStartUtc) return {};
    const DateTime start = *season.periodStartUtc;
    const bool isFull = PeriodStartAtOrBefore(season.cadence, start) == start;
    std::vector labels{SeasonLabel(start, season.nextRolloverUtc, isFull ? std::optional(season.cadence) : std::nullopt)};
    for (const PastPeriod& period : past) labels.push_back(SeasonLabel(period.startUtc, period.endUtc, period.cadence));
    labels.push_back(Language::GetTranslation({"lb_history_all_time", "ALL-TIME"}));
    return labels;
}

}  // namespace game
