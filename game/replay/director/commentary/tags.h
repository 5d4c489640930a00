#pragma once

#include <string_view>
#include <vector>

#include "game/replay/director/filming/film_set.h"

// What happened, in the words by which the commentary's script is sorted. The fittest tag comes first.
namespace game::directing {

using Tags = std::vector<std::string_view>;

struct Tagged {
    Tags tags;  // empty: there is nothing to say
    bool big = false;
};

Tagged HighlightTags(const Footage&, const Moment&);
Tags OutroTags(const ReplayMeta&);
std::string_view ScriptMode(const ReplayMeta&);  // "drag", "race" or "freestyle"

struct FinalScores {
    explicit FinalScores(const FilmSet&);

    int mine, bestOther = 0;
    bool newLeader;
};

}  // namespace game::directing
