#pragma once

#include <span>
#include <vector>

#include "server/painter/job.h"

namespace game::painter {

// The share of each texel that may change, 0 to 1, the lowest row first. Nothing marked: all of it.
std::vector<float> MarkedBy(std::span<const Stroke>, int width, int height, const engine::Image* panels);

// `after` where it may change, `before` elsewhere. Both are as large as the mask.
engine::Image Within(const std::vector<float>& mask, const engine::Image& before, engine::Image after);

engine::Image Scaled(const engine::Image&, int width, int height);

}  // namespace game::painter
