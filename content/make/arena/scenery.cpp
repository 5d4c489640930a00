#include "content/make/arena/scenery.h"

#include <array>

#include "content/make/arena/ring.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

constexpr float kTurn = 6.2831853f;
constexpr float kFurthest = 620;  // metres from the middle: cameras see 800

Vec2 Towards(float radians) { return {std::sin(radians), std::cos(radians)}; }

class Landscaper {
public:
    explicit Landscaper(Site& site) : site_(site), half_(site.terrain.Inside()) {}

    void Run() {
        // Landmarks come first, so that groves can keep clear of them
        for (const char* word : {"landmark", "grove", "horizon"})
            for (const Node& line : site_.theme.scenery) {
                if (line.word != word) continue;
                if (line.word == "landmark") AddLandmark(line);
                else if (line.word == "grove") AddGrove(line);
                else AddHorizon(line);
            }
        if (site_.theme.sea) AddSea();
        for (std::size_t i = 0; i < sectors_.size(); i++)
            site_.scene += site_.Drawn("Scenery" + std::to_string(i), std::move(sectors_[i]), kProps + "outside");
        site_.scene += site_.Drawn("Horizon", std::move(far_), kProps + "outside");
    }

private:
    void Put(const Node& line, Vec3 at, float heading, Vec3 size, float chance) {
        if (const int colours = int(line.plain.size()) - 2; colours > 0)
            site_.palette["tint"] = ReadColour(line, 2 + std::size_t(chance * float(colours)), 0.2f);
        const std::size_t sector =
            std::size_t((Heading({at.x, at.z}) + 360) / 360 * float(sectors_.size())) % sectors_.size();
        site_.Put(line.At<std::string>(0), at, heading, sectors_[sector], size);
    }

    // Places a landmark. In half of all arenas, east and west are exchanged, so that those of one theme differ.
    void AddLandmark(const Node& line) {
        const Vec2 way = Towards(line.At<float>(1) * engine::kRadians) * Vec2{site_.seed & 2 ? -1.f : 1.f, 1};
        const Vec2 reach = half_ + Vec2::One() * line.Get("out", 40.f);
        const Vec2 at = way / std::max(std::fabs(way.x) / reach.x, std::fabs(way.y) / reach.y);
        Vec3 foot = site_.On(at);
        foot.y = std::max(foot.y - 0.4f, Terrain::kSea) + line.Get("above", 0.f);
        Put(line, foot, line.Get("turn", Heading(at * -1.f)), Vec3::One() * line.Get("size", 1.f),
            Dice(line.line, site_.seed));
        if (!line.Find("above")) taken_.push_back(at);
    }

    bool IsFree(Vec2 at, Vec2 out) const {
        const Vec2 beyond{std::fabs(at.x) - half_.x, std::fabs(at.y) - half_.y};
        const float away = std::max(beyond.x, beyond.y);
        return away > out.x && away < out.y && site_.terrain.Height(at) > Terrain::kSea + 0.3f &&
               std::ranges::none_of(taken_, [&](Vec2 other) { return Distance(at, other) < 17; });
    }

    // Metres from its middle to its outermost leaf.
    float RadiusOf(const std::string& prop) {
        Builder alone;
        site_.palette["tint"] = Colour::White();
        site_.Put(prop, {}, 0, alone);
        float radius = 0;
        for (const Vec3 point : std::move(alone).Finish().mesh.points)
            radius = std::max(radius, std::hypot(point.x, point.z));
        return radius;
    }

    void AddGrove(const Node& line) {
        const Vec2 size = line.Get("size", Vec2{0.8f, 1.4f}), out = line.Get("out", Vec2{22, 110});
        const bool square = line.Get("square", false);
        const float radius = RadiusOf(line.At<std::string>(0));
        const int count = line.At<int>(1), seed = site_.seed * 100 + line.line;
        for (int i = 0, found = 0; found < count && i < count * 30; i++) {
            const auto dice = [&](int k) { return Dice(i, k, seed); };
            const Vec2 at = Vec2{dice(0) - 0.5f, dice(1) - 0.5f} * 2 * (half_ + Vec2::One() * out.y);
            if (!IsFree(at, out) || (!square && Bumps(at * 0.025f, float(seed), 2) < 0.4f + 0.2f * dice(2))) continue;
            const float wide = engine::Lerp(size.x, size.y, dice(3)),
                        tall = square ? engine::Lerp(size.x, size.y, dice(6)) : wide;
            found++;
            if (ReachesStand(site_, at, radius * wide)) continue;
            Put(line, site_.On(at, -0.3f), square ? 90 * std::floor(4 * dice(4)) : 360 * dice(4), {wide, tall, wide},
                dice(5));
            if (square) taken_.push_back(at);
        }
    }

