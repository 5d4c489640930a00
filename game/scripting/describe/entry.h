#pragma once

#include <optional>

#include "game/scripting/host/properties.h"

namespace game {

enum class AiEntryState { Off, On, Running, NeedsFix };

// A mode or a mod of the open level, as the player who describes it sees it.
struct AiEntryInfo {
    std::string id{}, kind{}, name{}, path{}, source{};
    TextMap files{}, values{};
    ScriptProperties properties{};
    AiEntryState state = AiEntryState::Off;
    std::string problem{};  // why the script was stopped, if it needs a fix
};

// The state of an entry at one moment, so that a change can be undone.
struct AiSnapshot {
    std::string kind{}, name{}, source{};
    TextMap files{}, values{};

    static AiSnapshot Of(const AiEntryInfo& entry) {
        return {entry.kind, entry.name, entry.source, entry.files, entry.values};
    }
};

}  // namespace game
