#include "content/make/body/unwrap.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <tuple>

namespace game::make {
namespace {

constexpr int kDirections = 6;  // -x x -y y -z z
constexpr int kMargin = 4;      // texels between charts
constexpr int kColumn = 4;      // texels that are packed as one

struct Chart {
    int direction = 0;
    std::vector<int> triangles;
    Vec2 low, size;  // metres
    Vec2 place;      // in texels
};

class Unwrapper {
public:
    Unwrapper(const Surface& surface, int size) : s_(surface), size_(size), count_(int(surface.triangles.size() / 3)) {}

    Unwrapped Run() {
        FindNeighbours();
        ChooseDirections();
        MakeCharts();
        Pack();
        return Write();
    }

private:
    Vec3 Corner(int triangle, int corner) const { return s_.points[s_.triangles[triangle * 3 + corner]]; }

    static float Along(Vec3 v, int direction) { return (&v.x)[direction / 2] * (direction & 1 ? 1.f : -1.f); }

    // Seen from outside, right way up: letters on a chart would be readable.
    static Vec2 Flat(Vec3 p, int direction) {
        switch (direction / 2) {
            case 0: return {direction & 1 ? p.z : -p.z, p.y};
            case 1: return {p.z, direction & 1 ? -p.x : p.x};
            default: return {direction & 1 ? -p.x : p.x, p.y};
        }
    }

    void FindNeighbours() {
        std::map<std::pair<uint32_t, uint32_t>, int> open;
        neighbours_.assign(count_, {-1, -1, -1});
        for (int t = 0; t < count_; t++)
            for (int e = 0; e < 3; e++) {
                const uint32_t a = s_.triangles[t * 3 + e], b = s_.triangles[t * 3 + (e + 1) % 3];
                const auto [found, fresh] = open.try_emplace(std::minmax(a, b), t * 3 + e);
                if (fresh) continue;
                neighbours_[t][e] = found->second / 3;
                neighbours_[found->second / 3][found->second % 3] = t;
            }
    }

    void ChooseDirections() {
        normals_.resize(count_);
        directions_.resize(count_);
        // Sides are preferred, since most lettering is there.
        static constexpr float kLiking[] = {1, 1, 0.9f, 0.9f, 0.95f, 0.95f};
        for (int t = 0; t < count_; t++) {
            normals_[t] = Normalise(Cross(Corner(t, 1) - Corner(t, 0), Corner(t, 2) - Corner(t, 0)));
            int best = 0;
            for (int d = 1; d < kDirections; d++)
                if (Along(normals_[t], d) * kLiking[d] > Along(normals_[t], best) * kLiking[best]) best = d;
            directions_[t] = best;
        }
        for (int round = 0; round < 4; round++) FollowNeighbours();
    }

    // Evens out ragged borders between charts: a triangle takes the direction that two of its neighbours share, unless it
    // would look too flat from there.
    void FollowNeighbours() {
        const std::vector<int> before = directions_;
        for (int t = 0; t < count_; t++) {
            std::array<int, kDirections> votes{};
            for (const int n : neighbours_[t])
                if (n >= 0) votes[before[n]]++;
            const int most = int(std::ranges::max_element(votes) - votes.begin());
            if (votes[most] >= 2 && Along(normals_[t], most) > 0.4f) directions_[t] = most;
        }
    }

    void MakeCharts() {
        std::vector<int> rest(count_);
        std::iota(rest.begin(), rest.end(), 0);
        while (!rest.empty()) {
            std::vector<int> folded;
            std::vector<bool> waiting(count_);
            for (const int t : rest) waiting[t] = true;
            for (const int t : rest)
                if (waiting[t]) GrowChart(t, waiting, folded);
            rest = std::move(folded);
        }
    }

    // Collects connected triangles with the same direction. Those that would cover others on the texture go to `folded`.
    void GrowChart(int start, std::vector<bool>& waiting, std::vector<int>& folded) {
        Chart chart;
        chart.direction = directions_[start];
        std::vector<int> next{start};
        waiting[start] = false;
        std::map<std::pair<int, int>, int> taken;
        for (std::size_t i = 0; i < next.size(); i++) {
            const int t = next[i];
            if (!Cover(t, chart.direction, taken)) {
                folded.push_back(t);
                continue;
            }
            chart.triangles.push_back(t);
            for (const int n : neighbours_[t])
                if (n >= 0 && waiting[n] && directions_[n] == chart.direction) waiting[n] = false, next.push_back(n);
        }
        if (!chart.triangles.empty()) charts_.push_back(std::move(chart));
    }

