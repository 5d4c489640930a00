#include "content/make/arena/terrain.h"

#include <algorithm>

#include "content/make/noise.h"
#include "engine/core/threads.h"

namespace game::make {
namespace {

constexpr float kAround = 110;     // metres of land beside the arena
constexpr float kShoulder = 16;    // how far from the lane's middle it shapes the ground
constexpr float kWheel = 1.35f;    // metres from the middle of a truck to its wheels
constexpr float kRunUp = 30;       // metres before a ramp
constexpr float kSteepest = 1.1f;  // metres a metre: earth that is steeper slides down
constexpr float kLip = 0.82f;      // the angle at which a ramp ends, in radians

}  // namespace

Terrain::Terrain(const Lane& lane, Vec2 inside, int seed, float hills, bool seaInTheSouth)
    : lane_(lane),
      inside_(inside),
      seed_(seed),
      hills_(hills),
      cell_(std::max(0.5f, 2 * (std::max(inside.x, inside.y) + kAround) / kCells)),
      sea_(seaInTheSouth) {}

bool Terrain::Add(const Node& line) {
    const auto forward = [&] {
        const float turn = line.Get("turn", 0.f) * engine::kRadians;
        return Vec2{std::sin(turn), std::cos(turn)};
    };
    const auto add = [&](Form form, Vec2 size, float height) {  // `size`: across and along
        const Vec2 whole = line.Get("size", size);
        reliefs_.push_back({form, line.At<Vec2>(0), forward(), whole / 2, line.Get("height", height)});
    };
    const auto cross = [&](float metres, float length, float height) {
        const Lane::Place place = lane_.At(metres);
        reliefs_.push_back({Form::Hump, place.at, place.forward, {Lane::kWidth / 2 + 1.5f, length / 2}, height});
    };
    if (line.word == "jump") {
        cross(line.At<float>(0) * lane_.Length(), line.Get("length", 16.f), line.Get("height", 2.f));
    } else if (line.word == "whoops") {
        for (int i = 0; i < line.Get("count", 5); i++)
            cross(line.At<float>(0) * lane_.Length() + float(i) * line.Get("step", 7.f), line.Get("step", 7.f),
                  line.Get("height", 0.7f));
    } else if (line.word == "table") add(Form::Table, {14, 32}, 3.5f);
    else if (line.word == "kicker") add(Form::Kicker, {9, 10}, 2.6f);
    else if (line.word == "flip") add(Form::Flip, {10, 9}, 2);
    else if (line.word == "mound") add(Form::Mound, {16, 16}, 3);
    else if (line.word == "pyramid") add(Form::Pyramid, {20, 20}, 4);
    else if (line.word == "wall") add(Form::Wall, {30, 12}, 5);
    else return false;
    return true;
}

void Terrain::Darken(Vec2 at, Vec2 forward, Vec2 size) { darkened_.push_back({Form::Table, at, forward, size / 2, 0}); }

void Terrain::Flatten(Vec2 at, Vec2 forward, Vec2 size) { flattened_.push_back({Form::Table, at, forward, size / 2, 0}); }

Vec2 Terrain::Relief::Within(Vec2 p) const {
    const Vec2 off = p - at;
    return {std::fabs(off.x * forward.y - off.y * forward.x) / half.x, Dot(off, forward) / half.y};
}

float Terrain::Relief::Depth(Vec2 p) const {
    const auto [c, a] = Within(p);
    return std::min((1 - c) * half.x, (1 - std::fabs(a)) * half.y);
}

// Paint that drivers must see from afar: the steep faces of jumps.
float Terrain::Relief::IntoPaint(Vec2 p) const {
    const auto [c, a] = Within(p);
    const auto between = [&](float from, float value, float to) { return std::min(value - from, to - value) * half.y; };
    const float fromSide = (0.84f - c) * half.x;
    switch (form) {
        case Form::Hump: return height > 1.2f ? std::min(fromSide, between(-0.55f, a, -0.1f)) : -1;
        case Form::Table: return std::min(fromSide, between(0.52f, std::fabs(a), 0.84f));
        case Form::Kicker: return std::min(fromSide, between(0, a, 0.84f));
        case Form::Flip: return std::min(fromSide, between(-0.6f, a, 0));
        case Form::Pyramid: return between(0.26f, std::max(std::fabs(a), c), 0.56f);
        case Form::Wall: return std::min(fromSide, between(0.25f, a, 0.8f));
        case Form::Mound: return -1;
    }
    return -1;
}

float Terrain::Relief::HeightAt(Vec2 p) const {
    const auto [c, a] = Within(p);
    if (std::fabs(a) >= 1.3f || c >= 1.5f) return 0;
    const float sides = Step(1.28f, 0.96f, c);
    switch (form) {
        case Form::Hump: return std::fabs(a) < 1 ? height * sides * (1 - a * a) * (1 - a * a) : 0;
        case Form::Table: return height * Step(1, 0.5f, std::fabs(a)) * sides;
        // Steep up to the lip, then down again at once.
        case Form::Kicker:
            return a > -1 ? height * std::pow(Clamp01((a + 1) / 1.86f), 1.6f) * Step(1.08f, 0.88f, a) * sides : 0;
        // An arc that ends as steep as earth holds, and so sends the truck off with its nose still rising.
        case Form::Flip: {
            const float radius = height / (1 - std::cos(kLip)), lip = radius * std::sin(kLip), along = (a + 1) * half.y;
            if (along <= 0) return 0;
            return sides * (along < lip ? radius - std::sqrt(radius * radius - along * along)
                                        : std::max(height - kSteepest * (along - lip), 0.f));
        }
        case Form::Mound: return height * Step(1, 0.12f, Length(Vec2{a, c}));
        case Form::Pyramid: return height * Clamp01((1 - std::max(std::fabs(a), c)) / 0.78f);
        // Bends up like a wave, to ride along.
        case Form::Wall: return height * std::pow(Clamp01((a + 1) / 1.7f), 2.2f) * Step(1.1f, 0.92f, a) * sides;
    }
    return 0;
}

// The nearest point of the lane, for all cells beside it.
void Terrain::StampLane() {
    tracks_.assign(std::size_t(kCells + 1) * (kCells + 1), {});
    const int reach = int(kShoulder / cell_) + 2;
    for (float m = 0; m <= lane_.Length(); m += 1) {
        const Lane::Place place = lane_.At(m);
        const Vec2 middle = place.at / cell_ + Vec2{kCells / 2, kCells / 2};
        for (int z = std::max(0, int(middle.y) - reach); z <= std::min(kCells, int(middle.y) + reach); z++)
            for (int x = std::max(0, int(middle.x) - reach); x <= std::min(kCells, int(middle.x) + reach); x++) {
                const Vec2 off = PlaceOf(x, z) - place.at;
                Track& track = tracks_[std::size_t(z) * (kCells + 1) + x];
                if (std::fabs(Dot(off, place.forward)) > 1.2f) continue;  // the cell is nearer to another point of the lane
                const float aside = Dot(off, place.Right());
                if (std::fabs(aside) < std::fabs(track.aside)) track = {aside, m, place.bend};
            }
    }
}

// Tracks of earlier drivers, up to each ramp and in donuts. 0 to 1.
float Terrain::TyreMarks(Vec2 p) const {
    if (std::fabs(p.x) > inside_.x || std::fabs(p.y) > inside_.y) return 0;
    const auto pair = [](float aside) { return Step(0.95f, 0.3f, std::fabs(std::fabs(aside) - kWheel)); };
    float marks = 0;
    for (const Relief& ramp : reliefs_) {
        if (ramp.form != Form::Kicker && ramp.form != Form::Flip && ramp.form != Form::Table) continue;
        const Vec2 off = p - ramp.at;
        const float before = -Dot(off, ramp.forward) - ramp.half.y, bend = 0.03f * (Dice(int(ramp.at.x), seed_) - 0.5f);
        if (before < -ramp.half.y || before > kRunUp) continue;
        const float aside = off.x * ramp.forward.y - off.y * ramp.forward.x + bend * before * std::max(before, 0.f);
        marks = std::max(marks, pair(aside) * Step(kRunUp, kRunUp / 2, before));
    }
    for (int donut = 0; donut < 5; donut++) {
        const Vec2 middle = Vec2{Dice(donut, 1, seed_) - 0.5f, Dice(donut, 2, seed_) - 0.5f} * inside_ * 1.6f;
        marks = std::max(marks, pair(Distance(p, middle) - 3.4f - 0.5f * float(donut)));
    }
    return marks;
}

Terrain::Spot Terrain::Sample(int x, int z) const {
    const Vec2 p = PlaceOf(x, z);
    const Track& track = tracks_[std::size_t(z) * (kCells + 1) + x];
    const float beside = std::fabs(track.aside), onLane = Step(Lane::kWidth / 2 + 1.5f, Lane::kWidth / 2 - 1, beside);
    const float seed = float(seed_) * 7.7f;
    Spot spot;

    // Rough ground, smoother where trucks race.
    spot.height = (Bumps(p * 0.09f, seed, 3) - 0.5f) * 0.8f * (1 - 0.7f * onLane);

    // Bends are banked: the earth is pushed up on their outer side.
    const float outwards = track.aside * (track.bend > 0 ? -1.f : 1.f);
    const float bank = Clamp01(std::fabs(track.bend) * 45) * 2.6f;
    if (beside < kShoulder) spot.height += bank * Step(3, 12, outwards) * Step(16, 12.5f, outwards);

    float relief = 0;
    for (const Relief& r : reliefs_) {
        const float height = r.HeightAt(p);
        if (height <= relief) continue;
        relief = height;
        spot.paint = Clamp01(0.5f + 0.6f * r.IntoPaint(p)) *
                     (r.form == Form::Kicker || r.form == Form::Flip || r.form == Form::Hump ? -1.f : 1.f);
    }
    spot.height += relief;
    for (const Relief& flat : flattened_) spot.height *= Step(0, -5, flat.Depth(p));

    // A wall of earth around the arena, and the land behind it.
    const float out = std::max(std::fabs(p.x) - inside_.x, std::fabs(p.y) - inside_.y);
    spot.height += kBank * Step(-6, -0.5f, out);
    const float sunk = sea_ ? Step(20, 55, -p.y - inside_.y + 14 * Bumps(p * 0.02f, seed, 2)) : 0;
    const float land = Step(30, 100, out) * hills_ * (sea_ ? Step(-inside_.y, 0, p.y) : 1);
    spot.height -= 6 * sunk;
    spot.height +=
        land * (0.4f + 1.2f * Bumps(p * 0.016f, seed + 3, 3)) + Step(2, 9, out) * (0.9f * Bumps(p * 0.05f, seed, 2) - 2);

    // Dirt where it is driven on, gravel on its edges and slopes, ruts that shine. At its ends the lane frays out.
    const float run = Step(0, 5, std::min(track.along, lane_.Length() - track.along) - 5 * Bumps(p * 0.4f, seed + 4, 2));
    const float patches = Bumps(p * 0.06f, seed + 9, 3), grain = Bumps(p * 0.7f, seed, 2);
    spot.dirt = std::max({run * onLane, Step(0.25f, 0.8f, relief), Step(0.42f, 0.62f, patches)}) * Step(8, -3, out);
    const float edge = run * Step(2.2f, 0, std::fabs(beside - Lane::kWidth / 2));
    spot.gravel = Clamp01(std::max(0.8f * edge, 0.7f * Step(0.6f, 0.8f, Bumps(p * 0.11f, seed + 5, 3))) * (0.5f + grain));
    const float wheel = std::min(std::fabs(beside - Lane::kTruck - kWheel), std::fabs(beside - Lane::kTruck + kWheel));
    spot.trodden = run * onLane * 0.45f * Step(0.8f, 0.25f, wheel) * (0.5f + 0.9f * grain) +
                   0.45f * Step(0.35f, 0.75f, Bumps(p * 0.045f, seed + 2, 2));
    const float marks = TyreMarks(p);
    spot.trodden += marks * (0.5f + 0.6f * grain);
    spot.dirt = std::max(spot.dirt, 0.8f * marks);
    for (const Relief& dark : darkened_) spot.trodden += Step(-0.9f, 0.2f, dark.Depth(p));
    spot.height -= 0.05f * onLane * Step(0.8f, 0.25f, wheel);
    return spot;
}

void Terrain::Finish() {
    StampLane();
    spots_.resize(tracks_.size());
    engine::Parallel::For(kCells + 1, 8, [&](int begin, int end) {
        for (int z = begin; z < end; z++)
            for (int x = 0; x <= kCells; x++) spots_[std::size_t(z) * (kCells + 1) + x] = Sample(x, z);
    });
    Slide();
    WearOff();
    ShadeHollows();
}

// Less of the sky reaches the foot of a slope, and water gathers there.
void Terrain::ShadeHollows() {
    constexpr int kReach = 6;  // cells
    for (int z = kReach; z <= kCells - kReach; z++)
        for (int x = kReach; x <= kCells - kReach; x++) {
            const float around =
                (At(x - kReach, z).height + At(x + kReach, z).height + At(x, z - kReach).height + At(x, z + kReach).height) /
                4;
            Spot& spot = spots_[std::size_t(z) * (kCells + 1) + x];
            spot.trodden = Clamp01(spot.trodden + std::min(0.9f * (around - spot.height), 0.5f));
        }
}

// Earth that slides down stays at the foot of a slope, so that edges stay where they are.
void Terrain::Slide() {
    const auto heap = [&](int x, int z, int dx, int dz) {
        if (x + dx < 0 || x + dx > kCells || z + dz < 0 || z + dz > kCells) return;
        float& height = spots_[std::size_t(z) * (kCells + 1) + x].height;
        height = std::max(height, At(x + dx, z + dz).height - kSteepest * cell_ * std::hypot(float(dx), float(dz)));
    };
    constexpr int kBefore[][2] = {{-1, 0}, {0, -1}, {-1, -1}, {1, -1}, {-2, -1}, {-1, -2}, {1, -2}, {2, -1}};
    for (int z = 0; z <= kCells; z++)
        for (int x = 0; x <= kCells; x++)
            for (const auto& [dx, dz] : kBefore) heap(x, z, dx, dz);
    for (int z = kCells; z >= 0; z--)
        for (int x = kCells; x >= 0; x--)
            for (const auto& [dx, dz] : kBefore) heap(x, z, -dx, -dz);
}

// Sharp edges are worn off, or those that run askew to the grid would be jagged.
void Terrain::WearOff() {
    const std::vector<Spot> before = spots_;
    const auto height = [&](int x, int z) { return before[std::size_t(z) * (kCells + 1) + x].height; };
    for (int z = 1; z < kCells; z++)
        for (int x = 1; x < kCells; x++) {
            const float around =
                (height(x - 1, z) + height(x + 1, z) + height(x, z - 1) + height(x, z + 1)) / 6 +
                (height(x - 1, z - 1) + height(x + 1, z - 1) + height(x - 1, z + 1) + height(x + 1, z + 1)) / 12;
            const float off = around - height(x, z);
            spots_[std::size_t(z) * (kCells + 1) + x].height += off * Step(0.03f, 0.1f, std::fabs(off));
        }
}

Terrain::Spot Terrain::At(Vec2 p) const {
    const Vec2 at = p / cell_ + Vec2{kCells / 2, kCells / 2};
    const int x = std::clamp(int(at.x), 0, kCells - 1), z = std::clamp(int(at.y), 0, kCells - 1);
    const float u = Clamp01(at.x - float(x)), v = Clamp01(at.y - float(z));
    const Spot a = At(x, z), b = At(x + 1, z), c = At(x, z + 1), d = At(x + 1, z + 1);
    const auto mix = [&](float Spot::* value) {
        return (a.*value * (1 - u) + b.*value * u) * (1 - v) + (c.*value * (1 - u) + d.*value * u) * v;
    };
    return {mix(&Spot::height), mix(&Spot::dirt), mix(&Spot::gravel), mix(&Spot::trodden), mix(&Spot::paint)};
}

}  // namespace game::make
