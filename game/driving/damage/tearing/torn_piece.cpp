#include "game/driving/damage/tearing/torn_piece.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "game/driving/damage/cells.h"
#include "game/driving/damage/tearing/islands.h"
#include "game/driving/damage/tearing/seam_line.h"
#include "game/driving/damage/tearing/torn_triangles.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kFineEnough = 160 * 3, kSecondPassUpTo = 239;  // indices
constexpr float kTouching = 0.12f;                                   // metres between sheets that hold each other
constexpr float kGap = 0.01f;  // metres between things that were fitted together, such as a lamp and its glass

void CopyCorner(const MeshData& from, uint32_t corner, MeshData& to) {
    to.points.push_back(from.points[corner]);
    if (!from.normals.empty()) to.normals.push_back(from.normals[corner]);
    if (!from.uv.empty()) to.uv.push_back(from.uv[corner]);
    if (!from.uv2.empty()) to.uv2.push_back(from.uv2[corner]);
    if (!from.colours.empty()) to.colours.push_back(from.colours[corner]);
}

// The triangles of a mesh that begin at these places of `indices`, in rising order.
MeshData CopyTriangles(const MeshData& from, std::span<const uint32_t> indices, std::span<const uint32_t> triangles) {
    MeshData copy;
    std::vector<uint32_t> renamed(from.points.size(), MeshTopology::kNone);
    for (uint32_t triangle : triangles)
        for (uint32_t corner : indices.subspan(triangle, 3)) {
            if (renamed[corner] == MeshTopology::kNone) {
                renamed[corner] = uint32_t(copy.points.size());
                CopyCorner(from, corner, copy);
            }
            copy.indices.push_back(renamed[corner]);
        }
    const auto before = [&](int index) {
        return 3 * int(std::ranges::lower_bound(triangles, uint32_t(index)) - triangles.begin());
    };
    for (const MeshData::Part& part : from.parts)
        copy.parts.push_back({before(part.first), before(part.first + part.count) - before(part.first)});
    copy.box = Bounds::Around(copy.points);
    return copy;
}

Islands SheetsOf(const MeshData& mesh, std::span<const uint32_t> welded) {
    Islands sheets(mesh.points.size());
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        for (std::size_t k : {i + 1, i + 2}) sheets.Union(welded[mesh.indices[i]], welded[mesh.indices[k]]);
    return sheets;
}

void AddMidpoint(MeshData& mesh, uint32_t a, uint32_t b) {
    mesh.points.push_back((mesh.points[a] + mesh.points[b]) / 2);
    if (!mesh.normals.empty()) mesh.normals.push_back(Normalise(mesh.normals[a] + mesh.normals[b]));
    if (!mesh.uv.empty()) mesh.uv.push_back((mesh.uv[a] + mesh.uv[b]) / 2);
    if (!mesh.colours.empty()) mesh.colours.emplace_back(Lerp(Colour(mesh.colours[a]), Colour(mesh.colours[b]), 0.5f));
}

void SubdivideOnce(MeshData& mesh) {
    std::unordered_map<uint64_t, uint32_t> made;
    const auto midpoint = [&](uint32_t a, uint32_t b) {
        const auto [found, fresh] = made.try_emplace(uint64_t(std::min(a, b)) << 32 | std::max(a, b), mesh.points.size());
        if (fresh) AddMidpoint(mesh, a, b);
        return found->second;
    };
    const std::vector<uint32_t> coarse = std::exchange(mesh.indices, {});
    for (std::size_t i = 0; i + 2 < coarse.size(); i += 3) {
        const uint32_t a = coarse[i], b = coarse[i + 1], c = coarse[i + 2];
        const uint32_t ab = midpoint(a, b), bc = midpoint(b, c), ca = midpoint(c, a);
        mesh.indices.insert(mesh.indices.end(), {a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca});
    }
    for (MeshData::Part& part : mesh.parts) part.first *= 4, part.count *= 4;
}

}  // namespace

TornPiece TornPiece::Cut(const MeshData& now, std::span<const uint32_t> triangles, TornTriangles& body) {
    TornPiece piece{CopyTriangles(now, body.Whole(), triangles), {}};
    std::vector<uint32_t> corners;
    for (uint32_t triangle : triangles) corners.insert(corners.end(), &body.Whole()[triangle], &body.Whole()[triangle] + 3);
    const std::vector<uint32_t>& welded = body.Topology().canonical;
    const std::vector<uint8_t> held = body.Held();
    for (const auto [a, b] : OpenEdges(corners, welded))
        piece.border.push_back({now.points[a], now.points[b], now.normals.empty() ? Vec3::Up() : now.normals[a], welded[a],
                                welded[b], held[welded[a]] && held[welded[b]]});
    return piece;
}

TornPiece::Shape TornPiece::Classify() const {
    const Vec3 size = 2 * mesh.box.half;
    const float area = SurfaceArea(mesh.points, mesh.indices), longest = std::max({size.x, size.y, size.z, 0.05f});
    if (Length(size) >= 0.42f && MiddleExtent(mesh.box) >= 0.15f && area / longest >= 0.14f) return Shape::Panel;
    return Length(size) >= 0.45f && area >= 0.06f ? Shape::Flap : Shape::Shard;
}

