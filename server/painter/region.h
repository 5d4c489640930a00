#pragma once

#include <span>
#include <vector>

#include "server/painter/job.h"

namespace game::painter {

// How much each texel may change, from 0 to 1, beginning with the lowest row. If nothing is marked, everything may.
std::vector<float> MarkedBy(std::span<const Stroke>, int width, int height, const engine::Image* panels);

// Blends two pictures: `after` where the mask is 1, `before` where it is 0. Both have the mask's size.
engine::Image Within(const std::vector<float>& mask, const engine::Image& before, engine::Image after);

engine::Image Scaled(const engine::Image&, int width, int height);

}  // namespace game::painter
