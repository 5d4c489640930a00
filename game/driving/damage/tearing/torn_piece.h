#pragma once

#include <span>
#include <vector>

#include "engine/scene/mesh.h"

namespace game {

class TornTriangles;

// What a blow has torn out of a mesh, in the space of that mesh, before it becomes an object.
struct TornPiece {
    // `now` holds the corners of the whole mesh as they are after the blow.
    static TornPiece Cut(const engine::MeshData& now, std::span<const uint32_t> triangles, TornTriangles& body);

    enum class Shape {
        Panel,  // broad: it can hang on by one edge
        Flap,   // long and narrow: it can peel off
        Shard,
    };
    Shape Classify() const;
    void Subdivide(bool allowSecondPass);  // so that it can bend. A piece that is fine already stays as it is
    void MarkBorder();                     // in its second texture coordinates: x is 0 on the border, 0.5 inside

    struct Edge {
        engine::Vec3 a, b, normal;
        uint32_t from, to;  // welded corners of the body
        bool onBody;        // the body goes on there
    };
    engine::MeshData mesh;
    std::vector<Edge> border;
};

}  // namespace game
