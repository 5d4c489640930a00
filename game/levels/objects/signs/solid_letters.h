#pragma once

#include <string_view>

#include "engine/scene/mesh.h"

namespace engine::ui {
class Font;
}

namespace game {

// A text in any font as a solid that is read along z. It stands on the origin, with its lines centred. Size and depth are in
// metres. Only its first 120 letters are built: levels come from strangers.
engine::MeshData SolidLetters(std::string_view text, engine::ui::Font*, float size, float depth);

}  // namespace game
