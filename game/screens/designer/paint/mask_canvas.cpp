#include "game/screens/designer/paint/mask_canvas.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {

bool MaskCanvas::Empty() const {
    return std::ranges::none_of(texels_, [](uint8_t texel) { return texel != 0; });
}

// ---- Brushes

template <class F> void MaskCanvas::Within(Vec2 from, Vec2 to, Vec2 reach, F&& set) {
    const float size = float(size_);
    const auto first = [&](float at) { return std::clamp(int(std::floor(at * size)), 0, size_); };
    const auto last = [&](float at) { return std::clamp(int(std::ceil(at * size)) + 1, 0, size_); };
    const int left = first(std::min(from.x, to.x) - reach.x), right = last(std::max(from.x, to.x) + reach.x);
    const int bottom = first(std::min(from.y, to.y) - reach.y), top = last(std::max(from.y, to.y) + reach.y);
    for (int y = bottom; y < top; y++)
        for (int x = left; x < right; x++)
            set(texels_[std::size_t(y * size_ + x)], Vec2{(float(x) + 0.5f) / size, (float(y) + 0.5f) / size});
}

// A round line is one shape, and not many dabs: each texel checks how far away from it it lies.
void MaskCanvas::Line(Vec2 from, Vec2 to, const Brush& brush) {
    const uint8_t value = brush.erases ? 0 : 255;
    const float radius = std::max(brush.radius, 0.5f / float(size_)), aspect = std::max(brush.aspect, 0.01f);
    if (brush.tip == Tip::Square) {
        const int dabs = std::max(1, int(std::ceil(Length(to - from) / (0.5f * radius))));
        for (int i = 0; i <= dabs; i++) {
            const Vec2 at = from + (to - from) * (float(i) / float(dabs));
            Within(at, at, {radius, radius}, [&](uint8_t& texel, Vec2 p) {
                if (std::abs(p.x - at.x) <= radius && std::abs(p.y - at.y) <= radius) texel = value;
            });
        }
        return;
    }
    const Vec2 way{(to.x - from.x) * aspect, to.y - from.y};
    const float length = Dot(way, way);
    Within(from, to, {radius / aspect, radius}, [&](uint8_t& texel, Vec2 p) {
        const Vec2 off{(p.x - from.x) * aspect, p.y - from.y};
        const float share = length > 0 ? Clamp01(Dot(off, way) / length) : 0;
        const Vec2 apart = off - way * share;
        if (Dot(apart, apart) <= radius * radius) texel = value;
    });
}

// ---- Fills

int MaskCanvas::FillOutline(std::span<const Vec2> outline) {
    int filled = 0;
    std::vector<float> crossings;
    for (int y = 0; y < size_; y++) {
        crossings.clear();
        const float row = float(y);
        for (std::size_t i = 0; i < outline.size(); i++) {
            const Vec2 a = outline[i] * float(size_), b = outline[(i + 1) % outline.size()] * float(size_);
            if (row >= std::min(a.y, b.y) && row < std::max(a.y, b.y))
                crossings.push_back(a.x + (row - a.y) * (b.x - a.x) / (b.y - a.y));
        }
        std::ranges::sort(crossings);
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const int left = std::max(0, int(std::ceil(crossings[i])));
            const int right = std::min(size_ - 1, int(std::floor(crossings[i + 1])));
            for (int x = left; x <= right; x++, filled++) texels_[std::size_t(y * size_ + x)] = 255;
        }
    }
    return filled;
}

// ---- Strokes

static std::vector<Vec2> Thinned(std::span<const Vec2> line, float apart) {
    std::vector<Vec2> kept;
    for (const Vec2 point : line)
        if (kept.empty() || Length(point - kept.back()) >= apart) kept.push_back(point);
    return kept;
}

MaskStroke CloseLoop(MaskCanvas& canvas, std::span<const Vec2> line, float radius) {
    constexpr std::size_t kLeastSamples = 10, kLeastCorners = 6;
    if (line.size() < kLeastSamples || Length(line.front() - line.back()) > 5 * radius) return {};
    std::vector<Vec2> outline = Thinned(line, 1.5f / float(canvas.Size()));
    if (outline.size() < kLeastCorners || canvas.FillOutline(outline) == 0) return {};
    outline.push_back(outline.front());
    return {.points = std::move(outline), .type = "fill"};
}

void TurnClockwise(MaskStroke& stroke, float aspect) {
    for (Vec2& point : stroke.points) point = {point.y, 1 - point.x};
    stroke.radius /= aspect;  // the radius is a share of the width, which was the height before
}

std::vector<Parse::Map> StrokesJson(std::span<const MaskStroke> strokes) {
    std::vector<Parse::Map> told;
    for (const MaskStroke& stroke : strokes) {
        if (stroke.points.empty()) continue;
        std::vector<Parse::Data> points;
        for (const Vec2 point : stroke.points) points.push_back(std::vector<Parse::Data>{point.x, point.y});
        Parse::Map map{{"points", std::move(points)}, {"radius", stroke.radius}, {"type", stroke.type}};
        if (!stroke.brush.empty()) map.Set("brush", stroke.brush);
        if (!stroke.tool.empty()) map.Set("tool", stroke.tool), map.Set("mode", stroke.tool);
        told.push_back(std::move(map));
    }
    return told;
}

}  // namespace game
