#include "content/make/arena/ring.h"

#include "content/make/arena/stands.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

constexpr float kBarrier = 1.4f, kPanel = 11.2f;  // metres: the height of barriers, and the length of one piece
constexpr float kApron = 3.5f;                    // from the barriers to the stands
constexpr float kOpenEnds = 9;                    // metres beside a stand, unless stands go all round
constexpr float kBlock = 15;                      // metres of seats between two aisles

struct Side {
    int number;  // north, south, east or west, in this order
    Vec2 middle, inwards;
    float half;

    Vec2 Right() const { return {-inwards.y, inwards.x}; }  // to the right, seen from the arena
    Vec2 At(float right, float back = 0) const { return middle + Right() * right - inwards * back; }
};

std::array<Side, 4> SidesOf(const Site& site) {
    const Vec2 half = site.terrain.Inside();
    return {{{0, {0, half.y}, {0, -1}, half.x},
             {1, {0, -half.y}, {0, 1}, half.x},
             {2, {half.x, 0}, {-1, 0}, half.y},
             {3, {-half.x, 0}, {1, 0}, half.y}}};
}

void AddWall(Site& site, const std::string& layer, const Side& side, float back, Vec3 size, float above) {
    site.scene += "  object " + layer + std::to_string(side.number) + " at=" + Text(site.On(side.At(0, back), above)) +
                  " turn=" + Text(Vec3{0, Heading(side.inwards), 0}) + " layer=" + layer +
                  "\n    BoxCollider size=" + Text(size) + "\n";
}

// Invisible walls that stop trucks. Chase cameras pass them, up to where stands or light towers begin.
void AddWalls(Site& site, std::span<const Side> sides) {
    constexpr float kBeforeStands = 2.8f, kElsewhere = 4.4f;  // metres behind the barriers
    site.scene += "object Edge\n  LowEdge\n";
    for (const Side& side : sides) {
        AddWall(site, "Wall", side, 0, {side.half * 2, 6, 0.7f}, 3);
        AddWall(site, "LevelBounds", side, 1.5f, {side.half * 2 + 8, 40, 2}, 18);
    }
    site.scene += "object BehindEdge\n";
    for (const Side& side : sides)
        AddWall(site, "NoClip", side, (side.number < site.theme.stands ? kBeforeStands : kElsewhere) + 1,
                {side.half * 2 + 12, 40, 2}, 18);
}

// Slanting bars in the arena's colours.
void AddBars(const Site& site, Vec3 left, Vec3 right, Builder& b) {
    constexpr int kBars = 8;
    const Vec3 normal = Normalise(Cross(Vec3::Up(), right - left)) * 0.6f + Vec3::Up();
    const auto corner = [&](int bar, bool top) {
        const float along = Clamp01((float(bar) - (top ? 0 : 0.7f)) / kBars);
        return b.Corner(Lerp(left, right, along) + Vec3::Up() * (top ? kBarrier : 0), normal);
    };
    for (int bar = 0; bar <= kBars; bar++) {
        b.colour = Shaded(site.palette.at(bar & 1 ? "second" : "first"), 0.85f);
        const uint32_t first = corner(bar, false);
        corner(bar, true), corner(bar + 1, true), corner(bar + 1, false);
        b.Quad(first, first + 1, first + 2, first + 3);
    }
}

// A steel post between two panels, and a rail that holds them; `out` points towards the arena.
void AddPost(Vec3 foot, Vec3 out, Vec3 along, Builder& b) {
    constexpr float kHalf = 0.16f, kDeep = 0.14f, kTop = kBarrier + 0.16f;
    const Vec3 side = along * kHalf, up = Vec3::Up() * kTop, front = out * kDeep;
    b.colour = {0.2f, 0.21f, 0.24f, 0.4f};
    b.Face(foot - side + front, foot - side + front + up, foot + side + front + up, foot + side + front);
    b.Face(foot - side, foot - side + up, foot - side + front + up, foot - side + front);
    b.Face(foot + side + front, foot + side + front + up, foot + side + up, foot + side);
    b.colour = {0.62f, 0.63f, 0.65f, 0.5f};
    b.Face(foot - side + front + up, foot - side - front + up, foot + side - front + up, foot + side + front + up);
}
void AddRail(Vec3 left, Vec3 right, Vec3 out, Builder& b) {
    constexpr float kHigh = 0.12f, kDeep = 0.09f;
    const Vec3 low = Vec3::Up() * (kBarrier - kHigh) + out * kDeep, high = Vec3::Up() * (kBarrier + 0.02f) + out * kDeep;
    b.colour = {0.78f, 0.78f, 0.76f, 0.4f};
    b.Face(left + low, left + high, right + high, right + low);
    b.Face(left + high, left + high - out * (2 * kDeep), right + high - out * (2 * kDeep), right + high);
}

