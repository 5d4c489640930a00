#pragma once

#include <string>
#include <vector>

#include "game/framework/localization/language_key.h"
#include "game/online/levels/leagues/level_group.h"

// Facts about leagues, for the screens that show them.
namespace game {

namespace LeagueCountdown {
std::string FormatRemaining(double seconds);           // a text like "1D 4H" or "59M"
std::string FormatEndedOn(engine::DateTime utc);       // a text like "MAR 07", with the year unless it is the present one
std::string StateOf(const LevelGroup&, bool running);  // "ENDS IN 1D 4H", "ENDED MAR 07". Empty: it does not end
std::string TimeAgo(engine::DateTime utc, engine::DateTime now);  // a text like "5M AGO" or "YESTERDAY"
}  // namespace LeagueCountdown

// Puts texts into a pattern like "{0} / {1}". In Arabic, texts that are merely joined stand the wrong way round.
template <class... A> LanguageKey Compose(const char* pattern, const A&... parts) {
    return LanguageKey::Raw("").With(std::string(pattern), parts...);
}

std::string PointsText(int points);  // "1,250 PTS"
int PointsForRank(int rank);  // league points for a place on an event's board: 10 for the first, 0 from the eleventh on

// The tags in a text, which blanks or commas part: eight at most, each once.
std::vector<std::string> ReadTags(std::string_view typed);

// A level's modes that can be an event of a league, by their tags. Free roam cannot.
std::vector<std::string> LeagueGameModes(const PublishedLevel&);
// `preferred` if the level has it, else its first mode
std::string ResolveLevelGameMode(const PublishedLevel&, const std::string& preferred);

}  // namespace game
