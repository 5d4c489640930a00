#pragma once

#include <cstdint>

namespace engine {

class Camera;

// Layers that stay out of the sun's map, because a projector throws their shadow.
uint32_t ShadowedByProjectors();

// All projectors, onto what the camera has drawn.
void PaintProjectors(const Camera&);

}  // namespace engine
