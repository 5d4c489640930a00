#include "game/screens/leagues/league_facts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {

using Language::GetTranslation;

std::string LeagueCountdown::FormatRemaining(double seconds) {
    const int minutes = int(seconds / 60), hours = minutes / 60;
    if (hours >= 24) return GetTranslation(LanguageKey("league_time_dh", "{0}D {1}H").With(hours / 24, hours % 24));
    if (hours >= 1) return GetTranslation(LanguageKey("league_time_hm", "{0}H {1}M").With(hours, minutes % 60));
    return GetTranslation(LanguageKey("league_time_m", "{0}M").With(std::max(minutes, 1)));
}

std::string LeagueCountdown::FormatEndedOn(DateTime utc) {
    const bool thisYear = utc.Local().Fields().year == DateTime::Now().Local().Fields().year;
    const LanguageKey format =
        thisYear ? LanguageKey("league_date", "MMM dd") : LanguageKey("league_date_year", "MMM dd, yyyy");
    return InCapitals(FormatDate(utc.Local(), GetTranslation(format), Language::GetDateTimeFormatInfo()));
}

std::string LeagueCountdown::StateOf(const LevelGroup& league, bool running) {
    const auto &completed = league.completedRotationEndUtc, end = completed ? completed : league.NextResetUtc();
    const double left = end ? end->SecondsSince(DateTime::Now()) : 0;
    if (completed && left <= 0) return GetTranslation(LanguageKey("ended_on", "ENDED {0}").With(FormatEndedOn(*completed)));
    // Shown even to players who have driven all events, since others may still race.
    const bool goesOn = (running || completed) && left > 0;
    return goesOn ? GetTranslation(LanguageKey("ends_in", "ENDS IN {0}").With(FormatRemaining(left))) : "";
}

std::string LeagueCountdown::TimeAgo(DateTime utc, DateTime now) {
    const int minutes = int(now.SecondsSince(utc) / 60), hours = minutes / 60, days = hours / 24;
    if (minutes < 1) return GetTranslation({"announce_just_now", "JUST NOW"});
    if (hours < 1) return GetTranslation(LanguageKey("announce_minutes_ago", "{0}M AGO").With(minutes));
    if (days < 1) return GetTranslation(LanguageKey("announce_hours_ago", "{0}H AGO").With(hours));
    if (days == 1) return GetTranslation({"announce_yesterday", "YESTERDAY"});
    return GetTranslation(LanguageKey("announce_days_ago", "{0}D AGO").With(days));
}

std::string PointsText(int points) {
    return Language::GetTranslation(LanguageKey("points_value", "{0} PTS").With(NumberText(points)));
}

int PointsForRank(int rank) { return rank < 1 ? 0 : std::max(11 - rank, 0); }

std::vector<std::string> ReadTags(std::string_view typed) {
    constexpr std::size_t kMost = 8;
    constexpr std::string_view kBetween = " ,\t\r\n";
    std::vector<std::string> tags;
    for (std::size_t end = 0; tags.size() < kMost;) {
        const std::size_t begin = typed.find_first_not_of(kBetween, end);
        if (begin == typed.npos) break;
        end = std::min(typed.find_first_of(kBetween, begin), typed.size());
        const std::string tag(typed.substr(begin, end - begin));
        if (std::ranges::none_of(tags, [&](const std::string& one) { return InCapitals(one) == InCapitals(tag); }))
            tags.push_back(tag);
    }
    return tags;
}

std::vector<std::string> LeagueGameModes(const PublishedLevel& level) {
    std::vector<std::string> tags;
    for (const auto& [tag, players] : level.GameModeData())
        if (tag != "FREEROAM") tags.push_back(tag);
    return tags;
}

std::string ResolveLevelGameMode(const PublishedLevel& level, const std::string& preferred) {
    const auto modes = LeagueGameModes(level);
    return modes.empty() || std::ranges::count(modes, preferred) ? preferred : modes.front();
}

}  // namespace game
