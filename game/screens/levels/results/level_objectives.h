#pragma once

#include <span>
#include <string>

#include "engine/ui/doc/basics.h"
#include "game/framework/localization/language_key.h"

namespace game {

// What a run was for, in modes that have such things.
struct LevelObjective {
    LanguageKey text;
    bool cleared = false;
    std::string name = {};  // by which the server keeps it; empty: it does not
};

// A row with a star for each. Stars of those that were reached pop up, one after the other.
void AddObjectives(engine::ui::doc::Element& parent, std::span<const LevelObjective>);

}  // namespace game
