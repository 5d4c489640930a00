#pragma once

#include "game/scripting/host/problem.h"

namespace game {

// Chapters on scripts that any game can take into its guide. A line "<!-- vyr:guide limits -->" there stands for a whole
// chapter, and "<<log>>" in a chapter for what that is in this game.
struct ScriptGuide {
    static constexpr const char *CustomUi = "custom-ui", *EngineApi = "engine-api", *Limits = "limits",
                                *VmGotchas = "vm-gotchas";

    static const TextMap& Sections();  // Markdown, from content/ScriptDocs/Guide
    // Throws engine::ArgumentError if there is no such chapter, or no value for one of its slots.
    static std::string Expand(std::string_view markdown, const TextMap& values);
};

}  // namespace game