// The way behind the barrier. It covers where the arena's ground ends in triangles.
void AddWay(const Site& site, const Side& side, Builder& b) {
    constexpr float kAboveGround = 0.3f;                            // enough to stay above the coarse ground there
    const float half = side.half + (side.number < 2 ? kApron : 0);  // the long sides go round the corners
    const int pieces = int(std::round(2 * half / kPanel));
    b.colour = {0.19f, 0.19f, 0.2f, 0.1f};
    for (int i = 0; i < pieces; i++) {
        const auto edge = [&](int k, float back) {
            return site.On(side.At(half * (2 * float(k) / float(pieces) - 1), back), kAboveGround);
        };
        b.Face(edge(i, 0), edge(i, kApron), edge(i + 1, kApron), edge(i + 1, 0));
    }
}

// Where there is no stand behind the barrier, it has boards and `flags`.
void AddBarrier(Site& site, const Side& side, Builder* flags, Builder& b) {
    const int panels = int(std::round(2 * side.half / kPanel));
    const Vec3 up = Vec3::Up() * kBarrier, down = Vec3::Up() * -2, back = Vec3{side.inwards.x, 0, side.inwards.y} * -0.6f;
    for (int i = 0; i < panels; i++) {
        const auto foot = [&](int k) {
            return site.On(side.At(side.half * (2 * float(k) / float(panels) - 1), -0.3f), 0.1f);
        };
        const Vec3 left = foot(i), right = foot(i + 1);
        if (flags && i % 2) BuildBoard(left, right, kBarrier, Dice(i, side.number, site.seed), b);
        else AddBars(site, left, right, b);
        const Vec3 out{side.inwards.x, 0, side.inwards.y};
        AddRail(left, right, out, b);
        AddPost(left, out, Normalise(right - left), b);
        b.colour = {0.55f, 0.55f, 0.53f, 0.2f};
        b.Face(left + down, left, right, right + down);
        b.Face(left + up, left + up + back, right + up + back, right + up);
        b.Face(right + down + back, right + up + back, left + up + back, left + down + back);
        if (flags) BuildFlag(left + back * 1.2f, 7, site.palette.at(i & 1 ? "first" : "second"), *flags);
    }
}

Station StationAt(Vec2 at, Vec2 inwards) { return {{at.x, Terrain::kBank, at.y}, {inwards.x, 0, inwards.y}}; }

// In a bowl, the stands of the short sides go round the corners.
std::vector<Station> Stations(const Side& side, bool bowl) {
    std::vector<Station> stations;
    const auto corner = [&](float end, std::initializer_list<float> degrees) {
        for (const float turned : degrees) {
            const float angle = turned * engine::kRadians;
            const Vec2 inwards = side.inwards * std::cos(angle) - side.Right() * (end * std::sin(angle));
            stations.push_back(StationAt(side.At(end * side.half) - inwards * kApron, inwards));
        }
    };
    const bool round = bowl && side.number >= 2;
    const float half = bowl ? side.half : side.half - kOpenEnds;
    const int blocks = int(std::round(2 * half / kBlock));
    if (round) corner(-1, {90, 60, 30});
    for (int i = 0; i <= blocks; i++)
        stations.push_back(StationAt(side.At(half * (2 * float(i) / float(blocks) - 1), kApron), side.inwards));
    if (round) corner(+1, {30, 60, 90});
    return stations;
}

