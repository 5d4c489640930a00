#include "engine/render/halved.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/render/illumination.h"

namespace engine {
namespace {

// Converts sRGB bytes to linear light and back. The light of four pixels adds up to at most 4 * 65535.
struct Scale {
    std::array<uint16_t, 256> light;
    std::array<uint8_t, 1 << 14> byte;  // indexed by a 16th of that sum

    Scale() {
        const auto lightOf = [](float byte) { return LinearLight({byte / 255, 0, 0}).x * 65535; };
        for (std::size_t i = 0; i < light.size(); i++) light[i] = uint16_t(lightOf(float(i)) + 0.5f);
        int nearest = 0;
        for (std::size_t i = 0; i < byte.size(); i++) {
            while (nearest < 255 && float(i) * 4 > lightOf(float(nearest) + 0.5f)) nearest++;
            byte[i] = uint8_t(nearest);
        }
    }
};

}  // namespace

Image Halved(const Image& image) {
    static const Scale scale;
    Image half{std::max(image.width / 2, 1), std::max(image.height / 2, 1), image.format, {}};
    half.bytes.resize(std::size_t(half.width) * std::size_t(half.height) * 4);
    const auto first = [](int i, int side) { return std::size_t(2 * i + (side % 2 == 1 && 4 * i + 2 > std::max(side, 2))); };
    const std::size_t row = std::size_t(image.width) * 4, right = image.width > 1 ? 4 : 0, up = image.height > 1 ? row : 0;
    auto* to = reinterpret_cast<uint8_t*>(half.bytes.data());
    for (int y = 0; y < half.height; y++)
        for (int x = 0; x < half.width; x++, to += 4) {
            const auto* low = reinterpret_cast<const uint8_t*>(image.bytes.data()) + first(y, image.height) * row +
                              first(x, image.width) * 4;
            const auto middle = [&](std::size_t c) {
                return uint8_t((low[c] + low[c + right] + low[c + up] + low[c + up + right] + 2) / 4);
            };
            const auto middleLight = [&](std::size_t c) {
                const auto& light = scale.light;
                return scale.byte[std::size_t(light[low[c]] + light[low[c + right]] + light[low[c + up]] +
                                              light[low[c + up + right]]) /
                                  16];
            };
            const bool asLight = image.format == Format::Colour;
            for (std::size_t c = 0; c < 3; c++) to[c] = asLight ? middleLight(c) : middle(c);
            to[3] = middle(3);
        }
    return half;
}

std::vector<Image> WithLevels(Image picture) {
    std::vector<Image> levels;
    levels.push_back(std::move(picture));
    while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(Halved(levels.back()));
    return levels;
}

}  // namespace engine
