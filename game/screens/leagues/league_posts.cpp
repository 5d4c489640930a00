#include "game/screens/leagues/league_posts.h"

#include "engine/core/log.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"

using namespace engine;

namespace game {

template <class T> static std::vector<T> ReadRows(const Parse::Data& list) {
    std::vector<T> rows;
    for (const Parse::Data& data : list.List())
        if (auto row = T::From(data)) rows.push_back(std::move(*row));
        else Log::Warning("[League] A row of its announcements is broken.");
    return rows;
}

using Language::GetTranslation;

static std::string NamesOf(const Parse::Data& events) {
    std::string names;
    for (const Parse::Data& event : events.List())
        names += (names.empty() ? "" : ", ") +
                 GetTranslation(Compose("{0} ({1})", event["name"].Text(), GameModeData::NameOf(event["mode"].Text())));
    return names;
}

// The text that is shown by itself when the owner has changed the running season.
static std::string DescribeChange(const Parse::Data& change) {
    std::string text = GetTranslation({"league_changed", "The season has changed."});
    const auto add = [&](const char* field, const LanguageKey& line) {
        if (change[field]) text += "\n" + GetTranslation(line);
    };
    const auto end = UtcFromMs(change["end"]);
    add("end", end && change["end"].Long() > 0
                   ? LanguageKey("league_changed_end", "It ends on {0}.").With(LeagueCountdown::FormatEndedOn(*end))
                   : LanguageKey("league_changed_no_end", "It doesn't end any more."));
    add("removed", LanguageKey("league_changed_removed", "Removed: {0}. Points from there still count.")
                       .With(NamesOf(change["removed"])));
    add("added", LanguageKey("league_changed_added", "New: {0}").With(NamesOf(change["added"])));
    add("failures", change["failures"].Bool()
                        ? LanguageKey("league_changed_failures", "Trucks can break down.")
                        : LanguageKey("league_changed_no_failures", "Trucks don't break down any more."));
    return text;
}

std::optional<LeaguePost> LeaguePost::From(const Parse::Data& row) {
    const auto createdAt = UtcFromMs(row["createdAt"]);
    const std::string& id = row["id"].Text();
    if (!createdAt || id.empty()) return {};
    return LeaguePost{row["authorName"].Text(),
                      row["change"] ? DescribeChange(row["change"]) : OnlineChat::Passed(row["message"].Text()), *createdAt,
                      std::make_shared<PostReactions>(id, row)};
}

std::vector<LeaguePost> LeaguePost::ListFrom(const Parse::Map& answer) {
    return ReadRows<LeaguePost>(answer["announcements"]);
}

std::optional<LeagueSeason> LeagueSeason::From(const Parse::Data& row) {
    const auto start = UtcFromMs(row["start"]);
    if (!start || !row["number"]) return {};
    return LeagueSeason{GetInt(row["number"]), *start, UtcFromMs(row["end"])};
}

std::vector<LeagueSeason> LeagueSeason::ListFrom(const Parse::Map& league) {
    auto seasons = ReadRows<LeagueSeason>(league["seasons"]);
    if (!seasons.empty()) seasons[0].posts = LeaguePost::ListFrom(league), seasons[0].isLoaded = true;
    return seasons;
}

std::string LeagueSeason::Dates() const {
    const std::string from = LeagueCountdown::FormatEndedOn(start);
    return end ? from + " – " + LeagueCountdown::FormatEndedOn(*end) : from;
}

}  // namespace game
