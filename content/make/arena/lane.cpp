#include "content/make/arena/lane.h"

#include <algorithm>

#include "engine/core/error.h"

namespace game::make {
namespace {

constexpr float kRunIn = 14, kRunOut = 40;  // metres before the start and behind the finish

// How many metres a truck covers from rest in this time.
float Reach(float seconds) { return 26 * (seconds - 3.6f * (1 - std::exp(-seconds / 3.6f))); }

std::vector<Vec2> Corners(std::string_view shape) {
    if (shape == "straight") return {{-1, 0}, {1, 0}};
    if (shape == "j")
        return {{-1, -0.45f}, {0.5f, -0.45f}, {0.82f, -0.32f}, {0.95f, 0}, {0.82f, 0.32f}, {0.45f, 0.44f}, {0, 0.45f}};
    if (shape == "u")
        return {{-1, -0.5f}, {0.55f, -0.5f}, {0.86f, -0.38f}, {1, 0}, {0.86f, 0.38f}, {0.55f, 0.5f}, {-1, 0.5f}};
    if (shape == "s")
        return {{-1, -0.62f},   {0.5f, -0.62f}, {0.8f, -0.5f}, {0.8f, -0.16f}, {0.5f, -0.02f},
                {-0.5f, 0.02f}, {-0.8f, 0.16f}, {-0.8f, 0.5f}, {-0.5f, 0.62f}, {1, 0.62f}};
    std::vector<Vec2> corners;
    for (int i = 0; i <= 32; i++) {
        const float t = float(i) / 32;
        if (shape == "oval") corners.push_back({std::sin(6.1f * t - 1.9f), -0.6f * std::cos(6.1f * t - 1.9f)});
        else if (shape == "eight") corners.push_back({std::sin(6.1f * t + 0.1f), 0.62f * std::sin(2 * (6.1f * t + 0.1f))});
    }
    if (corners.empty()) throw engine::Error("No lane is called " + std::string(shape));
    return corners;
}

// A smooth line through the corners.
std::vector<Vec2> Smooth(const std::vector<Vec2>& corners) {
    std::vector<Vec2> line;
    const auto corner = [&](std::size_t i, int step) {
        return corners[std::size_t(std::clamp(int(i) + step, 0, int(corners.size()) - 1))];
    };
    for (std::size_t i = 0; i + 1 < corners.size(); i++)
        for (int k = 0; k < 24; k++) {
            const float t = float(k) / 24;
            const Vec2 a = corner(i, -1), b = corner(i, 0), c = corner(i, 1), d = corner(i, 2);
            line.push_back(
                (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) *
                0.5f);
        }
    line.push_back(corners.back());
    return line;
}

// A truck needs room to turn: without this, the line has a kink where a long stretch meets a short one.
void Soften(std::vector<Vec2>& points) {
    constexpr int kPasses = 128;  // rounds of smoothing: enough that no bend has a radius below some 17 m
    for (int pass = 0; pass < kPasses; pass++) {
        Vec2 before = points.front();
        for (std::size_t i = 1; i + 1 < points.size(); i++) {
            const Vec2 here = points[i];
            points[i] = (before + here * 2 + points[i + 1]) / 4;
            before = here;
        }
    }
}

float LengthOf(const std::vector<Vec2>& line) {
    float length = 0;
    for (std::size_t i = 1; i < line.size(); i++) length += Distance(line[i - 1], line[i]);
    return length;
}

}  // namespace

Lane::Lane(const engine::Node& recipe) {
    const engine::Vec3 pace = recipe.Get("pace", engine::Vec3::One());
    float time = 0;
    for (const float share : {pace.x, pace.y, pace.z}) {
        time += recipe.At<float>(gates_.size() + 1);
        gates_.push_back(kRunIn + share * Reach(time));
    }
    // A slow lane only goes on for longer after the finish, so that what stands around it keeps its place.
    const float wanted = std::ceil(std::max(kRunIn + Reach(time) + kRunOut, gates_.back() + kRunOut / 2));

    std::vector<Vec2> line = Smooth(Corners(recipe.At<std::string>(0)));
    const float scale = wanted / LengthOf(line);
    for (Vec2& p : line) p *= scale;
    float left = 0;  // metres left until the next point
    for (std::size_t i = 1; i < line.size(); i++) {
        const float piece = Distance(line[i - 1], line[i]);
        for (; left < piece; left += 1) points_.push_back(Lerp(line[i - 1], line[i], left / piece));
        left -= piece;
    }
    Soften(points_);
    length_ = float(points_.size() - 1);
}

Lane::Place Lane::At(float metres) const {
    const float at = std::clamp(metres, 0.f, length_);
    const auto point = [&](float m) {
        const int i = std::clamp(int(m), 0, int(points_.size()) - 2);
        return points_[i] + (points_[i + 1] - points_[i]) * (m - float(i));
    };
    const Vec2 before = point(at - 3), here = point(at), after = point(at + 3);
    const Vec2 a = Normalise(here - before), b = Normalise(after - here);
    return {here, Normalise(after - before), (a.y * b.x - a.x * b.y) / 3};
}

Vec2 Lane::Extent() const {
    Vec2 most;
    for (const Vec2 p : points_) most = {std::max(most.x, std::fabs(p.x)), std::max(most.y, std::fabs(p.y))};
    return most;
}

}  // namespace game::make
