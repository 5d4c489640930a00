#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/scene/mesh.h"

namespace game {

// Which triangles of a mesh are still there. Those that are gone stay in the list as three times corner 0, and draw nothing.
class TornTriangles {
public:
    void Prepare(const engine::MeshData& whole);
    void Restore();

    // Takes out what lies between the corners that are `near`, around those that broke; then all that hangs on nothing any
    // more. Gives the corners of what came off, three a triangle.
    std::vector<uint32_t> Tear(std::span<const uint8_t> broken, std::span<const uint8_t> near);

    void TakeOut(std::span<const int32_t> triangles);  // by where they begin in the list

    const std::vector<uint32_t>& Left() const { return left_; }

    // Lines where a piece was torn from what is left: pairs of corners.
    std::vector<uint32_t> Rim(std::span<const uint32_t> piece) const;

private:
    std::vector<uint32_t> Islands() const;  // of each place, one of those that it hangs together with
    void TakeOrphans(std::vector<uint32_t>& into);

    std::vector<uint32_t> whole_, left_;
    std::vector<uint32_t> place_;     // of each corner: the first corner that lies there too
    std::vector<uint32_t> original_;  // the islands of the whole mesh
};

}  // namespace game
