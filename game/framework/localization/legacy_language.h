#pragma once

#include <string_view>

namespace engine::ui::sprite {
class Label;
}

namespace game {

// Texts of the sprite menus, whose keys are the English texts.
struct LegacyLanguage {
    // Does nothing if there is no translation or no label.
    static void Update(engine::ui::sprite::Label*, std::string_view key);
};

}  // namespace game