// What a tower's lamps light: a pool on the ground, on its way to the middle of the arena.
void AddFloodlight(Site& site, const std::string& name, Vec3 lamps) {
    constexpr float kLeastReach = 22;
    const Vec2 away{lamps.x, lamps.z};
    const float reach = std::max(0.4f * Length(away), kLeastReach), down = std::atan2(lamps.y, reach) / engine::kRadians;
    site.scene += "object " + name + " at=" + Text(lamps) + " turn=" + Text(Vec3{down, Heading(away * -1.f), 0}) +
                  "\n  Light type=Spot range=110 spotAngle=60 color=#fff0d0 intensity=" + Text(site.floodlight) +
                  "\n  Floodlight\n";
}

// Floodlights, behind the stands. A stand with a roof has lamps of its own.
void AddTowers(Site& site, const Side& side, bool hasStand, Builder& b) {
    const Theme& theme = site.theme;
    const bool isLong = side.number < 2;
    if (isLong == (theme.upperRows > 0)) return;
    const float back = kApron + 2 + (hasStand ? 0.86f * float(theme.rows) : 0),
                size = hasStand ? 1.1f + 0.025f * float(theme.rows) : 1.2f;
    const int towers = isLong ? 3 + int(side.half / 90) : 2;
    for (int i = 0; i < towers; i++) {
        const Vec2 at = side.At(side.half * 1.6f * (float(i) / float(towers - 1) - 0.5f), back);
        site.Put("tower", site.On(at, -0.5f), Heading(at * -1.f), b, Vec3::One() * size);
        if (site.floodlight > 0)
            AddFloodlight(site, "Floodlight" + std::to_string(side.number) + std::to_string(i), site.On(at, 21 * size));
    }
}

void AddScreen(Site& site, const Side& side, bool hasStand, Builder& b) {
    const float rows = hasStand ? float(site.theme.rows) : 0;
    site.Put("screen", site.On(side.At(0, kApron + 3 + 0.86f * rows), -1), Heading(side.inwards), b,
             Vec3::One() * (1.25f + 0.075f * rows));
}

}  // namespace

// Each side is a mesh of its own: those behind the camera cost nothing. The flags on barriers are another one, since they wave
// above the arena's edge and open up before trucks there.
std::string BuildRing(Site& site) {
    const auto sides = SidesOf(site);
    const Theme& theme = site.theme;
    AddWalls(site, sides);
    std::string spectators;
    Builder flags;
    for (const Side& side : sides) {
        Builder built, crowd;
        const bool hasStand = side.number < theme.stands;
        AddBarrier(site, side, hasStand ? nullptr : &flags, built);
        AddWay(site, side, built);
        if (hasStand)
            BuildStand({.stations = Stations(side, theme.stands == 4),
                        .rows = theme.rows,
                        .upperRows = side.number < 2 ? theme.upperRows : 0,
                        .first = site.palette.at("first"),
                        .second = site.palette.at("second"),
                        .seed = site.seed + side.number},
                       built, crowd);
        AddTowers(site, side, hasStand, built);
        if (side.number == 2 || (side.number == 3 && hasStand)) AddScreen(site, side, hasStand, built);
        site.scene += site.Drawn("Side" + std::to_string(side.number), std::move(built), kProps + "plain");
        // The roofs throw no shadow, since lamps hang under them. The last line of the scene belongs to the renderer, which
        // gets this setting.
        if (theme.upperRows) site.scene.insert(site.scene.size() - 1, " shadowCastingMode=Off");
        spectators += site.Drawn("Spectators" + std::to_string(side.number), std::move(crowd), "crowd", 2);
    }
    site.scene += site.Drawn("Flags", std::move(flags), kProps + "flag");
    return spectators;
}

bool ReachesStand(const Site& site, Vec2 at, float radius) {
    const Theme& theme = site.theme;
    return std::ranges::any_of(SidesOf(site), [&](const Side& side) {
        if (side.number >= theme.stands) return false;
        const Vec2 from = at - side.middle;
        const float back = -Dot(from, side.inwards) - kApron, right = std::fabs(Dot(from, side.Right()));
        const float depth = StandDepth(theme.rows, side.number < 2 ? theme.upperRows : 0);
        return back > -radius && back < depth + radius &&
               right < radius + (theme.stands == 4 ? side.half + depth : side.half - kOpenEnds);
    });
}

}  // namespace game::make
