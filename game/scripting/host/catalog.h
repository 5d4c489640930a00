#pragma once

#include "game/scripting/host/problem.h"

namespace game {

// Where a mod runs: everywhere, in the built-in mode of that tag, or with one scripted mode.
struct ModScopes {
    static constexpr std::string_view Global = "global", CustomPrefix = "custom:";

    static std::string Custom(const std::string& modeId) { return std::string(CustomPrefix) + modeId; }
    static std::optional<std::string> CustomModeId(const std::string& scope) {
        return scope.starts_with(CustomPrefix) ? std::optional(scope.substr(CustomPrefix.size())) : std::nullopt;
    }
    static bool RunsIn(const std::string& scope, std::string_view modeTag, const std::optional<std::string>& customModeId) {
        return scope == Global || scope == modeTag || (customModeId && scope == Custom(*customModeId));
    }
};

// The data of a level's script that the runtime needs.
struct IModEntry {
    std::string id{}, name{}, source{}, path{};
    bool enabled = true;
    std::string scope{ModScopes::Global};
    TextMap values{};  // values of the script's settings, by field
    TextMap files{};
};

// Works for lists with any kind of pointer to entries.
struct ModCatalog {
    // The mode of that id, enabled or not; without an id the first that is enabled.
    template <class P> static P ModeToPlay(const std::vector<P>& modes, const std::optional<std::string>& id, auto canRun) {
        for (const P& mode : modes)
            if ((id ? mode->id == *id : mode->enabled) && canRun(*mode)) return mode;
        return nullptr;
    }
    template <class P> static std::vector<P> ModsFor(std::vector<P> mods, std::string_view modeTag,
                                                     const std::optional<std::string>& customModeId) {
        std::erase_if(mods,
                      [&](const P& mod) { return !mod->enabled || !ModScopes::RunsIn(mod->scope, modeTag, customModeId); });
        return mods;
    }
    template <class P> static P Find(const std::vector<P>& entries, const std::string& id) {
        return ModeToPlay(entries, id, [](const auto&) { return true; });
    }
};

// The scripts of a level, as the editors show them.
struct ModLevelChoice {
    std::string value, label;
    bool enabled = true;
};

struct ModLevelMissing {
    std::string field, label, message;
};

struct ModLevelEntry {
    std::string id, name, path;
    std::vector<std::string> files;
    bool enabled = false, running = false;
    std::optional<std::string> compileError, problem;
    std::vector<ModLevelMissing> missing;
    int aiTrucks = 0;
    std::string scope;
    std::optional<std::string> notUsedIn;  // if the mod runs in none of the playing modes: the names of these modes
    std::optional<std::string> originSource, originItem;  // "community" and an id, or "templates" and "modes/Name"
    int originVersion = 0;
    int update = 0;  // the newer version that its origin has; 0: none
};

struct ModLevel {
    static constexpr std::string_view AiTrucksField = "aiTrucks",
                                      ScopeField = "scope";  // settings that the level holds itself

    std::string name;
    std::vector<ModLevelChoice> builtInModes, scopes;
    int maxAiTrucks = 3;
    std::vector<ModLevelEntry> modes, mods;
};

}  // namespace game
