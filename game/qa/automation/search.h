#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/io/json.h"
#include "game/qa/automation/sight.h"

namespace game {

// Finds what a tester describes, by all conditions together. Every step of a tour takes one in place of a name:
//     tap "type=Button; near=Volume; direction=right; index=1"
// Letter case doesn't count. In patterns * stands for anything, and | parts several: "Yes | O*". Before a key, "not" asks for
// what doesn't fit, and "exact" (for texts and names) minds letter case: "exact text=OK; not type=Button".
class Search {
public:
    enum class Side { None, Right, Below, Left, Above };

    static std::optional<Search> Of(const Json::Map& target);   // {"text":"PLAY","index":1}; none: it names nothing
    static std::optional<Search> Read(std::string_view words);  // the form above; none: it is a plain text
    std::string Words() const;
    std::string ToString() const;  // Text("PLAY").Near("Volume", Right)
    std::string Code() const;      // new Search().Text("PLAY").Near("Volume", Direction.Right), as scripts write it
    Json::Map Target() const { return {{"search", Words()}}; }  // for Of

    // One more condition, by a key of Of
    Search& Add(std::string_view key, std::string pattern, Side = Side::None, bool isExact = false);
    Search& Not() { return isNextNegated_ = true, *this; }  // the next condition must not hold

    int index = 0;  // chooses one if several match. The one nearest to the camera is 0
    bool includeInactive = false, includeOffScreen = false;

    std::vector<Sight> FindAll() const;  // everything that matches now
    bool Fits(const Sight&) const;       // also if it is inactive or off the screen

    // For an error message when nothing was found: what is on the screen, and what fits partly.
    std::string Explain(double seconds) const;

    // Descriptions that fit only this element or object, the shortest first
    static std::vector<std::string> WordsFor(const Sight&, std::size_t most = 1);

private:
    friend struct Matcher;
    struct Condition {
        std::string_view key;  // one of kKeys
        std::string pattern;
        Side side = Side::None;
        bool isNegated = false, isExact = false;

        std::string Key() const;  // with "not " and "exact " before it
    };
    static const std::string_view kKeys[];
    static std::optional<Condition> Named(std::string_view key);  // without a pattern. None: nothing is found by that
    static std::string TextOf(const Condition&);

    using Pairs = std::vector<std::pair<std::string, std::string>>;
    static std::optional<Search> Make(const Pairs&);

    std::vector<Condition> conditions_;
    bool isNextNegated_ = false;
};

// Waits for it, until it has been the same for three frames. None: the time was over.
engine::Task<std::optional<Sight>> Find(Search, double seconds);
engine::Task<std::vector<Sight>> FindAll(Search, double seconds);  // the same for all that fits

bool MatchesPattern(std::string_view text, std::string_view pattern, bool isExact = false);

}  // namespace game
