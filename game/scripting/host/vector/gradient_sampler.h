#pragma once

#include "game/scripting/host/vector/svg_document.h"

namespace game {

// All values are from 0 to 1, and the colours are not multiplied by alpha.
struct Rgba {
    double r = 0, g = 0, b = 0, a = 0;

    static Rgba Of(uint32_t color, double opacity = 1) {
        return {(color >> 24) / 255., (color >> 16 & 255) / 255., (color >> 8 & 255) / 255., (color & 255) / 255. * opacity};
    }
    static Rgba Lerp(const Rgba& x, const Rgba& y, double f) {
        return {x.r + (y.r - x.r) * f, x.g + (y.g - x.g) * f, x.b + (y.b - x.b) * f, x.a + (y.a - x.a) * f};
    }
    double Distance(const Rgba& o) const {
        return std::max({std::abs(r - o.r), std::abs(g - o.g), std::abs(b - o.b), std::abs(a - o.a)});
    }
};

inline bool IsInvertible(const Affine& matrix) {
    return std::isfinite(matrix.Determinant()) && std::abs(matrix.Determinant()) >= 1e-18;
}

// A gradient as a function: from a point to its parameter, which runs from 0 to 1 over one period, and on to a colour.
class GradientSampler {
public:
    // `view` maps the document to the units of the sample points. None: the paint is no gradient, or can't be drawn.
    static std::optional<GradientSampler> Of(const SvgPaint&, const Affine& view = {});

    bool IsRadial() const { return gradient_->radial && !degenerate_; }
    Vec2d Focus() const { return toView_.Point(focus_); }
    double Slope() const;  // for a linear gradient: how much the parameter changes over one unit

    double ParameterAt(Vec2d) const;  // always finite
    // On a hard edge two colours are right: `reference` says from which side it is seen.
    Rgba ColorOf(double t, double reference) const;
    Rgba ColorOf(double t) const { return ColorOf(t, t); }
    std::optional<double> NextCrossing(double t) const;  // the first kink of the colours above t

private:
    GradientSampler(const SvgGradient&, const Affine& toView);

    const SvgGradient* gradient_;
    Affine toView_, fromView_;
    Vec2d axis_, focus_;
    bool degenerate_;  // the gradient has no extent, so everything has the last colour
    std::vector<double> breakpoints_, mirrored_;
};

}  // namespace game
