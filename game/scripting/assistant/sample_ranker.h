#pragma once

#include "game/scripting/ide/profile.h"

namespace game {

// Finds the examples that are closest to what a player asks for.
struct ScriptSampleRanker {
    struct Wanted {
        std::string_view request, kind{};  // "": of any kind
        bool ui = false;                   // true: one of the samples shall have a screen
        int budget = 0, count = 0;         // letters of all samples together; number of samples
        const NameList& capabilities;
    };

    // Returns the best samples first. If none fits the words, returns the smallest.
    static std::vector<const ScriptBundleTemplate*> PickSamples(const std::vector<ScriptBundleTemplate>&,
                                                                const std::map<std::string, NameList>& synonyms,
                                                                const Wanted&);
    static bool RequirementsMet(const ScriptBundleTemplate&, const NameList& capabilities);
};

}  // namespace game
