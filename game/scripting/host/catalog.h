#pragma once

#include "game/scripting/host/problem.h"

namespace VYRGames::Scripting::Modding {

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

// What the runtime needs to know of a script that a level carries.
struct IModEntry {
    std::string Id{}, Name{}, Source{}, Path{};
    bool Enabled = true;
    std::string Scope{ModScopes::Global};
    TextMap Values{};  // of its settings, by field
    TextMap Files{};
};

// For lists of any kind of pointer to entries.
struct ModCatalog {
    // The mode of that id, enabled or not; without an id the first that is enabled.
    template <class P> static P ModeToPlay(const std::vector<P>& modes, const std::optional<std::string>& id, auto canRun) {
        for (const P& mode : modes)
            if ((id ? mode->Id == *id : mode->Enabled) && canRun(*mode)) return mode;
        return nullptr;
    }
    template <class P> static std::vector<P> ModsFor(std::vector<P> mods, std::string_view modeTag,
                                                     const std::optional<std::string>& customModeId) {
        std::erase_if(mods,
                      [&](const P& mod) { return !mod->Enabled || !ModScopes::RunsIn(mod->Scope, modeTag, customModeId); });
        return mods;
    }
    template <class P> static P Find(const std::vector<P>& entries, const std::string& id) {
        return ModeToPlay(entries, id, [](const auto&) { return true; });
    }
};

// The scripts of a level, as the editors show them.
struct ModLevelChoice {
    std::string Value, Label;
    bool Enabled = true;
};

struct ModLevelMissing {
    std::string Field, Label, Message;
};

struct ModLevelEntry {
    std::string Id, Name, Path;
    std::vector<std::string> Files;
    bool Enabled = false, Running = false;
    std::optional<std::string> CompileError, Problem;
    std::vector<ModLevelMissing> Missing;
    int AiTrucks = 0;
    std::string Scope;
    std::optional<std::string> NotUsedIn;
    std::optional<std::string> OriginSource, OriginItem;  // "community" and an id, or "templates" and "modes/Name"
    int OriginVersion = 0;
    bool Update = false;  // its origin has a newer version
};

struct ModLevel {
    static constexpr std::string_view AiTrucksField = "aiTrucks",
                                      ScopeField = "scope";  // settings that the level holds itself

    std::string Name;
    std::vector<ModLevelChoice> BuiltInModes, Scopes;
    int MaxAiTrucks = 3;
    std::vector<ModLevelEntry> Modes, Mods;
};

}  // namespace VYRGames::Scripting::Modding
