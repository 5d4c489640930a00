#include "game/screens/designer/references/picture_edits.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/render/texture.h"
#include "game/screens/designer/paint/mask_canvas.h"

using namespace engine;

namespace game {

// `from` returns the old pixel for each new place.
template <class F> static Image Rearranged(const Image& picture, int width, int height, F&& from) {
    Image made{width, height, picture.format, Bytes(std::size_t(width) * std::size_t(height) * 4)};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const auto [fromX, fromY] = from(x, y);
            std::memcpy(&made.bytes[std::size_t(y * width + x) * 4],
                        &picture.bytes[std::size_t(fromY * picture.width + fromX) * 4], 4);
        }
    return made;
}

// Rows are counted from the bottom.
Image TurnedClockwise(const Image& picture) {
    return Rearranged(picture, picture.height, picture.width,
                      [&](int x, int y) { return std::pair(picture.width - 1 - y, x); });
}
Image MirroredAcross(const Image& picture) {
    return Rearranged(picture, picture.width, picture.height,
                      [&](int x, int y) { return std::pair(picture.width - 1 - x, y); });
}

Image CutOut(const Image& picture, Rect part) {
    const auto pixel = [](float share, int side) { return std::clamp(int(std::lround(share * float(side))), 0, side); };
    const int left = std::min(pixel(part.x, picture.width), picture.width - 1);
    const int low = std::min(pixel(1 - part.y - part.height, picture.height), picture.height - 1);
    const int width = std::clamp(pixel(part.width, picture.width), 1, picture.width - left);
    const int height = std::clamp(pixel(part.height, picture.height), 1, picture.height - low);
    return Rearranged(picture, width, height, [&](int x, int y) { return std::pair(left + x, low + y); });
}

void Blacken(Image& picture, const MaskCanvas& mask) {
    constexpr std::byte kBlack[] = {std::byte(0), std::byte(0), std::byte(0), std::byte(255)};
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++)
            if (mask.Painted(int((float(x) + 0.5f) / float(picture.width) * float(mask.Size())),
                             int((float(y) + 0.5f) / float(picture.height) * float(mask.Size()))))
                std::memcpy(&picture.bytes[std::size_t(y * picture.width + x) * 4], kBlack, 4);
}

// Each new pixel is the average of those that it covers.
Image ScaledToFit(const Image& picture, int longestSide) {
    const int longest = std::max(picture.width, picture.height);
    if (longest <= longestSide) return picture;
    const auto scaled = [&](int side) { return std::max(1, int(std::nearbyint(double(side) * longestSide / longest))); };
    const int width = scaled(picture.width), height = scaled(picture.height);
    Image made{width, height, picture.format, Bytes(std::size_t(width) * std::size_t(height) * 4)};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const int left = x * picture.width / width, right = std::max(left + 1, (x + 1) * picture.width / width);
            const int low = y * picture.height / height, high = std::max(low + 1, (y + 1) * picture.height / height);
            unsigned sums[4] = {}, count = unsigned((right - left) * (high - low));
            for (int fromY = low; fromY < high; fromY++)
                for (int fromX = left; fromX < right; fromX++)
                    for (std::size_t i = 0; i < 4; i++)
                        sums[i] += unsigned(picture.bytes[std::size_t(fromY * picture.width + fromX) * 4 + i]);
            for (std::size_t i = 0; i < 4; i++)
                made.bytes[std::size_t(y * width + x) * 4 + i] = std::byte((sums[i] + count / 2) / count);
        }
    return made;
}

Texture& TextureOf(std::string name, Image picture) {
    Texture& texture = Texture::Create(std::move(name), picture.width, picture.height, picture.format);
    texture.SetWrapping(Wrap::Clamp);
    texture.Edit() = std::move(picture);
    texture.Upload();
    return texture;
}

Rect FitInto(Vec2 room, float aspect, float margin) {
    const float wide = std::max(1.f, room.x - 2 * margin), high = std::max(1.f, room.y - 2 * margin);
    const float width = std::min(wide, high * aspect), height = width / aspect;
    return {(room.x - width) / 2, (room.y - height) / 2, width, height};
}

}  // namespace game
