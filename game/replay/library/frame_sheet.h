#pragma once

#include <span>

#include "engine/render/image.h"

// Pictures of players, made small enough to be shown. Any thread.
namespace game::FrameSheet {

// The whole source, scaled into a part of the other picture; the corner is counted from the upper left. What is transparent
// darkens nothing.
void Blit(const engine::Image& source, engine::Image& to, int left, int top, int width, int height);
engine::Image Downscaled(const engine::Image&, int largestSide);

// The frames of an animation side by side, row after row from the upper left, each with a border of one pixel.
struct Packed {
    engine::Image image = {};
    int frames = 0, cols = 0, rows = 0;
    float fps = 0;
};
Packed Pack(std::span<const engine::GifFrame>, int mostFrames, int largestSide);  // keeps the duration. Throws FormatError

}  // namespace game::FrameSheet
