#pragma once

#include "engine/core/shapes.h"
#include "engine/render/image.h"

namespace engine {
class Texture;
}

// Turns and cuts pictures that a player gives. They have four bytes a pixel.
namespace game {

class MaskCanvas;

engine::Image TurnedClockwise(const engine::Image&);  // turns the picture by a quarter
engine::Image MirroredAcross(const engine::Image&);   // swaps left and right
// `part` is given in shares of the picture, counted from the top
engine::Image CutOut(const engine::Image&, engine::Rect part);
void Blacken(engine::Image&, const MaskCanvas&);  // paints the marked areas black
engine::Image ScaledToFit(const engine::Image&, int longestSide);

engine::Texture& TextureOf(std::string name, engine::Image);

// Where a picture of this shape lies when it fills a room as far as it can, with so much left free on each side.
engine::Rect FitInto(engine::Vec2 room, float aspect, float margin);

}  // namespace game
