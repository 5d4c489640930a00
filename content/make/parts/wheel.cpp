// Wheels of monster trucks: farm tyres on deep rims.

#include <array>

#include "content/make/noise.h"
#include "content/make/parts/parts.h"

namespace game::make {
namespace {

constexpr float kTurn = 6.2831853f;
constexpr int kBead = 1, kOuter = 2, kInner = 3, kRear = 4;  // the zones of Truck/Rim.shader

// Half of the carcass, from the middle of the tread to the rim: share of half the width, share of the radius.
constexpr Vec2 kCarcass[] = {{0, 0.92f},    {0.45f, 0.915f}, {0.75f, 0.90f}, {0.88f, 0.87f}, {0.96f, 0.81f},
                             {1.0f, 0.73f}, {0.99f, 0.64f},  {0.94f, 0.55f}, {0.86f, 0.49f}, {0.84f, 0.46f}};

// A place on the carcass, or above it: `along` the half profile, 0 to 1, on one of the sides.
Vec3 OnCarcass(const Tyre& tyre, float along, float side, float angle, float lift) {
    const float at = along * float(std::size(kCarcass) - 1), half = tyre.width / 2;
    const int i = std::min(int(at), int(std::size(kCarcass)) - 2);
    const Vec2 p = Lerp(kCarcass[i], kCarcass[i + 1], at - float(i)), d = kCarcass[i + 1] - kCarcass[i];
    const Vec2 out = Normalise(Vec2{-d.y * tyre.radius, d.x * half});
    const float across = side * (p.x * half + out.x * lift), r = p.y * tyre.radius + out.y * lift;
    return {r * std::cos(angle), across, r * std::sin(angle)};
}

void BuildCarcass(const Tyre& tyre, Builder& b) {
    std::vector<Vec2> profile;
    const Vec2 scale{tyre.width / 2, tyre.radius};
    for (std::size_t i = std::size(kCarcass); i-- > 0;) profile.push_back(kCarcass[i] * scale * Vec2{-1, 1});
    for (std::size_t i = 1; i < std::size(kCarcass); i++) profile.push_back(kCarcass[i] * scale);
    const engine::Mat4 before = b.place;
    b.place = before * engine::Mat4::Pose({}, engine::Quat::FromTo(Vec3::Forward(), Vec3::Up()));
    b.Turn(profile, 40);
    b.place = before;
}

// A bar of rubber that sweeps back from the middle of the tread, over the shoulder and down the wall.
void BuildLug(const Tyre& tyre, float side, float angle, Builder& b) {
    struct Station {
        float along, back, width, height;  // place on the profile, share of a lug's sweep; share of the pitch, metres
    };
    static constexpr Station kStations[] = {{0.0f, 0.0f, 0.40f, 0.075f},   {0.11f, 0.34f, 0.40f, 0.078f},
                                            {0.24f, 0.72f, 0.43f, 0.078f}, {0.35f, 0.93f, 0.48f, 0.066f},
                                            {0.46f, 1.0f, 0.48f, 0.036f},  {0.60f, 1.02f, 0.42f, 0.012f}};
    const float pitch = kTurn / float(tyre.lugs), sweep = tyre.sweep * (tyre.reversed ? -1.f : 1.f);
    std::array<std::array<Vec3, 4>, std::size(kStations)> rings;  // each ring has four corners: foot, top, top, foot
    for (std::size_t i = 0; i < rings.size(); i++) {
        const Station& s = kStations[i];
        const float middle = angle + sweep * s.back, half = pitch * s.width / 2;
        // Feet stand wider than tops, and sink into the carcass.
        const float height = s.height * tyre.depth * tyre.radius / 0.84f;
        const auto corner = [&](float share, float lift) {
            return OnCarcass(tyre, s.along, side, middle + half * share, lift);
        };
        rings[i] = {corner(-1.25f, -0.012f), corner(-0.8f, height), corner(0.8f, height), corner(1.25f, -0.012f)};
    }
    const auto face = [&](Vec3 p, Vec3 q, Vec3 r, Vec3 s) {
        if (side < 0) b.Face(p, q, r, s);
        else b.Face(s, r, q, p);
    };
    for (std::size_t i = 0; i + 1 < rings.size(); i++)
        for (int k = 0; k < 3; k++) face(rings[i][k], rings[i][k + 1], rings[i + 1][k + 1], rings[i + 1][k]);
    face(rings[0][3], rings[0][2], rings[0][1], rings[0][0]);
}

}  // namespace

void BuildTyre(const Tyre& wanted, Builder& b) {
    Tyre tyre = wanted;
    // A deeper tread starts deeper in the carcass, so that the tyre stays as large
    tyre.radius /= 1 + 0.09f * (tyre.depth - 1);
    b.colour = {0.115f, 0.112f, 0.11f, 0.22f};
    BuildCarcass(tyre, b);
    b.colour = {0.15f, 0.146f, 0.142f, 0.25f};
    for (int i = 0; i < tyre.lugs; i++)
        for (const float side : {-1.f, 1.f}) {
            const float pitch = kTurn / float(tyre.lugs);
            BuildLug(tyre, side, pitch * (float(i) + (side > 0 ? 0.5f : 0)), b);  // the lugs of both sides alternate
        }
}

// The deep dish, the ring that holds the tyre, and the hub with the reduction gear.
void BuildRim(const Rim& rim, Builder& b, const Palette& palette) {
    const float r = rim.radius, half = rim.width / 2;
    const auto colour = [&](std::string_view name, Colour otherwise) {
        const auto found = palette.find(name);
        return found == palette.end() ? otherwise : found->second;
    };
    const Colour paint = colour("rims", {0.86f, 0.87f, 0.89f, 0.95f}), steel{0.52f, 0.53f, 0.55f, 0.8f},
                 dark{0.09f, 0.09f, 0.095f, 0.4f};
    const engine::Mat4 before = b.place;
    b.place = before * engine::Mat4::Pose({}, engine::Quat::FromTo(Vec3::Forward(), Vec3::Up()));

    // The bed of the tyre, which shows when that is gone.
    b.colour = steel;
    b.Turn({{{-half * 0.87f, r * 1.16f}, {-half * 0.8f, r}, {half * 0.8f, r}, {half * 0.87f, r * 1.19f}}}, 20);

    // The dish, which opens outwards. In profiles, the outside must lie on the left.
    b.colour = colour("ring", paint), b.zone = kBead;
    b.Turn({{{half * 0.87f, r * 1.19f}, {half * 0.93f, r * 1.17f}, {half * 0.93f, r * 0.985f}, {half * 0.9f, r * 0.96f}}},
           40);
    b.colour = paint, b.zone = kOuter;
    b.Turn({{{half * 0.9f, r * 0.96f}, {half * 0.52f, r * 0.9f}, {half * 0.44f, r * 0.84f}}}, 40);
    b.colour = dark, b.zone = kRear;
    b.Turn({{{half * 0.36f, r * 0.86f}, {half * 0.36f, 0}}}, 24);
    // Spokes: plates from the well to the hub
    b.colour = paint, b.zone = kInner;
    constexpr int kSpokes = 10;
    for (int i = 0; i < kSpokes; i++) {
        const float a = kTurn * float(i) / kSpokes;
        const Vec3 out{std::cos(a), std::sin(a), 0}, beside{-std::sin(a), std::cos(a), 0};
        const auto at = [&](float radius, float aside, float z) {
            return out * (radius * r) + beside * (aside * r) + Vec3{0, 0, z * half};
        };
        b.Face(at(0.34f, 0.075f, 0.56f), at(0.34f, -0.075f, 0.56f), at(0.88f, -0.15f, 0.47f), at(0.88f, 0.15f, 0.47f));
        b.Face(at(0.34f, -0.075f, 0.56f), at(0.34f, -0.075f, 0.38f), at(0.88f, -0.15f, 0.36f), at(0.88f, -0.15f, 0.47f));
        b.Face(at(0.88f, 0.15f, 0.47f), at(0.88f, 0.15f, 0.36f), at(0.34f, 0.075f, 0.38f), at(0.34f, 0.075f, 0.56f));
    }
    b.colour = colour("hubs", steel), b.zone = 0;
    b.Turn({{{half * 0.4f, r * 0.42f},
             {half * 0.6f, r * 0.4f},
             {half * 0.62f, r * 0.36f},
             {half * 0.86f, r * 0.33f},
             {half * 0.9f, r * 0.28f},
             {half * 0.9f, r * 0.14f},
             {half * 0.95f, r * 0.12f},
             {half * 0.95f, 0}}},
           24);
    b.colour = steel;
    const auto bolts = [&](int count, float radius, float z, float size) {
        for (int i = 0; i < count; i++) {
            const float a = kTurn * (float(i) + 0.5f) / float(count);
            b.place = before * engine::Mat4::Pose({}, engine::Quat::FromTo(Vec3::Forward(), Vec3::Up())) *
                      engine::Mat4::Pose({radius * std::cos(a), radius * std::sin(a), z}, {});
            b.Turn({{{0, size}, {size, size * 0.9f}, {size, 0}}}, 6);
        }
    };
    bolts(20, r * 1.08f, half * 0.93f, r * 0.032f);
    bolts(8, r * 0.235f, half * 0.9f, r * 0.03f);
    // The inner side: a plain drum with the brake.
    b.place = before * engine::Mat4::Pose({}, engine::Quat::FromTo(Vec3::Forward(), -Vec3::Up()));
    b.colour = Colour{paint.r * 0.5f, paint.g * 0.5f, paint.b * 0.5f, 0.4f};
    b.Turn({{{half * 0.87f, r * 1.16f}, {half * 0.9f, r * 0.98f}, {half * 0.2f, r * 0.9f}}}, 32);
    b.colour = dark, b.zone = kRear;
    b.Turn({{{half * 0.2f, r * 0.9f}, {half * 0.2f, r * 0.5f}, {half * 0.6f, r * 0.48f}, {half * 0.6f, 0}}}, 24);
    b.place = before, b.zone = 0;
}

}  // namespace game::make
