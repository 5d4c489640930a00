#pragma once

#include <cstddef>
#include <span>

namespace game {

// A method that the game calls in scripts, if they have it with exactly these parameters.
struct ScriptEvent {
    const char *category, *name, *parameters, *description;

    std::size_t ParameterCount() const;
};

std::span<const ScriptEvent> ScriptEvents();

}  // namespace game
