#include "content/make/arena/stands.h"

#include "content/make/noise.h"

namespace game::make {
namespace {

constexpr float kDeep = 0.86f, kHigh = 0.44f;  // of a step
constexpr float kFront = 1.9f;                 // the wall before the first row
constexpr float kStrip = 16, kPerson = 1.58f;  // metres that the picture of the crowd covers
constexpr float kAisle = 1.3f;                 // between blocks of seats
constexpr Colour kConcrete{0.56f, 0.56f, 0.55f, 0.15f}, kSteel{0.8f, 0.81f, 0.83f, 0.6f};

// A part of a row, between two aisles. The lowest strip of the picture is shown: shaders move on to the others.
void AddPeople(float from, float to, float y, float z, float start, Builder& crowd) {
    const auto corner = [&](float x, float up) {
        return crowd.Corner({x, y + up * kPerson, z}, {0, 0.5f, 0.87f}, {start - (x - from) / kStrip, up * 0.1f});
    };
    const uint32_t first = corner(to, 0);
    corner(to, 1), corner(from, 1), corner(from, 0);
    crowd.Quad(first, first + 1, first + 2, first + 3);
}

void AddRoof(const Stand& stand, float back, float top, Builder& b) {
    const float height = top + 6.5f, half = stand.length / 2;
    b.colour = kSteel;
    b.Face({half, height - 1.2f, -back - 1}, {half, height + 0.6f, 3}, {-half, height + 0.6f, 3},
           {-half, height - 1.2f, -back - 1});
    b.colour = {0.34f, 0.36f, 0.4f, 0.3f};
    b.Face({-half, height - 1.35f, -back - 1}, {-half, height + 0.45f, 3}, {half, height + 0.45f, 3},
           {half, height - 1.35f, -back - 1});
    b.colour = {0.75f, 0.1f, 0.08f, 0.6f};
    b.Box({0, height + 0.45f, 3.05f}, {half, 0.5f, 0.1f});
    b.colour = kSteel;
    const int posts = std::max(2, int(stand.length / 14));
    for (int i = 0; i <= posts; i++) {
        const float x = -half + stand.length * float(i) / float(posts);
        const Vec3 mast[] = {{x, 0, -back - 0.8f}, {x, height + 3.5f, -back - 0.8f}};
        const Vec3 stay[] = {{x, height + 3.4f, -back - 0.8f}, {x, height + 0.7f, 2.6f}};
        b.Tube(mast, 0.2f, 6);
        b.Tube(stay, 0.06f, 4);
    }
}

}  // namespace

void BuildStand(const Stand& stand, Builder& b, Builder& crowd) {
    const float half = stand.length / 2, back = float(stand.rows) * kDeep;
    for (int row = 0; row < stand.rows; row++) {
        const float y = kFront + float(row) * kHigh, z = -float(row) * kDeep;
        b.colour = row ? kConcrete : Colour{0.2f, 0.22f, 0.26f, 0.3f};
        const float low = row ? y - kHigh : -3;  // the front wall stands in the earth
        b.Face({half, low, z}, {half, y, z}, {-half, y, z}, {-half, low, z});
        b.colour = kConcrete * 1.1f;
        b.Face({half, y, z}, {half, y, z - kDeep}, {-half, y, z - kDeep}, {-half, y, z});
    }
    b.colour = kConcrete * 0.8f;
    const float top = kFront + float(stand.rows - 1) * kHigh;
    b.Face({-half, -3, -back}, {-half, top + 1, -back}, {half, top + 1, -back}, {half, -3, -back});
    for (const float side : {-1.f, 1.f}) {
        const float x = side * half;
        const Vec3 foot{x, -3, 0}, front{x, kFront, 0}, rear{x, top + 1, -back}, heel{x, -3, -back};
        if (side > 0) b.Face(foot, heel, rear, front);
        else b.Face(foot, front, rear, heel);
    }

    const int blocks = std::max(1, int(stand.length / 15));
    const float block = stand.length / float(blocks);
    for (int row = 0; row < stand.rows; row++)
        for (int i = 0; i < blocks; i++) {
            const float from = -half + block * float(i) + kAisle / 2, y = kFront + float(row) * kHigh;
            AddPeople(from, from + block - kAisle, y, -float(row) * kDeep - 0.5f, Dice(row, i, stand.seed), crowd);
        }
    if (stand.roofed) AddRoof(stand, back, top, b);
}

}  // namespace game::make
