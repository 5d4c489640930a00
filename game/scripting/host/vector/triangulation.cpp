#include <algorithm>
#include <numeric>

#include "game/scripting/host/vector/tessellation.h"

// Ear clipping. Holes are first joined to the ring around them, by an edge that is walked there and back.
namespace game::VectorTessellation {
namespace {

using IndexRing = std::vector<int>;

double Turn(Vec2d a, Vec2d b, Vec2d c) { return (b - a).Cross(c - a); }
bool AreApart(Vec2d from, Vec2d to, Vec2d a, Vec2d b) { return Turn(from, to, a) * Turn(from, to, b) < 0; }

const Ring* ParentOf(const Ring& hole, std::span<const Ring> rings) {
    const Ring* parent = nullptr;
    for (const Ring& ring : rings)
        if (ring.depth == hole.depth - 1 && (!parent || std::abs(ring.area) < std::abs(parent->area)) &&
            ContainsPoint(ring.points, hole.points[0]))
            parent = &ring;
    return parent;
}

// Once the effort is used up it takes the nearest bridge and the next ear untested: the picture is wrong, but it ends.
class EarClipper {
public:
    EarClipper(VectorMesh& mesh, Effort& effort) : mesh_(mesh), effort_(effort) {}

    void Fill(IndexRing outer, std::vector<IndexRing> holes) {
        std::ranges::sort(holes, {}, [&](const IndexRing& hole) { return std::pair(-At(*Rightmost(hole)).x, hole[0]); });
        for (std::size_t i = 0; i < holes.size(); i++) BridgeHole(outer, std::span(holes).subspan(i));
        ClipEars(outer);
    }

private:
    Vec2d At(int index) const { return mesh_.vertices[index]; }
    IndexRing::const_iterator Rightmost(const IndexRing& ring) const {
        return std::ranges::max_element(ring, {}, [&](int index) { return At(index).x; });
    }

    bool Crosses(Vec2d from, Vec2d to, const IndexRing& ring) {
        effort_.SpendTests(ring.size());
        Vec2d a = At(ring.back());
        for (const int index : ring) {
            const Vec2d b = At(index);
            if (AreApart(from, to, a, b) && AreApart(a, b, from, to)) return true;
            if (Turn(from, to, b) == 0 && (from - b).Dot(to - b) < 0)
                return true;  // the line runs through a corner, as it may along a row of holes
            a = b;
        }
        return false;
    }

    // The end of an earlier bridge is in the ring twice, and only one of the two looks towards a point.
    bool Faces(const IndexRing& ring, std::size_t position, Vec2d point) const {
        const Vec2d a = At(ring[(position + ring.size() - 1) % ring.size()]), b = At(ring[position]),
                    c = At(ring[(position + 1) % ring.size()]);
        const bool first = Turn(a, b, point) >= 0, second = Turn(b, c, point) >= 0;
        return Turn(a, b, c) > 0 ? first && second : first || second;
    }

    std::size_t BridgeEnd(const IndexRing& outer, Vec2d from, std::span<const IndexRing> holes) {
        std::vector<std::size_t> candidates;
        for (const bool anywhere : {false, true})
            for (std::size_t i = 0, found = candidates.size(); i < outer.size() && found == 0; i++)
                if (anywhere || At(outer[i]).x >= from.x) candidates.push_back(i);
        effort_.SpendTests(outer.size() * 8);
        std::ranges::sort(candidates, {}, [&](std::size_t i) { return std::pair((At(outer[i]) - from).Length(), i); });
        for (const std::size_t i : candidates) {
            if (!effort_.Remains()) break;
            const auto blocks = [&](const IndexRing& ring) { return Crosses(from, At(outer[i]), ring); };
            if (Faces(outer, i, from) && !blocks(outer) && std::ranges::none_of(holes, blocks)) return i;
        }
        return candidates[0];
    }

    // Joins the first of these holes to the ring around it
    void BridgeHole(IndexRing& outer, std::span<const IndexRing> holes) {
        const IndexRing& hole = holes[0];
        const auto start = Rightmost(hole);
        const std::size_t end = BridgeEnd(outer, At(*start), holes);
        IndexRing detour(start, hole.end());
        detour.insert(detour.end(), hole.begin(), start + 1);
        detour.push_back(outer[end]);
        outer.insert(outer.begin() + std::ptrdiff_t(end) + 1, detour.begin(), detour.end());
    }

    struct Corner {
        int index, previous, next;
    };

