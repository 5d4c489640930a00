#pragma once

#include "game/scripting/host/vector/gradient_sampler.h"
#include "game/scripting/host/vector/tessellation.h"

namespace game {

struct GradientMesh : VectorMesh {
    std::vector<Rgba> colors;  // a colour for each vertex

    int Add(Vec2d vertex, const Rgba& color) {
        vertices.push_back(vertex), colors.push_back(color);
        return int(vertices.size()) - 1;
    }
};

// A gradient as triangles that are cut until the colours of their corners are enough, with a fringe that smooths the edge.
// `view` maps the document to the units of the mesh, of which one takes `pixels`. None: there is nothing to draw.
namespace GradientFill {

constexpr double MaxEdgePixels = 2, FringePixels = 1, CurveTolerancePixels = 0.25;
constexpr double ColorError = 0.5 / 255;
constexpr int MaxRadialVertices = 60'000;

std::optional<Rgba> ColorAt(const SvgPaint&, double x, double y);
std::optional<GradientMesh> Build(const SvgShape&, const Affine& view, double pixels, Effort&);
std::optional<GradientMesh> BuildStroke(const SvgShape&, const Affine& view, double pixels, std::optional<double> width,
                                        Effort&);

}  // namespace GradientFill
}  // namespace game
