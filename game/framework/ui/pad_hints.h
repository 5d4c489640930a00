#pragma once

#include <span>
#include <string_view>

#include "engine/ui/doc/element.h"

namespace game {

bool UsesPad();  // the player's hands are on a controller, not on keys or the mouse

// What one of a controller's buttons does on a page: {"LB / RB", "Change tab"}.
struct PadHint {
    std::string_view button, does;  // `does` is translated
};

inline constexpr PadHint kPadNavigates{"D-PAD", "Navigate"}, kPadSelects{"A", "Select"}, kPadGoesBack{"B", "Back"};

// A line at the foot of the screen, while the player uses a controller; the document above it gives way. Call it in each
// frame, with texts that stay. Dialogs do it by themselves: they override PadHints.
void ShowPadHints(engine::ui::doc::Element& root, std::span<const PadHint>);

}  // namespace game
