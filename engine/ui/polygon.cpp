#include "engine/ui/polygon.h"

#include <algorithm>

namespace engine::ui {
namespace {

struct Edge {
    Vec2 low, high;  // its ends, ordered by y
    int turn;        // 1 if the line runs towards larger y, otherwise -1

    float At(float y) const { return low.x + (high.x - low.x) * ((y - low.y) / (high.y - low.y)); }
};

// Cuts the area into strips between the heights of all corners. In a strip lines don't end, so the inside consists of
// trapezoids.
class Strips {
public:
    Strips(std::span<const Contour> contours, FillRule rule, std::vector<Vec2>& points, std::vector<uint32_t>& indices)
        : rule_(rule), points_(points), indices_(indices) {
        for (const Contour& contour : contours)
            for (std::size_t i = 0; i < contour.size(); i++) AddEdge(contour[i], contour[(i + 1) % contour.size()]);
        std::ranges::sort(edges_, {}, [](const Edge& edge) { return edge.low.y; });
        std::ranges::sort(heights_);
        heights_.erase(std::unique(heights_.begin(), heights_.end()), heights_.end());
    }

    void Run(double* effort) {
        std::size_t next = 0;
        for (std::size_t i = 0; i + 1 < heights_.size(); i++) {
            const float y = heights_[i], end = heights_[i + 1];
            std::erase_if(active_, [&](const Edge& edge) { return edge.high.y <= y; });
            while (next < edges_.size() && edges_[next].low.y <= y) active_.push_back(edges_[next++]);
            const double work = Strip(y, end);
            if (effort && (*effort -= work) <= 0) return;
        }
    }

private:
    void AddEdge(Vec2 from, Vec2 to) {
        heights_.push_back(from.y);
        if (from.y == to.y) return;
        edges_.push_back(from.y < to.y ? Edge{from, to, 1} : Edge{to, from, -1});
    }

    // Fills a strip. Where lines cross, it is divided again. Gives the amount of work.
    double Strip(float y, float end) {
        int cuts = 0;
        for (; y < end && cuts < 64; cuts++) {
            const float middle = (y + end) / 2;
            std::ranges::sort(active_, {}, [&](const Edge& edge) { return std::pair(edge.At(y), edge.At(middle)); });
            float cut = end;
            for (std::size_t i = 0; i + 1 < active_.size(); i++) {
                const float before = active_[i + 1].At(y) - active_[i].At(y),
                            after = active_[i + 1].At(end) - active_[i].At(end);
                if (after >= 0 || before <= 0) continue;
                const float crossing = y + (end - y) * before / (before - after);
                if (crossing > y) cut = std::min(cut, crossing);
            }
            Fill(y, cut);
            y = cut;
        }
        return 2. * cuts * double(active_.size());  // vertices, at most
    }

    void Fill(float y, float end) {
        int winding = 0;
        const Edge* left = nullptr;
        for (const Edge& edge : active_) {
            const bool was = IsInside(winding, rule_);
            winding += edge.turn;
            const bool is = IsInside(winding, rule_);
            if (!was && is) left = &edge;
            if (was && !is) Trapezoid(*left, edge, y, end);
        }
    }

    void Trapezoid(const Edge& left, const Edge& right, float y, float end) {
        const auto first = uint32_t(points_.size());
        for (const Vec2 corner : {Vec2{left.At(y), y}, {right.At(y), y}, {right.At(end), end}, {left.At(end), end}})
            points_.push_back(corner);
        for (const uint32_t i : {0, 1, 2, 0, 2, 3}) indices_.push_back(first + i);
    }

    FillRule rule_;
    std::vector<Vec2>& points_;
    std::vector<uint32_t>& indices_;
    std::vector<Edge> edges_, active_;
    std::vector<float> heights_;
};

bool IsConvex(const Contour& contour) {
    const std::size_t count = contour.size();
    float turn = 0, angle = 0;
    for (std::size_t i = 0; i < count; i++) {
        const Vec2 in = contour[(i + 1) % count] - contour[i], out = contour[(i + 2) % count] - contour[(i + 1) % count];
        const float cross = in.x * out.y - in.y * out.x;
        if (cross * turn < 0) return false;
        if (cross != 0) turn = cross;
        angle += std::atan2(cross, Dot(in, out));
    }
    return std::abs(angle) < 7;  // the outline runs round only once
}

}  // namespace

int WindingAt(std::span<const Contour> contours, Vec2 point) {
    int winding = 0;
    for (const Contour& contour : contours)
        for (std::size_t i = 0; i < contour.size(); i++) {
            const Vec2 a = contour[i], b = contour[(i + 1) % contour.size()];
            if ((a.y <= point.y) == (b.y <= point.y)) continue;
            if (a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y) > point.x) winding += a.y < b.y ? 1 : -1;
        }
    return winding;
}

void Triangulate(std::span<const Contour> contours, FillRule rule, std::vector<Vec2>& points, std::vector<uint32_t>& indices,
                 double* effort) {
    if (contours.size() != 1 || !IsConvex(contours[0])) return Strips(contours, rule, points, indices).Run(effort);
    const auto first = uint32_t(points.size());
    points.insert(points.end(), contours[0].begin(), contours[0].end());
    for (uint32_t i = 2; i < contours[0].size(); i++) indices.insert(indices.end(), {first, first + i - 1, first + i});
}

}  // namespace engine::ui
