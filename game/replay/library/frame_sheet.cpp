#include "game/replay/library/frame_sheet.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "engine/types/codec.h"

using namespace engine;

namespace game::FrameSheet {

static Size Fitted(int width, int height, int largestSide) {
    const float scale = std::min(1.f, float(largestSide) / float(std::max(width, height)));
    return {std::max(1, RoundToInt(scale * float(width))), std::max(1, RoundToInt(scale * float(height)))};
}

static Image Empty(int width, int height) {
    return {width, height, Format::Colour, Bytes(std::size_t(width) * std::size_t(height) * 4)};
}

void Blit(const Image& source, Image& to, int left, int top, int width, int height) {
    const auto share = [](int whole, int part, int parts) { return int(int64_t(whole) * part / parts); };
    for (int i = 0; i < height; i++) {
        const int a = share(source.height, i, height), b = std::max(a + 1, share(source.height, i + 1, height));
        for (int j = 0; j < width; j++) {
            const int c = share(source.width, j, width), d = std::max(c + 1, share(source.width, j + 1, width));
            int64_t sums[4] = {};
            for (int y = a; y < b; y++)
                for (int x = c; x < d; x++) {
                    const std::byte* pixel =
                        &source.bytes[(std::size_t(source.height - 1 - y) * std::size_t(source.width) + std::size_t(x)) * 4];
                    for (int k = 0; k < 3; k++) sums[k] += int(pixel[k]) * int(pixel[3]);
                    sums[3] += int(pixel[3]);
                }
            if (sums[3] == 0) continue;
            std::byte* out =
                &to.bytes[(std::size_t(to.height - 1 - top - i) * std::size_t(to.width) + std::size_t(left + j)) * 4];
            for (int k = 0; k < 3; k++) out[k] = std::byte(sums[k] / sums[3]);
            out[3] = std::byte(sums[3] / (int64_t(b - a) * (d - c)));
        }
    }
}

Image Downscaled(const Image& image, int largestSide) {
    const Size size = Fitted(image.width, image.height, largestSide);
    if (size == Size{image.width, image.height}) return image;
    Image small = Empty(size.width, size.height);
    Blit(image, small, 0, 0, size.width, size.height);
    return small;
}

Packed Pack(std::span<const GifFrame> gif, int mostFrames, int largestSide) {
    const int count = std::min(mostFrames, int(gif.size()));
    if (count == 0) throw FormatError("GIF has no frames");
    const auto lasts = [](const GifFrame& frame) { return frame.seconds < 0.02f ? 0.1f : frame.seconds; };
    float length = 0;
    for (const GifFrame& frame : gif) length += lasts(frame);

    const Size size = Fitted(gif[0].image.width, gif[0].image.height, largestSide);
    Packed packed{.frames = count, .cols = int(std::ceil(std::sqrt(count))), .fps = float(count) / length};
    packed.rows = (count + packed.cols - 1) / packed.cols;
    packed.image = Empty(packed.cols * (size.width + 2), packed.rows * (size.height + 2));
    std::size_t shown = 0;
    float since = 0;
    for (int k = 0; k < count; k++) {
        const float time = length * float(k) / float(count) + 0.0005f;
        while (shown + 1 < gif.size() && time >= since + lasts(gif[shown])) since += lasts(gif[shown++]);
        Blit(gif[shown].image, packed.image, (size.width + 2) * (k % packed.cols) + 1,
             (size.height + 2) * (k / packed.cols) + 1, size.width, size.height);
    }
    return packed;
}

}  // namespace game::FrameSheet
