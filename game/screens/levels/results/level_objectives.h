#pragma once

#include <span>
#include <string>

#include "engine/ui/doc/basics.h"
#include "game/framework/localization/language_key.h"

namespace game {

// A goal of a run, in modes that have goals.
struct LevelObjective {
    LanguageKey text;
    bool cleared = false;
    std::string name = {};  // the name under which the server stores it; empty: it isn't stored
};

// A row with a star for each. Stars of those that were reached pop up, one after the other.
void AddObjectives(engine::ui::doc::Element& parent, std::span<const LevelObjective>);

}  // namespace game
