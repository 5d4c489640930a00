#include "game/screens/designer/references/reference_compositor.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace engine;

namespace game {
namespace {

// A matrix of nine numbers, row by row. It maps points of one plane onto another, so that straight lines stay straight.
using Projection = std::array<double, 9>;

std::optional<Projection> SquareToQuad(const std::array<Vec2, 4>& p) {
    const double dx1 = p[1].x - p[2].x, dx2 = p[3].x - p[2].x, dx3 = p[0].x - p[1].x + p[2].x - p[3].x;
    const double dy1 = p[1].y - p[2].y, dy2 = p[3].y - p[2].y, dy3 = p[0].y - p[1].y + p[2].y - p[3].y;
    const double den = dx1 * dy2 - dx2 * dy1;
    if (std::abs(den) < 1e-9) return {};
    const double g = (dx3 * dy2 - dx2 * dy3) / den, h = (dx1 * dy3 - dx3 * dy1) / den;
    return Projection{p[1].x - p[0].x + g * p[1].x,
                      p[3].x - p[0].x + h * p[3].x,
                      p[0].x,
                      p[1].y - p[0].y + g * p[1].y,
                      p[3].y - p[0].y + h * p[3].y,
                      p[0].y,
                      g,
                      h,
                      1};
}

std::optional<Projection> Inverse(const Projection& m) {
    const auto minor = [&](int a, int b, int c, int d) {
        return m[std::size_t(a)] * m[std::size_t(d)] - m[std::size_t(b)] * m[std::size_t(c)];
    };
    const double determinant = m[0] * minor(4, 5, 7, 8) - m[1] * minor(3, 5, 6, 8) + m[2] * minor(3, 4, 6, 7);
    if (std::abs(determinant) < 1e-12) return {};
    Projection inverse{minor(4, 5, 7, 8),  -minor(1, 2, 7, 8), minor(1, 2, 4, 5),  -minor(3, 5, 6, 8), minor(0, 2, 6, 8),
                       -minor(0, 2, 3, 5), minor(3, 4, 6, 7),  -minor(0, 1, 6, 7), minor(0, 1, 3, 4)};
    for (double& number : inverse) number /= determinant;
    return inverse;
}

std::optional<Vec2> Within(const Projection& m, Vec2 p) {
    const double w = m[6] * p.x + m[7] * p.y + m[8];
    if (std::abs(w) < 1e-6) return {};
    const Vec2 at{float((m[0] * p.x + m[1] * p.y + m[2]) / w), float((m[3] * p.x + m[4] * p.y + m[5]) / w)};
    if (at.x < 0 || at.y < 0 || at.x > 1 || at.y > 1) return {};
    return at;
}

std::optional<Projection> ToPicture(const ReferenceLayer& layer) {
    const auto there = SquareToQuad(layer.cornerUv);
    return there ? Inverse(*there) : std::nullopt;
}

std::array<float, 4> Sample(const Image& picture, Vec2 at) {
    const float x = std::clamp(at.x * float(picture.width) - 0.5f, 0.f, float(picture.width - 1));
    const float y = std::clamp(at.y * float(picture.height) - 0.5f, 0.f, float(picture.height - 1));
    const int left = int(x), low = int(y), right = std::min(left + 1, picture.width - 1),
              high = std::min(low + 1, picture.height - 1);
    const float across = x - float(left), up = y - float(low);
    const auto pixel = [&](int column, int row, std::size_t i) {
        return float(picture.bytes[std::size_t(row * picture.width + column) * 4 + i]);
    };
    std::array<float, 4> blended;
    for (std::size_t i = 0; i < 4; i++)
        blended[i] = (pixel(left, low, i) * (1 - across) + pixel(right, low, i) * across) * (1 - up) +
                     (pixel(left, high, i) * (1 - across) + pixel(right, high, i) * across) * up;
    return blended;
}

}  // namespace

// ---- One layer

void ReferenceLayer::FitInto(Rect uv) {
    const float aspect = source && source->height > 0 ? float(source->width) / float(source->height) : 1;
    const float width = std::min(uv.width, uv.height * aspect), height = width / aspect;
    const float x = uv.x + (uv.width - width) / 2, y = uv.y + (uv.height - height) / 2;
    cornerUv = {Vec2{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
}
void ReferenceLayer::Translate(Vec2 way) {
    for (Vec2& corner : cornerUv) corner = corner + way;
}
void ReferenceLayer::ScaleRotateAboutCenter(float scale, float radians) {
    const Vec2 centre = (cornerUv[0] + cornerUv[1] + cornerUv[2] + cornerUv[3]) * 0.25f;
    const float c = std::cos(radians) * scale, s = std::sin(radians) * scale;
    for (Vec2& corner : cornerUv) {
        const Vec2 off = corner - centre;
        corner = centre + Vec2{off.x * c - off.y * s, off.x * s + off.y * c};
    }
}
std::optional<Vec2> ReferenceLayer::ToSource(Vec2 uv) const {
    const auto back = ToPicture(*this);
    return back ? Within(*back, uv) : std::nullopt;
}
bool ReferenceLayer::Covers(Vec2 uv) const {
    constexpr float PickAlpha = 0.08f * 255;
    const auto at = ToSource(uv);
    return at && source && Sample(*source, *at)[3] > PickAlpha;
}

// ---- All layers together

// The box around the panel's largest piece. A side may have small pieces elsewhere, and a picture that was fitted around all
// of them would mostly lie in the gaps.
Rect ReferenceCompositor::PanelBoundsUv(int panel) const {
    const RectInt box = panel < 1 || !plan_.panels.Known() ? RectInt{} : plan_.panels.LargestPieces(std::span(&panel, 1))[0];
    if (box.width <= 0) return {0, 0, 1, 1};
    const float width = float(plan_.panels.Width()), height = float(plan_.panels.Height());
    return {float(box.x) / width, float(box.y) / height, float(box.width) / width, float(box.height) / height};
}

Rect ReferenceCompositor::RoomUv(const ReferenceLayer& layer) const {
    const bool hasShape = layer.source && layer.source->height > 0;
    const Rect room =
        plan_.panels.RoomFor(hasShape ? float(layer.source->width) / float(layer.source->height) : 1, layer.panelId);
    return room.width > 0 ? room : PanelBoundsUv(layer.panelId);
}

Image ReferenceCompositor::Composite(std::span<const ReferenceLayer> fromBelow, const Image* base) const {
    Image made{size_, size_, Format::Colour, Bytes(std::size_t(size_) * std::size_t(size_) * 4)};
    if (base)
        for (int y = 0; y < size_; y++)
            for (int x = 0; x < size_; x++)
                std::memcpy(&made.bytes[std::size_t(y * size_ + x) * 4],
                            &base->bytes[std::size_t(y * base->height / size_ * base->width + x * base->width / size_) * 4],
                            4);
    Lay(fromBelow, made, [&](int x, int y) { return plan_.places[std::size_t(y * size_ + x)]; });
    return made;
}

Image ReferenceCompositor::PartOfPlan(std::span<const ReferenceLayer> fromBelow, Rect uv, int panel) const {
    constexpr float kLongest = 512;
    const Vec2 size = Vec2{uv.width, uv.height} * (kLongest / std::max(uv.width, uv.height));
    const int width = std::max(1, int(size.x)), height = std::max(1, int(size.y));
    Image made{width, height, Format::Colour, Bytes(std::size_t(width) * std::size_t(height) * 4)};
    const auto place = [&](int x, int y) {
        return Vec2{uv.x + (float(x) + 0.5f) / float(width) * uv.width,
                    uv.y + (float(y) + 0.5f) / float(height) * uv.height};
    };
    constexpr Colour32 kPanel{62, 62, 66, 255};
    for (int i = 0; i < width * height; i++)
        if (PanelMap::IsOn(plan_.panels.At(place(i % width, i / width)), panel))
            std::memcpy(&made.bytes[std::size_t(i) * 4], &kPanel, 4);
    Lay(fromBelow, made, place);
    return made;
}

// Draws the layers. `place` tells where on the plan a pixel of the image lies.
template <class Place>
void ReferenceCompositor::Lay(std::span<const ReferenceLayer> fromBelow, Image& on, Place place) const {
    for (const ReferenceLayer& layer : fromBelow) {
        const auto back = ToPicture(layer);
        if (!back || !layer.source || layer.panelId < 1) continue;
        const auto [lowX, highX] = std::ranges::minmax(layer.cornerUv, {}, &Vec2::x);
        const auto [lowY, highY] = std::ranges::minmax(layer.cornerUv, {}, &Vec2::y);
        for (int y = 0; y < on.height; y++)
            for (int x = 0; x < on.width; x++) {
                const Vec2 uv = place(x, y);
                if (uv.x < lowX.x || uv.x > highX.x || uv.y < lowY.y || uv.y > highY.y) continue;
                if (!PanelMap::IsOn(plan_.panels.At(uv), layer.panelId)) continue;
                const auto at = Within(*back, uv);
                if (!at) continue;
                const std::array<float, 4> over = Sample(*layer.source, *at);
                std::byte* const pixel = &on.bytes[std::size_t(y * on.width + x) * 4];
                const float share = over[3] / 255, below = float(pixel[3]) / 255 * (1 - share), all = share + below;
                if (all <= 0) continue;
                for (std::size_t i = 0; i < 3; i++) pixel[i] = std::byte((over[i] * share + float(pixel[i]) * below) / all);
                pixel[3] = std::byte(all * 255);
            }
    }
}

}  // namespace game
