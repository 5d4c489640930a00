#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/core/threads.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/tearing/mesh_topology.h"

namespace game {

// Which triangles of a mesh are still there. Those that are gone stay in the list as three times corner 0, and draw nothing.
// A triangle is known by where it begins in that list.
class TornTriangles {
public:
    void Prepare(const engine::MeshData& whole);  // begins to work out its topology, on a worker
    void Restore() { left_ = whole_; }

    const std::vector<uint32_t>& Left() const { return left_; }
    const std::vector<uint32_t>& Whole() const { return whole_; }
    bool IsTorn(std::size_t triangle) const { return !IsThere(triangle) && whole_[triangle] != whole_[triangle + 1]; }
    const MeshTopology& Topology();     // waits for the worker if it is still running
    std::vector<uint8_t> Held() const;  // for each welded corner, whether it still has a triangle

    struct Torn {
        std::vector<uint32_t> piece;     // the triangles that were hit, with those that were attached to nothing else
        std::vector<uint32_t> detached;  // other triangles, which nothing holds any more
    };
    // Takes out the triangles between the corners that are `near` a blow, around those of them that are `destroyed`; then
    // all that hangs on nothing any more, whose corners are destroyed too. What is brittle loses small things whole.
    Torn Tear(std::span<uint8_t> near, std::span<uint8_t> destroyed, bool brittle);
    // A torn edge frays: metal that lies wholly in what was `eaten` leaves no piece. Takes out what hung on that, or hangs on by
    // a thread.
    std::vector<uint32_t> Fray(std::span<const uint8_t> eaten, std::span<uint8_t> destroyed);
    // Takes out all triangles at the corners that are `lost`. Their corners are destroyed too.
    std::vector<uint32_t> Drop(std::span<const uint8_t> lost, std::span<uint8_t> destroyed);
    void TakeOut(std::span<const int32_t> triangles);  // skips what is not in the list

private:
    bool IsThere(std::size_t triangle) const { return left_[triangle] != left_[triangle + 1]; }
    void Take(std::vector<uint32_t>& into, uint32_t triangle);
    void TakeWhere(std::vector<uint32_t>& into, const auto& wanted);
    void BreakWholeFragments(std::span<uint8_t> near, std::span<uint8_t> destroyed) const;
    void AbsorbOrphanIslands(Torn&, std::span<const uint8_t> destroyed);
    void Destroy(std::span<const uint32_t> triangles, std::span<uint8_t> destroyed) const;
    void TakeSkeletonOrphans(Torn&, std::span<uint8_t> destroyed);

    std::vector<uint32_t> whole_, left_;
    std::shared_ptr<MeshTopology> topology_;
    std::optional<engine::Parallel::Job> job_;
};

}  // namespace game