void TornPiece::Subdivide(bool allowSecondPass) {
    if (mesh.indices.size() < kFineEnough) SubdivideOnce(mesh);
    if (allowSecondPass && mesh.indices.size() <= kSecondPassUpTo) SubdivideOnce(mesh);
}

void TornPiece::MarkBorder() {
    constexpr Vec2 kInside{0.5f, 0.5f};
    const std::vector<uint32_t> welded = Weld(mesh.points);
    mesh.uv2.assign(mesh.points.size(), kInside);
    for (const auto [a, b] : OpenEdges(mesh.indices, welded)) mesh.uv2[welded[a]] = mesh.uv2[welded[b]] = {};
    for (std::size_t i = 0; i < welded.size(); i++) mesh.uv2[i] = mesh.uv2[welded[i]];
    if (!std::ranges::count(mesh.uv2, kInside))
        std::ranges::fill(mesh.uv2, kInside);  // without an inner part, the whole piece would fray away
}

MeshData TornPiece::DropWhatMisses(const SeamLine& seam) {
    const std::vector<Vec3>& points = mesh.points;
    const std::vector<uint32_t> welded = Weld(points);
    Islands sheets = SheetsOf(mesh, welded);
    const auto sheetOf = [&](std::size_t corner) { return sheets.Find(welded[corner]); };
    if (std::ranges::all_of(mesh.indices, [&](uint32_t corner) { return sheetOf(corner) == sheetOf(mesh.indices[0]); }))
        return {};
    for (uint32_t a = 0; a < points.size(); a++)
        for (uint32_t b = 0; b < a; b++)
            if (Distance(points[a], points[b]) < kTouching) sheets.Union(welded[a], welded[b]);

    const auto sheetAt = [&](Vec3 end) {
        const auto nearest = std::ranges::min_element(points, {}, [&](Vec3 point) { return Distance(point, end); });
        return sheetOf(std::size_t(nearest - points.begin()));
    };
    const uint32_t a = sheetAt(seam.a), b = sheetAt(seam.b);
    std::vector<uint32_t> hanging, loose;
    for (uint32_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const uint32_t sheet = sheetOf(mesh.indices[i]);
        (sheet == a || sheet == b ? hanging : loose).push_back(i);
    }
    if (loose.empty()) return {};
    MeshData fallen = CopyTriangles(mesh, mesh.indices, loose);
    mesh = CopyTriangles(mesh, mesh.indices, hanging);
    return fallen;
}

std::vector<MeshData> Apart(const MeshData& mesh) {
    struct Sheet {
        std::vector<uint32_t> triangles;  // where they begin in the list, in rising order
        Bounds box;                       // with half the gap around it
    };
    const auto boxOf = [&](uint32_t triangle) {
        const auto corner = [&](uint32_t k) { return mesh.points[mesh.indices[triangle + k]]; };
        Bounds box = Bounds::Around(std::array{corner(0), corner(1), corner(2)});
        box.half += Vec3::One() * (kGap / 2);
        return box;
    };
    const std::vector<uint32_t> welded = Weld(mesh.points);
    Islands islands = SheetsOf(mesh, welded);
    std::vector<Sheet> sheets;
    std::vector<uint32_t> sheetOf(mesh.points.size(), MeshTopology::kNone);
    for (uint32_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        uint32_t& own = sheetOf[islands.Find(welded[mesh.indices[i]])];
        if (own == MeshTopology::kNone) own = uint32_t(sheets.size()), sheets.push_back({{}, boxOf(i)});
        sheets[own].triangles.push_back(i);
        sheets[own].box.Include(boxOf(i));
    }

    const auto touch = [&](const Sheet& a, const Sheet& b) {
        if (!a.box.Overlaps(b.box)) return false;
        std::vector<Bounds> near;
        for (const uint32_t triangle : a.triangles)
            if (const Bounds box = boxOf(triangle); box.Overlaps(b.box)) near.push_back(box);
        return !near.empty() && std::ranges::any_of(b.triangles, [&](uint32_t triangle) {
            const Bounds box = boxOf(triangle);
            return box.Overlaps(a.box) &&
                   std::ranges::any_of(near, [&](const Bounds& other) { return box.Overlaps(other); });
        });
    };
    Islands joined(sheets.size());
    for (uint32_t a = 0; a < sheets.size(); a++)
        for (uint32_t b = a + 1; b < sheets.size(); b++)
            if (joined.Find(a) != joined.Find(b) && touch(sheets[a], sheets[b])) joined.Union(a, b);

    std::vector<std::vector<uint32_t>> groups(sheets.size());
    for (uint32_t i = 0; i < sheets.size(); i++) {
        std::vector<uint32_t>& group = groups[joined.Find(i)];
        group.insert(group.end(), sheets[i].triangles.begin(), sheets[i].triangles.end());
    }
    std::vector<MeshData> apart;
    for (std::vector<uint32_t>& group : groups) {
        if (group.empty()) continue;
        std::ranges::sort(group);
        apart.push_back(CopyTriangles(mesh, mesh.indices, group));
    }
    std::ranges::sort(apart, std::greater(), [](const MeshData& part) { return Length(part.box.half); });
    return apart;
}

}  // namespace game
