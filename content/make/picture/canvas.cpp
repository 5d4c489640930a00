#include "content/make/picture/canvas.h"

#include <algorithm>

#include "content/make/noise.h"
#include "engine/core/threads.h"

namespace game::make {

void Canvas::ForAll(const std::function<void(Vec2, Colour&)>& change) {
    engine::Parallel::For(height, 8, [&](int begin, int end) {
        for (int y = begin; y < end; y++)
            for (int x = 0; x < width; x++)
                change({(float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height)}, At(x, y));
    });
}

void Canvas::Draw(Colour colour, const std::function<float(Vec2)>& distance) {
    ForAll([&](Vec2 place, Colour& c) {
        const float cover = Clamp01(0.5f - distance(place * Vec2{float(width), float(height)})) * colour.a;
        if (cover <= 0) return;
        const float opacity = cover + c.a * (1 - cover);  // what was clear takes the colour as it is
        c = Lerp(c, colour, cover / opacity).WithAlpha(opacity);
    });
}

engine::Image Canvas::Finish() const {
    const std::vector<engine::Colour32> plain(pixels.begin(), pixels.end());
    const engine::Span bytes = std::as_bytes(std::span(plain));
    return {width, height, engine::Format::Colour, {bytes.begin(), bytes.end()}};
}

}  // namespace game::make