    bool IsConvex(const Corner& corner) const {
        return Turn(At(corners_[corner.previous].index), At(corner.index), At(corners_[corner.next].index)) > 0;
    }

    bool IsEar(const Corner& corner) {
        if (!IsConvex(corner)) return false;
        const Vec2d a = At(corners_[corner.previous].index), b = At(corner.index), c = At(corners_[corner.next].index);
        effort_.SpendTests(reflex_.size());
        return std::ranges::none_of(reflex_, [&](int other) {
            const Vec2d p = At(corners_[other].index);
            return Turn(a, b, p) >= 0 && Turn(b, c, p) >= 0 && Turn(c, a, p) >= 0 && p != a && p != b && p != c;
        });
    }

    void ClipEars(const IndexRing& ring) {
        const int count = int(ring.size());
        corners_.clear(), reflex_.clear();
        for (int i = 0; i < count; i++) corners_.push_back({ring[i], (i + count - 1) % count, (i + 1) % count});
        for (int i = 0; i < count; i++)
            if (!IsConvex(corners_[i])) reflex_.push_back(i);

        int at = 0;
        for (int left = count; left >= 3; left--) {
            for (int tests = 0; left > 3 && tests < left && effort_.Remains() && !IsEar(corners_[at]); tests++)
                at = corners_[at].next;
            const auto [index, previous, next] = corners_[at];
            mesh_.indices.insert(mesh_.indices.end(), {corners_[previous].index, index, corners_[next].index});
            corners_[previous].next = next, corners_[next].previous = previous;
            std::erase_if(reflex_,
                          [&](int i) { return i == at || ((i == previous || i == next) && IsConvex(corners_[i])); });
            at = next;
        }
    }

    VectorMesh& mesh_;
    Effort& effort_;
    std::vector<Corner> corners_;
    std::vector<int> reflex_;  // only these corners can lie in an ear
};

}  // namespace

double SignedArea(std::span<const Vec2d> points) {
    double twice = 0;
    for (std::size_t i = 0; i < points.size(); i++) twice += (i ? points[i - 1] : points.back()).Cross(points[i]);
    return twice / 2;
}

bool ContainsPoint(std::span<const Vec2d> points, Vec2d p) {
    bool inside = false;
    for (std::size_t i = 0; i < points.size(); i++) {
        const Vec2d a = i ? points[i - 1] : points.back(), b = points[i];
        if ((p.y < a.y) != (p.y < b.y) && p.x < b.x + (p.y - b.y) * (a.x - b.x) / (a.y - b.y)) inside = !inside;
    }
    return inside;
}

std::vector<Ring> Rings(std::span<const Polyline> contours) {
    std::vector<Ring> rings;
    for (const Polyline& contour : contours)
        if (const double area = SignedArea(contour.points); contour.points.size() > 2 && std::abs(area) >= 1e-12)
            rings.push_back({contour.points, area});
    for (Ring& ring : rings)
        for (const Ring& other : rings) ring.depth += &other != &ring && ContainsPoint(other.points, ring.points[0]);
    return rings;
}

std::optional<VectorMesh> Triangulate(std::span<const Polyline> contours, int maxPoints, Effort& effort) {
    const std::vector<Ring> rings = Rings(contours);
    VectorMesh mesh;
    std::vector<IndexRing> indices(rings.size());
    std::vector<std::vector<IndexRing>> holes(rings.size());
    for (std::size_t i = 0; i < rings.size(); i++) {
        indices[i].resize(rings[i].points.size());
        std::iota(indices[i].begin(), indices[i].end(), int(mesh.vertices.size()));
        mesh.vertices.insert(mesh.vertices.end(), rings[i].points.begin(), rings[i].points.end());
        if (rings[i].RunsBackwards()) std::ranges::reverse(indices[i]);
        if (const Ring* parent = rings[i].IsHole() ? ParentOf(rings[i], rings) : nullptr)
            holes[parent - rings.data()].push_back(indices[i]);
    }
    effort.SpendTests(rings.size() * mesh.vertices.size());

    for (std::size_t i = 0; i < rings.size(); i++) {
        if (rings[i].IsHole()) continue;
        int merged = int(indices[i].size());
        for (const IndexRing& hole : holes[i]) merged += int(hole.size()) + 2;
        if (merged > maxPoints) return {};
        EarClipper(mesh, effort).Fill(std::move(indices[i]), std::move(holes[i]));
    }
    return mesh;
}

}  // namespace game::VectorTessellation
