#pragma once

#include <string_view>

namespace game {

// On a described member: what its row does. Pressing the row's name shows it. Not for toggles, which are pressed themselves.
struct InspectableHelpAttribute {
    std::string_view text;  // a language key, and a literal
};

}  // namespace game
