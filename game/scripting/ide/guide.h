#pragma once

#include "game/scripting/ide/workspace.h"

namespace game {

// Chapters that the guide of any game needs. Its text takes one up where a line says <!-- vyr:guide limits -->.
struct ScriptGuide {
    static constexpr std::string_view CustomUi = "custom-ui", EngineApi = "engine-api", Limits = "limits",
                                      VmGotchas = "vm-gotchas";

    static const TextMap& Sections();

    // Chapters have slots, like <<spawn>>, for the game's own words. Throws engine::ArgumentError if one has no value.
    static std::string Expand(std::string_view markdown, const TextMap& values);
};

}  // namespace game
