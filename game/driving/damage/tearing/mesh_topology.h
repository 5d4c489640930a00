#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/maths.h"

namespace game {

struct MeshEdge {
    uint32_t a, b;
};

// Of each corner, the first one that lies in the same millimetre. Meshes double their corners along seams and sharp edges.
std::vector<uint32_t> Weld(std::span<const engine::Vec3> points);
// The edges that only one triangle has. Those between welded corners count as one.
std::vector<MeshEdge> OpenEdges(std::span<const uint32_t> indices, std::span<const uint32_t> welded);

// What tearing must know of a whole mesh, and its list of triangles does not tell. Takes milliseconds: make it on a worker.
struct MeshTopology {
    MeshTopology() = default;
    MeshTopology(std::span<const engine::Vec3> points, std::span<const uint32_t> indices);

    int TearGate(float scale) const;  // corners that must break at once; the denser the mesh, the more

    static constexpr uint32_t kNone = ~0u;

    // Of each corner
    std::vector<uint32_t> canonical;      // welded
    std::vector<uint32_t> origComponent;  // what it hangs together with, bridges included
    std::vector<uint32_t> fragment;       // the same without bridges, for islands of few triangles; else kNone
    std::vector<uint8_t> factoryTrim;     // by welded corner: the mesh was made with a border there
    std::vector<uint32_t> nodeOfVert;

    std::vector<MeshEdge> bridges;  // from a small thing, a mirror or a tooth, to what it is screwed on

    struct Node {  // the corners in one cube of 0.3 m: the mesh as a coarse skeleton
        int total = 0;
        uint32_t component = 0;
        std::vector<uint32_t> neighbours;
    };
    std::vector<Node> nodes;
    float surfaceArea = 0;
};

}  // namespace game
