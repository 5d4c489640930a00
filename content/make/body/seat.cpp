#include "content/make/body/seat.h"

#include <cmath>

namespace game::make {
namespace {

constexpr float kStep = 0.03f;                   // metres
constexpr float kHeadroom = 0.11f, kArm = 0.3f;  // metres that stay free up to the roof, and to the windscreen
constexpr int kLowest = -16, kHighest = 22;      // degrees above the horizon: the range of views that counts
constexpr float kSky = 10;                       // degrees above the horizon that must be seen, or ramps are not
constexpr int kEnough = 36;                      // an outlook, as counted by Outlook, that is good enough

// Whether the driver sees out in this direction: through a window, and over the bonnet.
bool SeesOut(const Shape& shape, Vec3 at, float degrees) {
    const Vec3 step = Vec3{0, std::tan(degrees * engine::kRadians), 1} * kStep;
    while (at.z < 4 && shape.Skin(at) <= 0) at += step;
    if (shape.Windows(at) > 0) return false;
    for (; at.z < 4; at += step)
        if (shape.Skin(at) < 0) return false;
    return true;
}

// Degrees of free view; those on the ground count more.
int Outlook(const Shape& shape, Vec3 eyes) {
    if (!SeesOut(shape, eyes, kSky)) return 0;
    int free = 0;
    for (int degrees = kLowest; degrees <= kHighest; degrees += 2)
        if (SeesOut(shape, eyes, float(degrees))) free += degrees < 0 ? 7 : 2;
    return free;
}

}  // namespace

float TopOf(const Shape& shape, float z) {
    float y = 2.5f;
    while (y > 0 && shape.Skin({0, y, z}) > 0) y -= 0.02f;
    return y;
}

Seat FindSeat(const Shape& shape) {
    Seat best;
    int most = kEnough;
    Vec3 crown;
    for (float z = 0; z < 2.5f; z += 0.1f) {
        const float roof = TopOf(shape, z);
        if (roof > crown.y - 0.03f) crown = {0, std::max(roof, crown.y), z};
        for (float y = roof - kHeadroom; y > 1; y -= 0.04f) {
            if (shape.Skin({0, y, z + kArm}) > 0) continue;
            if (const int outlook = Outlook(shape, {0, y, z}); outlook >= most) most = outlook, best.eyes = {0, y, z};
        }
    }
    return best.eyes.y > 0 ? best : Seat{crown + Vec3{0, 0.36f, -0.5f}, true};
}

}  // namespace game::make
