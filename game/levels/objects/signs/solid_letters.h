#pragma once

#include <string_view>

#include "engine/scene/mesh.h"

namespace engine::ui {
class Font;
}

namespace game {

inline constexpr int kMostSolidLetters = 120;  // limit for one text, since levels come from strangers

// A text in any font as a solid that is read along z. It stands on the origin, with its lines centred. Size and depth are in
// metres.
engine::MeshData SolidLetters(std::string_view text, engine::ui::Font*, float size, float depth);

}  // namespace game
