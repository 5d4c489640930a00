#include "game/driving/damage/tearing/torn_triangles.h"

#include <algorithm>
#include <map>

#include "game/driving/damage/tearing/islands.h"

using namespace engine;

namespace game {

using Corners = std::span<const uint32_t, 3>;

void TornTriangles::Prepare(const MeshData& whole) {
    whole_ = left_ = whole.indices;
    topology_ = std::make_shared<MeshTopology>();
    job_.emplace(1, 1, [into = topology_, points = whole.points, indices = whole_](int, int) { *into = {points, indices}; });
}

const MeshTopology& TornTriangles::Topology() {
    if (job_) job_->Wait();
    job_.reset();
    return *topology_;
}

std::vector<uint8_t> TornTriangles::Held() const {
    std::vector<uint8_t> held(topology_->canonical.size());
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3)
        if (IsThere(i))
            for (uint32_t corner : Corners(&left_[i], 3)) held[topology_->canonical[corner]] = true;
    return held;
}

void TornTriangles::TakeOut(std::span<const int32_t> triangles) {
    for (int32_t first : triangles)
        if (first >= 0 && std::size_t(first) + 2 < left_.size()) std::fill_n(left_.begin() + first, 3, 0u);
}

void TornTriangles::Take(std::vector<uint32_t>& into, uint32_t triangle) {
    into.push_back(triangle);
    std::fill_n(&left_[triangle], 3, 0u);
}
void TornTriangles::TakeWhere(std::vector<uint32_t>& into, const auto& wanted) {
    for (uint32_t i = 0; i + 2 < left_.size(); i += 3)
        if (IsThere(i) && wanted(Corners(&left_[i], 3))) Take(into, i);
}

TornTriangles::Torn TornTriangles::Tear(std::span<uint8_t> near, std::span<uint8_t> destroyed, bool brittle) {
    Topology();
    if (brittle) BreakWholeFragments(near, destroyed);
    Torn torn;
    TakeWhere(torn.piece, [&](Corners c) {
        return near[c[0]] && near[c[1]] && near[c[2]] && (destroyed[c[0]] || destroyed[c[1]] || destroyed[c[2]]);
    });
    if (torn.piece.empty()) return torn;

    const std::size_t hit = torn.piece.size();
    AbsorbOrphanIslands(torn, destroyed);
    Destroy(std::span(torn.piece).subspan(hit), destroyed);
    Destroy(torn.detached, destroyed);
    for (auto* triangles : {&torn.piece, &torn.detached}) std::ranges::sort(*triangles);
    return torn;
}

std::vector<uint32_t> TornTriangles::Fray(std::span<const uint8_t> eaten, std::span<uint8_t> destroyed) {
    for (std::size_t i = 0; i < eaten.size(); i++) destroyed[i] |= eaten[i];
    std::vector<uint32_t> nothingLeft;
    TakeWhere(nothingLeft, [&](Corners c) {
        return destroyed[c[0]] && destroyed[c[1]] && destroyed[c[2]] && (eaten[c[0]] || eaten[c[1]] || eaten[c[2]]);
    });
    Torn torn;
    AbsorbOrphanIslands(torn, destroyed);
    Destroy(torn.detached, destroyed);
    TakeSkeletonOrphans(torn, destroyed);
    return std::move(torn.detached);
}

std::vector<uint32_t> TornTriangles::Drop(std::span<const uint8_t> lost, std::span<uint8_t> destroyed) {
    std::vector<uint32_t> gone;
    TakeWhere(gone, [&](Corners c) { return lost[c[0]] || lost[c[1]] || lost[c[2]]; });
    Destroy(gone, destroyed);
    return gone;
}

void TornTriangles::Destroy(std::span<const uint32_t> triangles, std::span<uint8_t> destroyed) const {
    for (uint32_t triangle : triangles)
        for (uint32_t corner : Corners(&whole_[triangle], 3)) destroyed[corner] = true;
}

// A lamp or a pane goes as a whole once a third of it is broken, and stays whole until then.
void TornTriangles::BreakWholeFragments(std::span<uint8_t> near, std::span<uint8_t> destroyed) const {
    const std::vector<uint32_t>& fragment = topology_->fragment;
    std::vector<int> balance(fragment.size());
    for (std::size_t i = 0; i < fragment.size(); i++)
        if (fragment[i] != MeshTopology::kNone) balance[fragment[i]] += destroyed[i] ? 2 : -1;
    for (std::size_t i = 0; i < fragment.size(); i++) {
        if (fragment[i] == MeshTopology::kNone) continue;
        near[i] = balance[fragment[i]] >= 0;
        destroyed[i] |= near[i];
    }
}

