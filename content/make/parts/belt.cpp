#include <cmath>

#include "content/make/parts/parts.h"

namespace game::make {
namespace {

constexpr float kThickness = 0.13f;
constexpr float kSag = 0.16f;  // metres that the upper run hangs down, so that it clears the body when the springs give
constexpr float kMetresOfPicture = 40;   // see Truck/Tracks.shader
constexpr int kAround = 12, kAlong = 8;  // pieces around a wheel, and of the upper run

struct Station {
    Vec3 at, out;
};

// The path of the belt, in the direction in which it runs when the truck drives forwards. It is closed.
std::vector<Station> Course(const Belt& belt) {
    std::vector<Station> course;
    const auto around = [&](float side) {
        for (int i = 0; i <= kAround; i++) {
            const float angle = 180 * engine::kRadians * float(i) / kAround;
            const Vec3 out = Vec3{0, std::cos(angle), std::sin(angle)} * side;
            course.push_back({Vec3{0, 0, belt.base * side} + out * belt.radius, out});
        }
    };
    around(1);
    around(-1);
    for (int i = 1; i <= kAlong; i++) {
        const float along = 2 * float(i) / kAlong - 1;
        course.push_back({{0, belt.radius - kSag * (1 - along * along), belt.base * along}, Vec3::Up()});
    }
    return course;
}

}  // namespace

void BuildBelt(const Belt& belt, Builder& b) {
    const std::vector<Station> course = Course(belt);
    // The cross-section as pairs of x and the distance outwards. Each of its sides becomes a strip.
    const float half = belt.width / 2;
    const Vec2 section[] = {{-half, 0}, {half, 0}, {half, -kThickness}, {-half, -kThickness}, {-half, 0}};
    for (int side = 0; side < 4; side++) {
        const Vec2 from = section[side], to = section[side + 1], facing = Normalise(Vec2{from.y - to.y, to.x - from.x});
        float u = 0;
        uint32_t before[2] = {};
        for (std::size_t i = 0; i < course.size(); i++) {
            const auto& [at, out] = course[i];
            if (i > 0) u -= Length(at - course[i - 1].at) / kMetresOfPicture;
            const auto corner = [&](Vec2 p) {
                return b.Corner(at + Vec3::Right() * p.x + out * p.y, Vec3::Right() * facing.x + out * facing.y,
                                {u, p.x / belt.width + 0.5f});
            };
            const uint32_t now[] = {corner(from), corner(to)};
            if (i > 0) b.Quad(before[0], now[0], now[1], before[1]);
            std::ranges::copy(now, before);
        }
    }
}

}  // namespace game::make
