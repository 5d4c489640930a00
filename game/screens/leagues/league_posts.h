#pragma once

#include <optional>
#include <vector>

#include "game/screens/leagues/league_reactions.h"

namespace game {

// An announcement by a league's owner, in the form in which the server sends it. Incomplete ones are left out, and logged.
struct LeaguePost {
    std::string author, message;
    engine::DateTime createdAt;
    std::shared_ptr<PostReactions> reactions;

    static std::optional<LeaguePost> From(const engine::Parse::Data&);
    static std::vector<LeaguePost> ListFrom(const engine::Parse::Map& answer);  // newest first
};

struct LeagueSeason {
    int number = 0;
    engine::DateTime start;
    std::optional<engine::DateTime> end;  // none: the season is still running
    bool isLoaded = false;                // whether its posts have been loaded
    std::vector<LeaguePost> posts = {};

    std::string Dates() const;  // a text like "DEC 20 – DEC 27"

    static std::optional<LeagueSeason> From(const engine::Parse::Data&);
    // Newest first. The newest one has its announcements
    static std::vector<LeagueSeason> ListFrom(const engine::Parse::Map& league);
};

}  // namespace game
