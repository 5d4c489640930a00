// People in the stands, as a strip that repeats. Several strips lie one above the other: the same people, moving.

#include <array>

#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "content/make/picture/canvas.h"

namespace game::make {
namespace {

struct Person {
    Colour shirt, skin, hair;
    float height, lean, phase, excitement;
    bool hasCap;

    Person(int i, int seed) {
        static constexpr Colour kShirts[] = {{0.78f, 0.12f, 0.1f},  {0.9f, 0.9f, 0.88f},   {0.13f, 0.28f, 0.58f},
                                             {0.95f, 0.72f, 0.12f}, {0.12f, 0.12f, 0.14f}, {0.2f, 0.5f, 0.26f},
                                             {0.93f, 0.42f, 0.1f},  {0.55f, 0.57f, 0.6f},  {0.42f, 0.24f, 0.5f},
                                             {0.35f, 0.68f, 0.78f}, {0.5f, 0.13f, 0.14f},  {0.86f, 0.8f, 0.66f}};
        static constexpr Colour kSkins[] = {
            {0.93f, 0.75f, 0.6f}, {0.85f, 0.64f, 0.48f}, {0.68f, 0.46f, 0.32f}, {0.45f, 0.3f, 0.21f}};
        static constexpr Colour kHair[] = {
            {0.14f, 0.1f, 0.08f}, {0.35f, 0.22f, 0.12f}, {0.72f, 0.55f, 0.3f}, {0.6f, 0.6f, 0.6f}};
        const auto dice = [&](int k) { return Dice(i, k, seed); };
        shirt = kShirts[int(dice(0) * 12)];
        skin = kSkins[int(dice(1) * 4)];
        hair = kHair[int(dice(2) * 4)];
        height = 0.80f + 0.12f * dice(3);
        lean = dice(4) - 0.5f;
        phase = 6.2832f * dice(5);
        excitement = dice(6);
        hasCap = dice(7) < 0.4f;
    }
};

float Capsule(Vec2 p, Vec2 a, Vec2 b, float radius) {
    const Vec2 edge = b - a, to = p - a;
    return Length(to - edge * Clamp01(Dot(to, edge) / (Dot(edge, edge) + 1e-9f))) - radius;
}

// One person in a box 1 high; x from its middle. `cheer`: 0 sits, 1 jumps with the arms up.
void DrawPerson(const Person& who, Vec2 p, float cheer, float time, float fine, Colour& c) {
    const float sway = 0.02f * std::sin(time + who.phase),
                jump = 0.07f * cheer * std::fabs(std::sin(time * 1.5f + who.phase));
    const float top = who.height * (0.86f + 0.08f * cheer) + jump;
    const Vec2 head{sway + 0.05f * who.lean, top - 0.11f}, neck{sway, top - 0.24f};
    const auto lay = [&](Colour colour, float d) {
        const float cover = Clamp01(0.5f - d / fine);
        if (cover > 0) c = Lerp(c, colour, cover).WithAlpha(std::max(c.a, cover));
    };
    const float up = Clamp01(cheer * 1.4f - 0.2f);
    for (const float side : {-1.f, 1.f}) {
        const Vec2 shoulder = neck + Vec2{side * 0.12f, -0.05f};
        const Vec2 down{shoulder.x + side * 0.04f, shoulder.y - 0.26f},
            high{shoulder.x + side * (0.06f + 0.05f * std::sin(time * 2 + who.phase)), shoulder.y + 0.27f};
        const Vec2 hand = Lerp(down, high, up), elbow = (shoulder + hand) * 0.5f + Vec2{side * 0.05f, 0};
        lay(Shaded(who.shirt, 0.85f), Capsule(p, shoulder, elbow, 0.045f));
        lay(who.skin, Capsule(p, elbow, hand, 0.032f));
    }
    lay(Shaded(who.shirt, 0.8f + 0.35f * Clamp01(p.y / top)), Capsule(p, neck + Vec2{0, -0.09f}, {0, -0.1f}, 0.135f));
    lay(who.skin, Length((p - head) * Vec2{1.15f, 1}) - 0.075f);
    const Vec2 crown = head + Vec2{0, 0.028f};
    lay(who.hasCap ? Shaded(who.shirt, 0.7f) : who.hair,
        std::max(Length((p - crown) * Vec2{1.1f, 1}) - 0.08f, crown.y - 0.005f - p.y));
}

}  // namespace

// people 24 frames=10 idle=7: so many in a strip. The first frames show them seated, the others cheering.
bool LayCrowd(const Node& line, Canvas& canvas) {
    if (line.word != "people") return false;
    const int count = line.At<int>(0), frames = line.Get("frames", 10), idle = line.Get("idle", 7),
              seed = line.Get("seed", 5);
    std::vector<Person> people;
    for (int i = 0; i < count; i++) people.emplace_back(i, seed);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const int frame = int(at.y * float(frames));
        const float y = at.y * float(frames) - float(frame), x = at.x * float(count);
        const float aspect =
            float(canvas.width) / float(count) / (float(canvas.height) / float(frames));  // of a person's box
        const bool cheers = frame >= idle;
        const float time = 6.2832f * (cheers ? float(frame - idle) / float(frames - idle) : float(frame) / float(idle));
        c = {0.1f, 0.1f, 0.11f, 0};
        for (int i = int(x) - 1; i <= int(x) + 1; i++) {  // also the neighbours, whose arms reach into this box
            const Person& who = people[std::size_t((i + count) % count)];
            const float cheer = cheers ? 0.55f + 0.45f * who.excitement : who.excitement > 0.88f ? 0.7f : 0.f;
            DrawPerson(who, {(x - float(i) - 0.5f) * aspect, y}, cheer, time, float(frames) / float(canvas.height), c);
        }
    });
    return true;
}

}  // namespace game::make
