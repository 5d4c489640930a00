#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/maths.h"

namespace game {

struct MeshEdge {
    uint32_t a, b;
};

// For each corner, the first one at the same place, within a millimetre. Meshes repeat corners along seams and sharp edges.
std::vector<uint32_t> Weld(std::span<const engine::Vec3> points);
// Edges that belong to only one triangle. Edges between welded corners count as one.
std::vector<MeshEdge> OpenEdges(std::span<const uint32_t> indices, std::span<const uint32_t> welded);

// Facts about a mesh that tearing needs and its triangle list doesn't tell. Takes milliseconds, so make it on a worker.
struct MeshTopology {
    MeshTopology() = default;
    MeshTopology(std::span<const engine::Vec3> points, std::span<const uint32_t> indices);

    int TearGate(float scale) const;  // corners that must break at once; the denser the mesh, the more

    static constexpr uint32_t kNone = ~0u;

    // These lists have an entry for each corner:
    std::vector<uint32_t> canonical;      // the first corner at the same place, see Weld
    std::vector<uint32_t> origComponent;  // number of the part that a corner belongs to; bridges count as connections
    // Like origComponent, but without bridges, and only for islands of few triangles; others have kNone
    std::vector<uint32_t> fragment;
    std::vector<uint8_t> factoryTrim;  // for each welded corner, whether the mesh was made with a border there
    std::vector<uint32_t> nodeOfVert;

    std::vector<MeshEdge> bridges;  // connections between a small part, such as a mirror, and the part that it is screwed to

    struct Node {  // the corners in one cube of 0.3 m: the mesh as a coarse skeleton
        int total = 0;
        uint32_t component = 0;
        std::vector<uint32_t> neighbours;
    };
    std::vector<Node> nodes;
    float surfaceArea = 0;
};

}  // namespace game