    // The colour of the land's first picture.
    Colour LandColour() const {
        for (const Node& line : ReadRecipe("Ground/" + site_.theme.land[0] + ".picture").children)
            if (line.word == "fill") return ReadColour(line, 0, 0);
        return Colour::White();
    }

    // A ring of mountains. Its lower edge lies below the land and has the land's colour. The side of the sea stays free.
    void AddHorizon(const Node& line) {
        constexpr int kAround = 120;
        constexpr float kRows[][2] = {{0, 0},        {0.35f, 0.12f}, {0.55f, 0.42f},
                                      {0.7f, 0.75f}, {0.85f, 1},     {1, 0.6f}};  // shares of the width and of the height
        const float height = line.At<float>(0), flat = line.Get("flat", 9.f), border = line.Get("line", 0.6f) * height;
        const Colour low = ReadColour(line, 1, 0), high = ReadColour(line, 2, 0);
        const Colour land = LandColour();
        const float nearest = std::max(230.f, half_.x + 70);
        const auto point = [&](int i, std::size_t row) {
            const Vec2 way = Towards(kTurn * (float(i) + 0.5f * float(row & 1)) / kAround);
            const Vec2 at = way * engine::Lerp(nearest, kFurthest, kRows[row][0]);
            const float ridge = 1 - std::fabs(2 * Bumps(at * 0.0045f, float(site_.seed), 3) - 1);
            const float peak = ridge * (0.15f + 1.0f * Bumps(way * 2.2f, float(site_.seed) + 5));
            const float rough = 0.9f + 0.2f * Dice(i % kAround, int(row), site_.seed);
            const float shore = site_.theme.sea ? Step(-0.1f, 0.45f, way.y) : 1;
            return Vec3{at.x, height * std::min(flat, kRows[row][1] * peak * rough) * shore - 6, at.y};
        };
        const auto facet = [&](Vec3 a, Vec3 b, Vec3 c) {
            const Vec3 normal = Normalise(Cross(b - a, c - a));
            uint32_t last = 0;
            for (const Vec3 p : {a, b, c}) {
                const Colour slope = Lerp(land, low, Step(0.04f * height, 0.3f * height, p.y));
                far_.colour = Lerp(slope, high, Step(0.8f * border, 1.1f * border, p.y));
                last = far_.Corner(p, normal + Vec3::Up() * 0.3f);
            }
            far_.Triangle(last - 2, last - 1, last);
        };
        for (int i = 0; i < kAround; i++)
            for (std::size_t row = 0; row + 1 < std::size(kRows); row++) {
                facet(point(i, row), point(i, row + 1), point(i + 1, row + 1));
                facet(point(i, row), point(i + 1, row + 1), point(i + 1, row));
            }
    }

    // In strips, which get deeper and further into the fog.
    void AddSea() {
        constexpr float kOut[] = {0, 45, 70, 160, 350, 560};
        const auto corner = [&](float x, float out) {
            far_.colour = Lerp(Colour{0.2f, 0.62f, 0.6f, 1}, Colour{0.04f, 0.25f, 0.42f, 1}, Step(40, 110, out));
            return far_.Corner({x, Terrain::kSea, -half_.y - 12 - out}, Vec3::Up());
        };
        for (float x = -kFurthest; x < kFurthest; x += kFurthest / 5)
            for (std::size_t i = 0; i + 1 < std::size(kOut); i++) {
                const uint32_t first = corner(x, kOut[i + 1]);
                corner(x, kOut[i]), corner(x + kFurthest / 5, kOut[i]), corner(x + kFurthest / 5, kOut[i + 1]);
                far_.Quad(first, first + 1, first + 2, first + 3);
            }
    }

    Site& site_;
    Vec2 half_;
    // One for each direction around the arena, since most of them are out of sight at any time
    std::array<Builder, 8> sectors_;
    Builder far_;
    std::vector<Vec2> taken_;
};

}  // namespace

void BuildScenery(Site& site) { Landscaper(site).Run(); }

}  // namespace game::make
