#include "game/levels/objects/signs/solid_letters.h"

#include <algorithm>
#include <array>

#include "engine/render/texture.h"
#include "engine/ui/font.h"
#include "engine/ui/letters.h"
#include "engine/ui/text.h"

using namespace engine;

namespace game {
namespace {

constexpr float kCell = 2.5f;  // the side of a square, in pixels of a letter's picture

// Traces the outline of letters through their distance fields, square by square.
class Extruder {
public:
    MeshData solid;

    explicit Extruder(float depth) : half_(depth / 2) {}

    // The letter's picture lies between these corners, in the text and in its texture.
    void Add(const Texture& field, Vec2 low, Vec2 high, Vec2 uvLow, Vec2 uvHigh) {
        const int columns = int((high.x - low.x) / kCell) + 1, rows = int((high.y - low.y) / kCell) + 1;
        const auto sample = [&](int x, int y) {
            const Vec2 share{float(x) / float(columns), float(y) / float(rows)};
            return Sample{low + (high - low) * share, field.Sample(uvLow + (uvHigh - uvLow) * share).r - 0.5f};
        };
        for (int y = 0; y < rows; y++)
            for (int x = 0, full = 0; x < columns; x++) {  // neighbouring squares inside the letter are joined into one
                const std::array square{sample(x, y), sample(x, y + 1), sample(x + 1, y + 1), sample(x + 1, y)};
                if (std::ranges::all_of(square, &Sample::Inside)) {
                    full++;
                    continue;
                }
                if (full > 0) AddFaces({sample(x - full, y).at, sample(x - full, y + 1).at, square[1].at, square[0].at});
                full = 0;
                AddEdgeSquare(square);
            }
    }

private:
    struct Sample {
        Vec2 at;
        float depth;  // how far inside the letter's outline; below 0 outside
        bool Inside() const { return depth > 0; }
    };

    void AddEdgeSquare(const std::array<Sample, 4>& clockwise) {
        std::vector<Vec2> outline;
        std::vector<std::size_t> exits;  // points at which the outline crosses the sides of the square
        for (std::size_t i = 0; i < 4; i++) {
            const Sample &a = clockwise[i], &b = clockwise[(i + 1) % 4];
            if (a.Inside()) outline.push_back(a.at);
            if (a.Inside() == b.Inside()) continue;
            if (a.Inside()) exits.push_back(outline.size());
            outline.push_back(Lerp(a.at, b.at, a.depth / (a.depth - b.depth)));
        }
        AddFaces(outline);
        for (const std::size_t exit : exits) AddWall(outline[exit], outline[(exit + 1) % outline.size()]);
    }

    void AddFaces(const std::vector<Vec2>& clockwise) {
        std::vector<Vec3> front, back;
        for (const Vec2 p : clockwise) front.push_back({p.x, p.y, -half_}), back.insert(back.begin(), {p.x, p.y, half_});
        AddPolygon(front, -Vec3::Forward());
        AddPolygon(back, Vec3::Forward());
    }

    void AddWall(Vec2 a, Vec2 b) {
        AddPolygon({{a.x, a.y, -half_}, {a.x, a.y, half_}, {b.x, b.y, half_}, {b.x, b.y, -half_}},
                   Normalise(Vec3{a.y - b.y, b.x - a.x, 0}));
    }

    void AddPolygon(const std::vector<Vec3>& corners, Vec3 normal) {
        const auto first = uint32_t(solid.points.size());
        solid.points.insert(solid.points.end(), corners.begin(), corners.end());
        solid.normals.resize(solid.points.size(), normal);
        for (uint32_t next = first + 2; next < solid.points.size(); next++)
            solid.indices.insert(solid.indices.end(), {first, next - 1, next});
    }

    float half_;
};

}  // namespace

MeshData SolidLetters(std::string_view text, ui::Font* font, float size, float depth) {
    const float metres = size / ui::Letters::kSize;  // metres for each pixel
    const ui::TextStyle style{
        .font = font, .size = ui::Letters::kSize, .align = ui::Align::Centre | ui::Align::Top, .markup = false};
    Mesh& flat = Mesh::Create("Letters");
    const std::vector<const Texture*> fields = ui::TextBlock(ui::FirstUnits(text, kMostSolidLetters), style).Build(flat);

    // Each letter has six indices in the flat mesh; its corners go round from the upper left to the lower left one.
    Extruder extruder(depth / metres);
    const MeshData& squares = flat.Data();
    for (std::size_t part = 0; part < fields.size(); part++)
        for (int i = 0; i < squares.parts[part].count; i += 6) {
            const uint32_t first = squares.indices[std::size_t(squares.parts[part].first + i)];
            const Vec3 low = squares.points[first + 3], high = squares.points[first + 1];
            extruder.Add(*fields[part], {low.x, low.y}, {high.x, high.y}, squares.uv[first + 3], squares.uv[first + 1]);
        }
    DestroyNow(&flat);

    MeshData solid = std::move(extruder.solid);
    const Bounds box = Bounds::Around(solid.points);
    for (Vec3& point : solid.points) point = (point - Vec3{box.centre.x, box.Min().y, 0}) * metres;
    solid.box = Bounds::Around(solid.points);
    return solid;
}

}  // namespace game
