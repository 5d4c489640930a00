#include "content/make/arena/ground_mesh.h"

#include <algorithm>
#include <map>

#include "content/make/arena/unroll.h"
#include "content/make/noise.h"

// Right-angled triangles that are halved again and again. A triangle is halved if that would move its longest side by too
// much, or if one inside of it is: so neighbours always fit.
namespace game::make {
namespace {

constexpr int kCells = Terrain::kCells, kSide = kCells + 1;
// Metres by which the mesh may differ from the ground, within and outside the barriers
constexpr float kInside = 0.022f, kOutside = 0.6f;

struct Corner {
    int x, z;
};

class Halver {
public:
    explicit Halver(const Terrain& terrain) : t_(terrain), unrolled_(terrain), errors_(std::size_t(kSide) * kSide) {}

    GroundMesh Run() {
        FindErrors();
        for (const bool drawn : {false, true}) {
            drawn_ = drawn;
            arena_.assign(errors_.size(), -1), land_ = arena_;
            Cut({0, 0}, {kCells, kCells}, {kCells, 0});
            Cut({kCells, kCells}, {0, 0}, {0, kCells});
        }
        for (engine::MeshData* mesh : {&made_.touched, &made_.arena, &made_.land})
            mesh->box = engine::Bounds::Around(mesh->points);
        return std::move(made_);
    }

private:
    float& Error(Corner c) { return errors_[std::size_t(c.z) * kSide + c.x]; }
    static Corner Middle(Corner a, Corner b) { return {(a.x + b.x) / 2, (a.z + b.z) / 2}; }
    bool Inside(Corner c) const {
        const Vec2 p = t_.PlaceOf(c.x, c.z);
        return std::fabs(p.x) < t_.Inside().x + 0.6f && std::fabs(p.y) < t_.Inside().y + 0.6f;
    }

    // Goes from the smallest triangles up. In binary, a triangle's number is a 1, then a digit for each halving that says
    // which half it is.
    void FindErrors() {
        constexpr int kSmallest = 2 * kCells * kCells - 2, kParents = kSmallest - kCells * kCells;
        for (int i = kSmallest - 1; i >= 0; i--) {
            Corner a{0, 0}, b{0, 0}, c{0, 0};
            int number = i + 2;
            if (number & 1) b = {kCells, kCells}, c = {kCells, 0};
            else a = {kCells, kCells}, c = {0, kCells};
            while ((number >>= 1) > 1) {
                const Corner middle = Middle(a, b);
                if (number & 1) b = a, a = c;
                else a = b, b = c;
                c = middle;
            }
            const Corner middle = Middle(a, b);
            float& error = Error(middle);
            error = std::max(error, Off(a, b, middle));
            if (i >= kParents) continue;
            error = std::max({error, Error(Middle(a, c)), Error(Middle(b, c))});
        }
    }

    // How far the middle of the long side lies off the ground, as a share of the allowed error.
    float Off(Corner a, Corner b, Corner middle) const {
        const Terrain::Spot p = t_.At(a.x, a.z), q = t_.At(b.x, b.z), m = t_.At(middle.x, middle.z);
        const float height = std::fabs((p.height + q.height) / 2 - m.height);
        if (!Inside(middle)) return height / kOutside;
        const float colour = std::fabs((p.dirt + q.dirt) / 2 - m.dirt) + std::fabs((p.trodden + q.trodden) / 2 - m.trodden);
        return std::max({height / kInside, colour / 0.36f, std::fabs((p.paint + q.paint) / 2 - m.paint) / 0.12f});
    }

    // Trucks feel the order of triangles, so it stays the same in the mesh that they drive on. The drawn mesh is free:
    // there, each triangle lies beside the previous one, which packs best.
    void Cut(Corner a, Corner b, Corner c, bool turned = false) {
        const Corner middle = Middle(a, b);
        if (std::abs(a.x - c.x) + std::abs(a.z - c.z) > 1 && Error(middle) > 1) {
            if (drawn_ && turned) Cut(b, c, middle), Cut(c, a, middle);
            else Cut(c, a, middle, true), Cut(b, c, middle, true);
            return;
        }
        const bool inside = Inside({(a.x + b.x + c.x) / 3, (a.z + b.z + c.z) / 3});
        if (!inside && !drawn_) return;
        engine::MeshData& mesh = !drawn_ ? made_.touched : inside ? made_.arena : made_.land;
        for (const Corner corner : {a, b, c}) mesh.indices.push_back(Index(corner, mesh, inside ? arena_ : land_));
    }

    uint32_t Index(Corner c, engine::MeshData& mesh, std::vector<int>& known) {
        int& index = known[std::size_t(c.z) * kSide + c.x];
        if (index >= 0) return uint32_t(index);
        index = int(mesh.points.size());
        const Vec2 p = t_.PlaceOf(c.x, c.z);
        const Terrain::Spot spot = t_.At(c.x, c.z);
        mesh.points.push_back({p.x, spot.height, p.y});
        mesh.colours.push_back(
            engine::Colour32(engine::Colour{spot.dirt, spot.gravel, spot.trodden, 0.5f + 0.5f * spot.paint}));
        if (!drawn_) return uint32_t(index);
        const auto height = [&](int x, int z) { return t_.At(std::clamp(x, 0, kCells), std::clamp(z, 0, kCells)).height; };
        mesh.normals.push_back(Normalise(engine::Vec3{height(c.x - 1, c.z) - height(c.x + 1, c.z), 2 * t_.Cell(),
                                                      height(c.x, c.z - 1) - height(c.x, c.z + 1)}));
        mesh.uv.push_back(unrolled_.At(c.x, c.z));
        return uint32_t(index);
    }

    const Terrain& t_;
    const Unrolled unrolled_;
    std::vector<float> errors_;
    bool drawn_ = false;
    std::vector<int> arena_, land_;  // for each corner, its index in the mesh; -1: not added yet
    GroundMesh made_;
};

}  // namespace

GroundMesh MakeGround(const Terrain& terrain) { return Halver(terrain).Run(); }

std::vector<engine::MeshData> Tiles(const engine::MeshData& ground, float size) {
    struct Tile {
        engine::MeshData mesh;
        std::map<uint32_t, uint32_t> corners;  // index of each corner, by its index in the ground
    };
    std::map<std::pair<int, int>, Tile> tiles;
    for (std::size_t i = 0; i < ground.indices.size(); i += 3) {
        const std::span<const uint32_t> triangle(&ground.indices[i], 3);
        const engine::Vec3 at =
            (ground.points[triangle[0]] + ground.points[triangle[1]] + ground.points[triangle[2]]) / (3 * size);
        auto& [mesh, corners] = tiles[{int(std::floor(at.x)), int(std::floor(at.z))}];
        for (const uint32_t corner : triangle) {
            const auto [known, isNew] = corners.try_emplace(corner, uint32_t(mesh.points.size()));
            mesh.indices.push_back(known->second);
            if (!isNew) continue;
            mesh.points.push_back(ground.points[corner]);
            mesh.normals.push_back(ground.normals[corner]);
            mesh.uv.push_back(ground.uv[corner]);
            mesh.colours.push_back(ground.colours[corner]);
        }
    }
    std::vector<engine::MeshData> meshes;
    for (auto& [place, tile] : tiles) {
        tile.mesh.box = engine::Bounds::Around(tile.mesh.points);
        meshes.push_back(std::move(tile.mesh));
    }
    return meshes;
}

}  // namespace game::make
