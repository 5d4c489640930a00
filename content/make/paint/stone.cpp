// Skin of broken rock, with fire below.

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

struct Plate {
    float border = 0;  // metres to the next plate
    int number = 0;
};

// The plates are the cells around scattered points: which one a place belongs to, and how far it lies from the border.
Plate FindPlate(Vec3 p, float size) {
    const Vec3 q = p * (1 / size);
    const int x = int(std::floor(q.x)), y = int(std::floor(q.y)), z = int(std::floor(q.z));
    Vec3 first, second;
    float near = 99, next = 99;
    Plate plate;
    for (int k = z - 1; k <= z + 1; k++)
        for (int j = y - 1; j <= y + 1; j++)
            for (int i = x - 1; i <= x + 1; i++) {
                const Vec3 to = Vec3{i + Dice(i, j, k), j + Dice(j, k, i + 57), k + Dice(k, i, j + 91)} - q;
                const float d = Dot(to, to);
                if (d < near) next = near, second = first, near = d, first = to, plate.number = i * 31 + j * 57 + k * 131;
                else if (d < next) next = d, second = to;
            }
    plate.border = Dot((first + second) * 0.5f, Normalise(second - first)) * size;
    return plate;
}

// rock 0.4 #light #dark cracks=#fire width=0.02 from=-2 to=2.5: plates of this size. The cracks glow towards `to`
const PaintKind rock{
    "rock", [](const Node& line) -> Paint {
        const float size = line.At<float>(0), width = line.Get("width", 0.02f), from = line.Get("from", -2.f),
                    to = line.Get("to", 2.5f);
        const Colour light = ReadColour(line, 1, 0.25f), dark = ReadColour(line, 2, 0.25f);
        const Colour fire = ReadColour(line, "cracks", Colour{0.03f, 0.03f, 0.03f, 0.4f});
        return [=](const Spot& at, Colour& c) {
            const Vec3 p{std::fabs(at.point.x), at.point.y, at.point.z};
            const Vec3 bent =
                p + Vec3{Bumps(p * 5, 2), Bumps(p * 5 + Vec3{9, 0, 0}, 2), Bumps(p * 5 + Vec3{0, 9, 0}, 2)} * (0.22f * size);
            const Plate plate = FindPlate(bent, size);
            const float grain = Bumps(p * 22, 3), tone = Dice(plate.number, 3);
            c = Lerp(dark, light, 0.15f + 0.45f * tone + 0.55f * (grain - 0.35f));
            // The edges of plates are darker, as if they fell away
            c = Shaded(c, 0.62f + 0.38f * Step(0, 0.07f, plate.border));
            // Bright chips along the edges
            c = Lerp(c, light, 0.5f * Step(0.016f, 0, std::fabs(plate.border - width - 0.02f)) * grain);

            const float heat = Step(from, to, p.z + 0.8f * (Bumps(p * 1.3f, 2) - 0.5f));
            const float open = width * (0.35f + 0.9f * heat);
            const Colour glow = Lerp(Colour{0.06f, 0.03f, 0.02f, 0.2f}, fire, heat);
            c = Lerp(c, glow, 0.5f * heat * Step(open * 4.5f, open * 0.6f, plate.border));  // light on the flanks
            Lay(c, Lerp(glow, Colour{1, 0.93f, 0.62f, 0.4f}, heat * Step(open, 0, plate.border)), plate.border - open,
                at.fine);
        };
    }};

}  // namespace
}  // namespace game::make
