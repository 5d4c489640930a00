#pragma once

#include <span>
#include <vector>

#include "engine/scene/mesh.h"

namespace game {

class TornTriangles;
struct SeamLine;

// A piece that a hit has torn out of a mesh, in the coordinates of that mesh, before it becomes an object.
struct TornPiece {
    // `now` holds the corners of the whole mesh as they are after the blow.
    static TornPiece Cut(const engine::MeshData& now, std::span<const uint32_t> triangles, TornTriangles& body);

    enum class Shape {
        Panel,  // broad enough to stay attached by one edge
        Flap,   // long and narrow: it can peel off
        Shard,
    };
    Shape Classify() const;
    void Subdivide(bool allowSecondPass);  // makes its triangles small enough to bend, unless they are
    void MarkBorder();  // marks the border in the second texture coordinates: x is 0 on the border, 0.5 inside
    // A blow can break out several sheets at once, such as both jaws of an open mouth. Takes out those that neither reach the
    // seam nor touch one that does, and returns them.
    engine::MeshData DropWhatMisses(const SeamLine&);

    struct Edge {
        engine::Vec3 a, b, normal;
        uint32_t from, to;  // welded corners of the body
        bool onBody;        // whether the body continues beyond this edge
    };
    engine::MeshData mesh;
    std::vector<Edge> border;
};

// The parts of a mesh that touch each other nowhere, the largest first.
std::vector<engine::MeshData> Apart(const engine::MeshData&);

}  // namespace game
