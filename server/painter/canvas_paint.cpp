#include "server/painter/canvas_paint.h"

#include <cmath>

#include "content/make/paint/paint.h"
#include "engine/core/threads.h"

using engine::Image;

namespace game::painter {
namespace {

using namespace make;

// Some paints ask for the shape of the body under them. A flat picture uses a plain box.
const Shape& Board() {
    static const Shape board({Solid{.kind = Solid::Kind::Box, .from = {0, 0, 0}, .to = {1, 9, 9}}});
    return board;
}

// `place` converts a pixel's position, from 0,0 to 1,1, into z and y in metres.
template <class F> Image Paint(const std::string& lines, int wide, int high, float fine, F place) {
    std::vector<make::Paint> paints;
    for (const Node& line : engine::ParseNodes(lines, "the design")) {
        paints.push_back(PaintKind::Read(line));
        if (!paints.back()) line.Fail("There is no such paint");
    }
    Image image{wide, high, engine::Format::Colour, engine::Bytes(std::size_t(wide) * std::size_t(high) * 4)};
    engine::Parallel::For(high, 4, [&](int begin, int end) {
        for (int y = begin; y < end; y++)
            for (int x = 0; x < wide; x++) {
                const Vec2 texel{(float(x) + 0.5f) / float(wide), (float(y) + 0.5f) / float(high)}, at = place(texel);
                const Spot spot{
                    .point = {0.001f, at.y, at.x}, .normal = {1, 0, 0}, .fine = fine, .shape = Board(), .texel = texel};
                Colour c{0.5f, 0.5f, 0.5f, 1};
                for (const make::Paint& paint : paints) paint(spot, c);
                const engine::Colour32 pixel(c.WithAlpha(1));
                std::byte* to = &image.bytes[(std::size_t(y) * std::size_t(wide) + std::size_t(x)) * 4];
                to[0] = std::byte(pixel.r), to[1] = std::byte(pixel.g), to[2] = std::byte(pixel.b), to[3] = std::byte(255);
            }
    });
    return image;
}

}  // namespace

Image PaintFlat(const std::string& lines, int wide, int high, float width) {
    return Paint(lines, wide, high, 1.4f / float(high), [=](Vec2 p) { return Vec2{(2 * p.x - 1) * width, p.y * 1.4f}; });
}

Image PaintRound(const std::string& lines, int size) {
    return Paint(lines, size, size, 2.8f / float(size), [](Vec2 p) {
        const Vec2 off{(p.x < 0.5f ? p.x - 0.25f : p.x - 0.75f) * 4, (p.y - 0.5f) * 2};
        // The design is repeated around the tyre; the metres of the design in each repeat.
        constexpr float kRepeats = 4, kLength = 2.8f;
        const float turn = std::atan2(off.x, off.y) / 6.2831853f * kRepeats;
        return Vec2{(turn - std::round(turn)) * kLength, Length(off) * 2.2f - 0.6f};
    });
}

}  // namespace game::painter
