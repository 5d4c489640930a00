#include "game/framework/rendering/layerstyle/gpu_worker.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/error.h"

using namespace engine;

namespace game {
namespace {

constexpr int kGroupSide = 11;                 // pixels, as the kernels declare it
constexpr float kSlopePerDepth = 0.00466308f;  // of a bevel

ComputeShader& LoadKernels() {
    if (auto* shader = Assets::Load<ComputeShader>("LayerStyleCompute")) return *shader;
    throw Error("There is no shader LayerStyleCompute");
}

// 1 to 2 over the first three quarters of a spread in per cent, then to 8.
float SpreadWeight(float spread) { return spread < 75 ? Lerp(1.f, 2.f, spread / 75) : Lerp(2.f, 8.f, (spread - 75) / 25); }

}  // namespace

GPUWorker::GPUWorker(Texture& shape)
    : shape_(shape), eShader_(LoadKernels()), width_(shape.Width()), height_(shape.Height()) {
    eShader_.Set(Property("width"), width_);
    eShader_.Set(Property("height"), height_);
}

// ---- Effects

Temporary GPUWorker::CloseShadow(const CloseShadowOptions& shadow, float factor) {
    const float radius = float(shadow.blur) * factor;
    return BoxBlur(*BoxBlur(shape_, "CSBoxBlurPass_AR8", radius, shadow.spread), "CSBoxBlurPass_R8", radius, shadow.spread);
}

Temporary GPUWorker::Stroke(const StrokeOptions& stroke, float factor) {
    return FromDistances("CSDistBufferToStroke_R8", stroke.size * factor, 0, stroke.pos == Side::Inside);
}

Temporary GPUWorker::OuterGlow(const OuterGlowOptions& glow, float factor) {
    const int size = TruncateToInt(float(glow.size) * factor);
    if (glow.method == GlowMethod::Soft) return SoftEdge("CSDistBufferToOuterGlowSoft_R8", size, glow.spread, false);
    return FromDistances("CSDistBufferToOuterGlowPrec_R8", float(size), glow.spread / 100, false);
}

Temporary GPUWorker::InnerGlow(const InnerGlowOptions& glow, float factor) {
    const int size = TruncateToInt(float(glow.size) * factor);
    const bool fromOuter = glow.position == InnerGlowOptions::Position::FromOuter;
    if (glow.method == GlowMethod::Soft) return SoftEdge("CSDistBufferToInnerGlowSoft_R8", size, glow.spread, fromOuter);
    return FromDistances("CSDistBufferToInnerGlowPrec_R8", float(size), glow.spread / 100, fromOuter);
}

Temporary GPUWorker::InnerShadow(const InnerShadowOptions& shadow, float factor) {
    return SoftEdge("CSDistBufferToInnerGlowSoft_R8", TruncateToInt(float(shadow.size) * factor), shadow.choke, true);
}

// Turns the distances into heights and lights them. Returns what is brighter than a flat face, and what is darker.
std::pair<Temporary, Temporary> GPUWorker::Bevel(const BevelOptions& bevel, float factor) {
    using enum BevelOptions::BevelTechnique;
    const float size = bevel.size * factor;
    const bool inside = bevel.bStyle == Side::Inside, smooth = bevel.bTechnique == Smooth;
    Buffer& field = Distances(bevel.bTechnique == ChiselSoft ? Edge::Exact : Edge::Smooth);

    Buffer heights = NewField();
    Kernel cut = Pass(smooth ? "CSSepBevelCutInSmooth" : inside ? "CSSepBevelCutIn" : "CSSepBevelCutOut");
    cut.Set("reach", size).Bind("Field", field).Bind("Result", heights).OverPixels();
    heights = smooth ? BoxBlur(BoxBlur(std::move(heights), size / 2, 50), size / 2, 50) : BoxBlur(std::move(heights), 1, 0);

    Buffer cosines = NewField();
    const Vec3 light = bevel.LightDirection();
    Kernel lighting = Pass("CSCosineMap").Set("light", Vec4{light.x, light.y, light.z, bevel.depth * kSlopePerDepth});
    lighting.Bind("Field", heights).Bind("Result", cosines).OverPixels();
    cosines = GaussBlur(std::move(cosines), bevel.smoothing);

    Buffer contour(Options::contourBufferLength);
    contour.Write(Options::CreateCurveBuffer(bevel.contour));
    std::pair masks{NewMask(), NewMask()};
    Pass("CSSepBevel_R8")
        .Bind("Field", cosines)
        .Bind("Tables", contour)
        .Bind("Mask", *masks.first)
        .Bind("SecondMask", *masks.second)
        .OverPixels();
    return masks;
}

Temporary GPUWorker::NormalisedDepth() {
    Buffer& field = Distances(Edge::Smooth);
    Buffer rows(height_), deepest(1);
    Pass("NormalizeFCN").Bind("Field", field).Bind("Result", rows).Run(1, height_);
    Pass("NormalizeF1").Bind("Field", rows).Bind("Result", deepest).Run(1, 1);
    Temporary mask = NewMask();
    Pass("NormalizeF2").Bind("Field", field).Bind("Tables", deepest).Bind("Mask", *mask).OverPixels();
    return mask;
}

// ---- Steps of the effects

// Measures along columns, then along rows: the distance to the shape, or to all that lies outside it.
Buffer& GPUWorker::Distances(Edge edge) {
    std::optional<Buffer>& known = distances_[int(edge)];
    if (known) return *known;
    Buffer columns = NewField(), nearest = NewField(), from = NewField(), result = NewField();
    for (const auto& [alongColumns, alongRows] : {std::pair{"CSDistM", "CSDistME"}, {"CSDistMInverse", "CSDistMESigned"}}) {
        Pass(alongColumns).Set("flag", int(edge)).Bind("source", shape_).Bind("Result", columns).Run(width_, 1);
        Pass(alongRows)
            .Bind("Field", columns)
            .Bind("Nearest", nearest)
            .Bind("From", from)
            .Bind("Result", result)
            .Run(1, height_);
    }
    return known.emplace(std::move(result));
}

Temporary GPUWorker::FromDistances(std::string_view kernel, float reach, float spread, bool inside) {
    Buffer& field = Distances(Edge::Smooth);
    Temporary mask = NewMask();
    Pass(kernel)
        .Set("reach", reach)
        .Set("spread", spread)
        .Set("flag", int(inside))
        .Bind("Field", field)
        .Bind("Mask", *mask)
        .OverPixels();
    return mask;
}

Temporary GPUWorker::SoftEdge(std::string_view kernel, int size, float spread, bool fromOuter) {
    const BoxBlurAndDilateSettings bd(size, spread / 100);
    return BoxBlur(*FromDistances(kernel, float(bd.dilatePixels), 0, fromOuter), "CSBoxBlurPass_R8", bd.boxBlurRadius / 2,
                   1);
}

Temporary GPUWorker::BoxBlur(Texture& from, std::string_view firstKernel, float radius, float spread) {
    Temporary across = NewMask(), result = NewMask();
    Kernel first = Pass(firstKernel).Set("reach", radius).Set("spread", 1 + spread / 100);
    first.Set("along", Vec2{1, 0}).Bind("source", from).Bind("Mask", *across).OverPixels();
    Pass("CSBoxBlurPass_R8").Set("along", Vec2{0, 1}).Bind("source", *across).Bind("Mask", *result).OverPixels();
    return result;
}

Buffer GPUWorker::BoxBlur(Buffer field, float radius, float spread) {
    Buffer across = NewField();
    Kernel blur = Pass("CSBoxBlurPass_BUF").Set("reach", radius).Set("spread", SpreadWeight(spread));
    blur.Set("along", Vec2{1, 0}).Bind("Field", field).Bind("Result", across).OverPixels();
    blur.Set("along", Vec2{0, 1}).Bind("Field", across).Bind("Result", field).OverPixels();
    return field;
}

Buffer GPUWorker::GaussBlur(Buffer field, float sigma) {
    const int radius = sigma > 8 ? 16 : 8;
    Buffer across = NewField(), weights(2 * radius + 1);
    weights.Write(CreateGaussBlurKernel(sigma, radius));
    Kernel blur = Pass("CSGaussBlur_BUF").Set("reach", float(radius)).Bind("Tables", weights);
    blur.Set("along", Vec2{0, 1}).Bind("Field", field).Bind("Result", across).OverPixels();
    blur.Set("along", Vec2{1, 0}).Bind("Field", across).Bind("Result", field).OverPixels();
    return field;
}

std::vector<float> GPUWorker::CreateGaussBlurKernel(float sigma, int radius) {
    sigma = std::max(sigma, 0.001f);
    std::vector<float> weights;
    float sum = 0;
    for (int k = -radius; k <= radius; k++) sum += weights.emplace_back(std::exp(-float(k * k) / (2 * sigma * sigma)));
    for (float& weight : weights) weight /= sum;
    return weights;
}

// ---- Running kernels

Temporary GPUWorker::NewMask() const {
    return Temporary({.width = width_, .height = height_, .format = Format::Data, .computed = true});
}
Buffer GPUWorker::NewField() const { return Buffer(width_ * height_); }

GPUWorker::Kernel GPUWorker::Pass(std::string_view name) { return {*this, eShader_.Kernel(name)}; }

GPUWorker::Kernel& GPUWorker::Kernel::Set(std::string_view name, ShaderValue value) {
    worker.eShader_.Set(Property(name), value);
    return *this;
}

GPUWorker::Kernel& GPUWorker::Kernel::Bind(std::string_view name, Texture& texture) {
    worker.eShader_.Bind(number, Property(name), texture);
    return *this;
}

GPUWorker::Kernel& GPUWorker::Kernel::Bind(std::string_view name, Buffer& buffer) {
    worker.eShader_.Bind(number, Property(name), buffer);
    return *this;
}

void GPUWorker::Kernel::Run(int x, int y) { worker.eShader_.Run(number, x, y); }

void GPUWorker::Kernel::OverPixels() {
    Run((worker.width_ + kGroupSide - 1) / kGroupSide, (worker.height_ + kGroupSide - 1) / kGroupSide);
}

}  // namespace game
