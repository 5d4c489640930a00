#include "game/framework/rendering/layerstyle/options.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {
namespace {

Vec2 Towards(float degrees, float length) {
    return Vec2{std::cos(degrees * kRadians), std::sin(degrees * kRadians)} * length;
}

bool Same(const Gradient& a, const Gradient& b) {
    const auto sameKey = [](const auto& x, const auto& y) { return Near(x.colour, y.colour) && x.time == y.time; };
    return a.stepped == b.stepped && a.alphas == b.alphas && std::ranges::equal(a.colours, b.colours, sameKey);
}

}  // namespace

// ---- Tables and vectors made from the options

Gradient Options::CreateDefaultGradient() { return {{{Colour::White(), 0}, {Colour::White(), 1}}, {{1, 0}, {1, 1}}}; }

Options::ContourTable Options::CreateCurveBuffer(const Curve& curve) {
    ContourTable table;
    for (std::size_t i = 0; i < table.size(); i++) table[i] = Clamp01(curve.At(float(i) / (contourBufferLength - 1)));
    return table;
}

Options::GradientTable Options::CreateGradientArray(const Gradient& gradient, float scale) {
    const int span = std::max(2, TruncateToInt(gradientWidth * scale / 100)), first = (span - gradientWidth) / 2;
    GradientTable table;
    for (int i = 0; i < gradientWidth; i++) table[std::size_t(i)] = gradient.At(float(first + i) / float(span - 1));
    return table;
}

Vec2 CloseShadowOptions::DsinCos(float factor) const { return Towards(angle, offset * factor); }
Vec2 InnerShadowOptions::DsinCos(float factor) const { return Towards(angle, distance * factor); }

Vec3 BevelOptions::LightDirection() const {
    const Vec2 flat = Towards(angle, std::cos(lightAltitude * kRadians));
    return Normalise(Vec3{flat.x, flat.y, std::sin(lightAltitude * kRadians)});
}

BoxBlurAndDilateSettings::BoxBlurAndDilateSettings(int size, float spread)
    : dilatePixels(TruncateToInt(float(size) * spread + 0.5f)) {
    const float rest = float(size) - float(dilatePixels);
    boxBlurRadius = std::max(0.f, std::min(rest / 10, 1.f) * 0.45f - 1.85f + rest);
}

// ---- Equality

bool CloseShadowOptions::DataEqual(const CloseShadowOptions& o) const {
    return blur == o.blur && Near(color, o.color) && angle == o.angle && offset == o.offset && spread == o.spread &&
           contour == o.contour && noise == o.noise;
}

bool GlowOptions::GlowEqual(const GlowOptions& o) const {
    return size == o.size && spread == o.spread && range == o.range && method == o.method && fillType == o.fillType &&
           Near(color, o.color) && contour == o.contour && Same(gradient, o.gradient);
}

bool OuterGlowOptions::DataEqual(const OuterGlowOptions& o) const { return GlowEqual(o) && blendMode == o.blendMode; }

bool InnerGlowOptions::DataEqual(const InnerGlowOptions& o) const {
    return GlowEqual(o) && blendMode == o.blendMode && position == o.position;
}

bool StrokeOptions::DataEqual(const StrokeOptions& o) const {
    return size == o.size && pos == o.pos && blendMode == o.blendMode && fillType == o.fillType && gradType == o.gradType &&
           Near(color, o.color) && Same(gradient, o.gradient) && angle == o.angle;
}

bool BevelOptions::DataEqual(const BevelOptions& o) const {
    return size == o.size && depth == o.depth && smoothing == o.smoothing && bTechnique == o.bTechnique &&
           bStyle == o.bStyle && angle == o.angle && lightAltitude == o.lightAltitude &&
           lightBlendMode == o.lightBlendMode && Near(lightColor, o.lightColor) && shadowBlendMode == o.shadowBlendMode &&
           Near(shadowColor, o.shadowColor) && contour == o.contour;
}

bool InnerShadowOptions::DataEqual(const InnerShadowOptions& o) const {
    return size == o.size && choke == o.choke && blendMode == o.blendMode && distance == o.distance && angle == o.angle;
}

bool FaceGradientOptions::DataEqual(const FaceGradientOptions& o) const {
    return gradType == o.gradType && gBlendMode == o.gBlendMode && angle == o.angle && Same(gradient, o.gradient) &&
           scale == o.scale;
}

}  // namespace game
