#include "game/screens/leagues/league_posts.h"

#include "engine/core/log.h"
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

std::optional<LeaguePost> LeaguePost::From(const Parse::Data& row) {
    const auto createdAt = UtcFromMs(row["createdAt"]);
    const std::string& id = row["id"].Text();
    if (!createdAt || id.empty()) return {};
    return LeaguePost{row["authorName"].Text(), row["message"].Text(), *createdAt, std::make_shared<PostReactions>(id, row)};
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
