#include "server/painter/region.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/core/maths.h"

using engine::Image;
using engine::Vec2;

namespace game::painter {
namespace {

// Panels have labels from kGap on, and labels that differ by kTolerance or less mean the same panel.
constexpr int kGap = 8, kTolerance = 8;

constexpr int64_t kMostWork =
    // A limit for the texels and edges that are examined, which takes some seconds. A normal drawing needs a hundredth.
    2'000'000'000;

class Marks {
public:
    Marks(int width, int height) : width_(width), height_(height), share_(std::size_t(width) * std::size_t(height)) {}

    void Stamp(Vec2 at, float radius, bool square, float value) {
        const Vec2 size{float(width_), float(height_)}, p = at * size;
        const float r = radius * size.x;
        Work(4 * r * r + 1);
        for (int y = std::max(0, int(p.y - r)); y <= std::min(height_ - 1, int(p.y + r)); y++)
            for (int x = std::max(0, int(p.x - r)); x <= std::min(width_ - 1, int(p.x + r)); x++) {
                const Vec2 off{float(x) + 0.5f - p.x, float(y) + 0.5f - p.y};
                if (square || Length(off) <= r) At(x, y) = value;
            }
    }
    void Fill(const std::vector<Vec2>& outline) {
        Work(float(height_) * float(width_ + int(outline.size())));
        std::vector<float> crossings;
        for (int row = 0; row < height_; row++, crossings.clear()) {
            const float y = (float(row) + 0.5f) / float(height_);
            for (std::size_t i = 0; i < outline.size(); i++) {
                const Vec2 a = outline[i], b = outline[(i + 1) % outline.size()];
                if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
            }
            std::ranges::sort(crossings);
            for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
                const auto column = [&](float x) { return int(std::ceil(std::clamp(x, 0.f, 1.f) * float(width_) - 0.5f)); };
                for (int x = column(crossings[i]); x < std::min(column(crossings[i + 1]), width_); x++) At(x, row) = 1;
            }
        }
    }
    void Panel(const Image& labels, Vec2 seed) {
        const auto label = [&](float u, float v) {
            const int x = std::clamp(int(u * float(labels.width)), 0, labels.width - 1),
                      y = std::clamp(int(v * float(labels.height)), 0, labels.height - 1);
            return int(labels.bytes[(std::size_t(y) * std::size_t(labels.width) + std::size_t(x)) * 4 + 3]);
        };
        const int id = label(seed.x, seed.y);
        if (id < kGap) return;
        Work(float(width_) * float(height_));
        for (int y = 0; y < height_; y++)
            for (int x = 0; x < width_; x++) {
                const int here = label((float(x) + 0.5f) / float(width_), (float(y) + 0.5f) / float(height_));
                if (here >= kGap && std::abs(here - id) <= kTolerance) At(x, y) = 1;
            }
    }
    std::vector<float> Take() { return std::move(share_); }

private:
    void Work(float amount) {
        if ((work_ += int64_t(amount)) > kMostWork) throw std::runtime_error("That is too much drawing for one change.");
    }
    float& At(int x, int y) { return share_[std::size_t(y) * std::size_t(width_) + std::size_t(x)]; }

    int width_, height_;
    int64_t work_ = 0;
    std::vector<float> share_;
};

}  // namespace

std::vector<float> MarkedBy(std::span<const Stroke> strokes, int width, int height, const Image* panels) {
    Marks marks(width, height);
    bool any = false;
    for (const Stroke& stroke : strokes) {
        std::vector<Vec2> points;
        for (const std::vector<float>& p : stroke.points)
            if (p.size() == 2 && std::isfinite(p[0]) && std::isfinite(p[1])) points.push_back({p[0], p[1]});
        if (points.empty()) continue;
        any = true;
        if (stroke.type == "fill") marks.Fill(points);
        else if (stroke.type == "panel" && panels) marks.Panel(*panels, points[0]);
        const float radius = std::clamp(stroke.radius, 0.f, 0.2f), value = stroke.type == "erase" ? 0 : 1;
        if (!(radius > 0)) continue;
        marks.Stamp(points[0], radius, stroke.brush == "square", value);
        for (std::size_t i = 1; i < points.size(); i++) {
            const Vec2 way = points[i] - points[i - 1];
            const int steps = std::clamp(int(std::ceil(Length(way) / (0.5f * radius))), 1, 500);
            for (int k = 1; k <= steps; k++)
                marks.Stamp(points[i - 1] + way * (float(k) / float(steps)), radius, stroke.brush == "square", value);
        }
    }
    std::vector<float> share = marks.Take();
    if (!any) std::ranges::fill(share, 1.f);
    return share;
}

Image Within(const std::vector<float>& mask, const Image& before, Image after) {
    for (std::size_t i = 0; i < mask.size(); i++)
        if (mask[i] == 0) std::copy_n(&before.bytes[i * 4], 4, &after.bytes[i * 4]);
    return after;
}

Image Scaled(const Image& from, int width, int height) {
    if (from.width == width && from.height == height) return from;
    Image to{width, height, from.format, engine::Bytes(std::size_t(width) * std::size_t(height) * 4)};
    const float stepX = float(from.width) / float(width), stepY = float(from.height) / float(height);
    if (stepX < 1 && stepY < 1) {  // enlarging: blends the four nearest pixels
        const auto pixel = [&](int x, int y, std::size_t c) {
            const int row = std::clamp(y, 0, from.height - 1), column = std::clamp(x, 0, from.width - 1);
            return float(int(from.bytes[(std::size_t(row) * std::size_t(from.width) + std::size_t(column)) * 4 + c]));
        };
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                const float atX = (float(x) + 0.5f) * stepX - 0.5f, atY = (float(y) + 0.5f) * stepY - 0.5f;
                const int left = int(std::floor(atX)), low = int(std::floor(atY));
                for (std::size_t c = 0; c < 4; c++) {
                    const auto row = [&](int r) {
                        return std::lerp(pixel(left, r, c), pixel(left + 1, r, c), atX - float(left));
                    };
                    to.bytes[(std::size_t(y) * std::size_t(width) + std::size_t(x)) * 4 + c] =
                        std::byte(int(std::lerp(row(low), row(low + 1), atY - float(low)) + 0.5f));
                }
            }
        return to;
    }
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // Shrinking: the mean of all pixels that the new one covers.
            const float left = float(x) * stepX, low = float(y) * stepY;
            const int countX = std::max(1, int(std::round(stepX))), countY = std::max(1, int(std::round(stepY)));
            for (std::size_t c = 0; c < 4; c++) {
                int sum = 0;
                for (int j = 0; j < countY; j++)
                    for (int i = 0; i < countX; i++) {
                        const int sx = std::min(int(left) + i, from.width - 1), sy = std::min(int(low) + j, from.height - 1);
                        sum += int(from.bytes[(std::size_t(sy) * std::size_t(from.width) + std::size_t(sx)) * 4 + c]);
                    }
                to.bytes[(std::size_t(y) * std::size_t(width) + std::size_t(x)) * 4 + c] =
                    std::byte(sum / (countX * countY));
            }
        }
    return to;
}

}  // namespace game::painter