    // Marks the points of a fine grid that lie inside of the triangle; false, and none are, if one is marked already.
    bool Cover(int t, int direction, std::map<std::pair<int, int>, int>& taken) const {
        constexpr float kGrid = 0.02f;
        const Vec2 a = Flat(Corner(t, 0), direction), b = Flat(Corner(t, 1), direction), c = Flat(Corner(t, 2), direction);
        const auto side = [](Vec2 p, Vec2 q, Vec2 r) { return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x); };
        const float area = side(a, b, c);
        std::vector<std::pair<int, int>> inside;
        const int x1 = int(std::floor(std::max({a.x, b.x, c.x}) / kGrid)),
                  y1 = int(std::floor(std::max({a.y, b.y, c.y}) / kGrid));
        for (int y = int(std::ceil(std::min({a.y, b.y, c.y}) / kGrid)); y <= y1; y++)
            for (int x = int(std::ceil(std::min({a.x, b.x, c.x}) / kGrid)); x <= x1; x++) {
                const Vec2 p{float(x) * kGrid, float(y) * kGrid};
                const float u = side(a, b, p) / area, v = side(b, c, p) / area, w = side(c, a, p) / area;
                if (std::min({u, v, w}) < 0.02f) continue;
                if (taken.contains({x, y})) return false;
                inside.push_back({x, y});
            }
        for (const auto& p : inside) taken[p] = t;
        return true;
    }

    void Pack() {
        for (Chart& chart : charts_) {
            Vec2 high{-1e9f, -1e9f};
            chart.low = {1e9f, 1e9f};
            for (const int t : chart.triangles)
                for (int i = 0; i < 3; i++) {
                    const Vec2 p = Flat(Corner(t, i), chart.direction);
                    chart.low = {std::min(chart.low.x, p.x), std::min(chart.low.y, p.y)};
                    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
                }
            chart.size = high - chart.low;
        }
        std::ranges::sort(charts_, [](const Chart& a, const Chart& b) {
            return std::tuple(a.size.y, a.triangles[0]) > std::tuple(b.size.y, b.triangles[0]);
        });
        float fits = 0, tooLarge = float(size_) / 2;
        while (tooLarge - fits > 1) {
            const float middle = (fits + tooLarge) / 2;
            (PackAt(middle) ? fits : tooLarge) = middle;
        }
        PackAt(scale_ = fits);
    }

    // Each chart goes where its upper edge comes to lie lowest.
    bool PackAt(float texels) {
        const int columns = size_ / kColumn;
        std::vector<int> heights(columns, 0);
        for (Chart& chart : charts_) {
            const int width = int(std::ceil((chart.size.x * texels + 2 * kMargin) / kColumn));
            const int height = int(std::ceil(chart.size.y * texels)) + 2 * kMargin;
            int best = -1, bestY = size_;
            for (int x = 0; x + width <= columns; x++) {
                const int y = *std::max_element(heights.begin() + x, heights.begin() + x + width);
                if (y < bestY) best = x, bestY = y;
            }
            if (best < 0 || bestY + height > size_) return false;
            std::fill_n(heights.begin() + best, width, bestY + height);
            chart.place = {float(best * kColumn + kMargin), float(bestY + kMargin)};
        }
        return true;
    }

    Unwrapped Write() const {
        Unwrapped out{std::vector<Vec2>(count_ * 3), std::vector<int>(count_), scale_};
        for (int c = 0; c < int(charts_.size()); c++)
            for (const int t : charts_[c].triangles) {
                out.charts[t] = c;
                for (int i = 0; i < 3; i++) {
                    const Vec2 p = Flat(Corner(t, i), charts_[c].direction) - charts_[c].low;
                    out.uv[t * 3 + i] = (charts_[c].place + p * scale_) / float(size_);
                }
            }
        return out;
    }

    const Surface& s_;
    int size_, count_;
    float scale_ = 0;  // texels a metre
    std::vector<std::array<int, 3>> neighbours_;
    std::vector<Vec3> normals_;
    std::vector<int> directions_;
    std::vector<Chart> charts_;
};

}  // namespace

Unwrapped Unwrap(const Surface& surface, int textureSize) { return Unwrapper(surface, textureSize).Run(); }

}  // namespace game::make
