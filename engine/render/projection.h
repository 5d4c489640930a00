#pragma once

#include <cstdint>
#include <span>

namespace engine {

class Renderer;
struct View;
struct ViewBlock;
struct RectInt;

// Layers that stay out of the sun's map, because a projector throws their shadow.
uint32_t ShadowedByProjectors();

// Draws all projectors onto the renderers within their boxes.
void PaintProjectors(const View&, const ViewBlock&, const RectInt& picture, std::span<Renderer* const> seen);

}  // namespace engine