// Of the islands that a tear leaves, the largest stays on the body. The others go with the torn piece if they touch it.
// Destroyed corners connect nothing: what is left between them is a mere thread, or has frayed away.
// Few looks at each triangle: a body has thousands, and somebody waits for the frame in which it tears.
void TornTriangles::AbsorbOrphanIslands(Torn& torn, std::span<const uint8_t> destroyed) {
    const MeshTopology& mesh = *topology_;
    const std::size_t corners = mesh.canonical.size();
    Islands islands(corners);
    std::vector<uint32_t> islandOf(left_.size());  // of each triangle: at first, one of its corners
    std::vector<uint8_t> held(corners), inPiece(corners), attached(corners);
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        if (!IsThere(i)) continue;
        const Corners c(&left_[i], 3);
        const std::size_t first = !destroyed[c[0]] ? 0 : !destroyed[c[1]] ? 1 : 2;
        islandOf[i] = mesh.canonical[c[first]];
        for (std::size_t other = first + 1; other < 3; other++)
            if (!destroyed[c[other]]) islands.Union(islandOf[i], mesh.canonical[c[other]]);
        for (uint32_t corner : c) held[mesh.canonical[corner]] = true;
    }
    for (const auto [a, b] : mesh.bridges)
        if (held[mesh.canonical[a]] && held[mesh.canonical[b]] && !destroyed[a] && !destroyed[b])
            islands.Union(mesh.canonical[a], mesh.canonical[b]);

    for (uint32_t triangle : torn.piece)
        for (uint32_t corner : Corners(&whole_[triangle], 3)) inPiece[mesh.canonical[corner]] = true;
    std::vector<int> triangles(corners);
    for (std::size_t i = 0; i + 2 < left_.size(); i += 3) {
        if (!IsThere(i)) continue;
        const uint32_t island = islandOf[i] = islands.Find(islandOf[i]);
        triangles[island]++;
        for (uint32_t corner : Corners(&left_[i], 3)) attached[island] |= inPiece[mesh.canonical[corner]];
    }
    std::vector<uint32_t> core(corners, MeshTopology::kNone);  // the largest island of each component
    for (uint32_t island = 0; island < corners; island++) {
        uint32_t& best = core[mesh.origComponent[island]];
        if (triangles[island] && (best == MeshTopology::kNone || triangles[island] > triangles[best])) best = island;
    }
    for (uint32_t i = 0; i + 2 < left_.size(); i += 3)
        if (IsThere(i) && islandOf[i] != core[mesh.origComponent[left_[i]]])
            Take(attached[islandOf[i]] ? torn.piece : torn.detached, i);
}

// Of each node of the skeleton: whether it belongs to the largest part that hangs together by sound nodes.
static std::vector<uint8_t> CoreNodes(const MeshTopology& mesh, std::span<const int> alive, const auto& isSound) {
    Islands islands(mesh.nodes.size());
    for (uint32_t node = 0; node < mesh.nodes.size(); node++)
        for (uint32_t next : mesh.nodes[node].neighbours)
            if (isSound(node) && isSound(next)) islands.Union(node, next);
    std::vector<int> size(mesh.nodes.size());
    for (uint32_t node = 0; node < mesh.nodes.size(); node++)
        if (isSound(node)) size[islands.Find(node)] += alive[node];

    std::map<uint32_t, uint32_t> largest;  // the largest part of each component
    for (uint32_t node = 0; node < mesh.nodes.size(); node++) {
        if (!isSound(node)) continue;
        uint32_t& best = largest.try_emplace(mesh.nodes[node].component, islands.Find(node)).first->second;
        if (size[islands.Find(node)] > size[best]) best = islands.Find(node);
    }
    std::vector<uint8_t> isCore(mesh.nodes.size());
    for (const auto [component, island] : largest) isCore[island] = true;
    for (uint32_t node = 0; node < mesh.nodes.size(); node++) isCore[node] = isCore[islands.Find(node)];
    return isCore;
}

// What hangs on by a mere thread of triangles would stand in the air.
void TornTriangles::TakeSkeletonOrphans(Torn& torn, std::span<uint8_t> destroyed) {
    const MeshTopology& mesh = *topology_;
    std::vector<int> alive(mesh.nodes.size());
    for (std::size_t i = 0; i < destroyed.size(); i++) alive[mesh.nodeOfVert[i]] += !destroyed[i];
    const auto isSound = [&](uint32_t node) { return alive[node] * 20 >= mesh.nodes[node].total * 7; };
    const std::vector<uint8_t> core = CoreNodes(mesh, alive, isSound);

    std::vector<uint8_t> detached(destroyed.size());
    for (std::size_t i = 0; i < destroyed.size(); i++) {
        const uint32_t node = mesh.nodeOfVert[i];
        if (destroyed[i] || core[node]) continue;
        const auto isCore = [&](uint32_t next) { return core[next]; };
        destroyed[i] = detached[i] = isSound(node) || std::ranges::none_of(mesh.nodes[node].neighbours, isCore);
    }
    TakeWhere(torn.detached, [&](Corners c) {
        return (detached[c[0]] || detached[c[1]] || detached[c[2]]) && destroyed[c[0]] && destroyed[c[1]] && destroyed[c[2]];
    });
}

}  // namespace game
