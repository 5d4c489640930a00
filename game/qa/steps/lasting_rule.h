#pragma once

namespace game {

// What may be so for a moment in any tour, but not for two seconds:
//     const LastingRule panel{&PanelRemains, "The event is over, but its panel is still shown"};
struct LastingRule {
    LastingRule(bool (*isThere)(), const char* says);
};

}  // namespace game
