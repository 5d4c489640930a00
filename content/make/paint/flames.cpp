// Flames, as hot rods wear them: they lick back from the nose, over bonnet and sides alike.

#include <array>

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// A tongue: it leaves the common fire, swings out and ends in a point.
struct Tongue {
    float middle, length, width, swing, phase;

    float Distance(float back, float across) const {  // distance to the tongue in metres, roughly; negative inside
        const float t = back / length;
        const float centre = middle + swing * std::sin(t * 4.2f + phase) * std::min(t * 1.5f, 1.f);
        const float bulge = t < 1 ? std::pow(std::max(0.f, 1 - t), 0.75f) * (0.62f + 0.5f * std::sin(t * 5.2f + 0.4f)) : 0;
        const float beside = std::fabs(across - centre) - width * bulge;
        return std::max(beside, t < 1 ? -1.f : back - length);
    }
};

// flames 2.6 2.2 #front #tips edge=#line seed=1: from z = 2.6, up to 2.2 m long
const PaintKind flames{"flames", [](const Node& line) -> Paint {
                           const float from = line.At<float>(0), length = line.At<float>(1);
                           const Colour hot = ReadColour(line, 2), cool = ReadColour(line, 3),
                                        edge = ReadColour(line, "edge", Colour{0.05f, 0.05f, 0.06f, 0.9f});
                           const int seed = line.Get("seed", 1);

                           // `across` runs from the sill (-1.1) over the edge of the bonnet (-0.3) to its middle (0.8).
                           constexpr int kTongues = 11;
                           std::array<Tongue, kTongues> tongues;
                           for (int i = 0; i < kTongues; i++) {
                               const auto dice = [&](int k) { return Dice(i, k, seed); };
                               const float long_ = i % 2 ? 0.62f : 0.95f;
                               tongues[i] = {-1.12f + 0.2f * float(i), length * long_ * (0.85f + 0.3f * dice(1)),
                                             0.1f + 0.025f * dice(2), 0.05f + 0.05f * dice(3), 6.28f * dice(4)};
                           }
                           return [=](const Spot& at, Colour& c) {
                               const float back = from - at.point.z, across = at.point.y - 1.1f * std::fabs(at.point.x);
                               // The body of the fire, from which the tongues come
                               float d = back - length * 0.2f - 0.06f * std::sin(across * 9);
                               for (const Tongue& tongue : tongues) {  // flow together at their roots
                                   const float e = tongue.Distance(back, across),
                                               h = std::max(0.f, 0.12f - std::fabs(d - e)) / 0.12f;
                                   d = std::min(d, e) - h * h * 0.03f;
                               }
                               Lay(c, edge, d - 0.014f, at.fine);
                               const float t = Clamp01(back / length);
                               Colour fire = Lerp(hot, cool, Step(0.04f, 0.6f, t));
                               fire = Lerp(fire, Lerp(hot, Colour{1, 1, 0.9f, hot.a}, 0.35f),
                                           0.6f * Step(-0.03f, -0.12f, d) * (1 - t));  // brighter inside
                               Lay(c, fire, d, at.fine);
                           };
                       }};

}  // namespace
}  // namespace game::make
