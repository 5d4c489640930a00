#pragma once

#include "game/scripting/host/vector/svg_document.h"
#include "game/scripting/host/vector/tessellation.h"

namespace game {

// Each position is one vertex. Triangles may run clockwise or not.
struct StrokeMesh : VectorMesh {
    std::vector<std::vector<Vec2d>> outlines;  // closed, round the stroked area
};

// Makes strokes with a gradient. The painter draws those with a single colour.
namespace VectorStroke {

StrokeMesh Build(std::span<const PathCommand>, double width, SvgLineCap, SvgLineJoin, double miterLimit, double tolerance,
                 Effort&);

}
}  // namespace game
