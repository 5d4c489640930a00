#include "game/framework/rendering/layerstyle/layer_style.h"

#include <bit>
#include <vector>

#include "engine/core/error.h"
#include "engine/render/graphics.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/rendering/layerstyle/gpu_worker.h"

using namespace engine;

namespace game {
namespace {

// The places of contours and gradients in the one buffer that holds them, as the shader has them.
enum ContourSlot { kShadow1, kShadow2, kOuterGlow, kInnerGlow, kInnerShadow, kContours };
enum GradientSlot { kStrokeGradient, kInnerGlowGradient, kFaceGradient, kOuterGlowGradient };

// Not converted, since the shader blends colours as the screen shows them, not as light
Vec4 Raw(Colour c) { return {c.r, c.g, c.b, c.a}; }
float Number(auto choice) { return float(int(choice)); }
float Gain(const GlowOptions& glow) { return glow.range == 0 ? 100 : 100.f / float(glow.range); }

// The last pass: it lays all masks over the source. An effect that nobody adds has no colour, and so changes nothing.
class GPUCombiner {
public:
    GPUCombiner(GPUWorker& worker, float factor) : worker_(worker), pass_(worker.Pass("CSCombiner")), factor_(factor) {
        for (const char* off : {"csColor", "csColor_1", "ogColor", "igColor", "isColor", "strColor", "bevLColor",
                                "bevSColor", "fcColor", "fgOptions", "fpOptions"})
            pass_.Set(off, Vec4{});
    }

    void Add(const CloseShadowOptions& shadow, ContourSlot slot) {
        const bool first = slot == kShadow1;
        const Vec2 offset = shadow.DsinCos(factor_);
        Mask(first ? "shadowMask" : "shadowMask_1", worker_.CloseShadow(shadow, factor_));
        Contour(slot, shadow.contour);
        pass_.Set(first ? "csColor" : "csColor_1", Raw(shadow.color)).Set(first ? "csOptions" : "csOptions_1", offset);
    }

    void Add(const OuterGlowOptions& glow) {
        Mask("outerGlowMask", worker_.OuterGlow(glow, factor_));
        Contour(kOuterGlow, glow.contour);
        pass_.Set("ogColor", Paint(glow, kOuterGlowGradient)).Set("ogOptions", Vec2{Gain(glow), Number(glow.fillType)});
    }

    void Add(const InnerGlowOptions& glow) {
        Mask("innerGlowMask", worker_.InnerGlow(glow, factor_));
        Contour(kInnerGlow, glow.contour);
        pass_.Set("igColor", Paint(glow, kInnerGlowGradient));
        pass_.Set("igOptions", Vec3{Gain(glow), Number(glow.fillType), Blend(glow.blendMode)});
    }

    void Add(const StrokeOptions& stroke) {
        Mask("strokeMask", worker_.Stroke(stroke, factor_));
        pass_.Bind("Field", worker_.Distances(GPUWorker::Edge::Smooth));
        const float kind = stroke.fillType == FillType::Gradient ? Number(stroke.gradType) : -1;
        pass_.Set("strColor", Paint(stroke, kStrokeGradient));
        pass_.Set("strOptions", Vec4{stroke.size * factor_, kind, stroke.angle * kRadians, Number(stroke.pos)});
    }

    void Add(const BevelOptions& bevel) {
        auto [light, shadow] = worker_.Bevel(bevel, factor_);
        Mask("lightMask", std::move(light));
        Mask("darkMask", std::move(shadow));
        const bool darkens = bevel.shadowBlendMode == BevelOptions::BShadowMode::Darken;
        pass_.Set("bevLColor", Raw(bevel.lightColor)).Set("bevSColor", Raw(bevel.shadowColor));
        pass_.Set("bevOptions",
                  Vec3{Blend(bevel.lightBlendMode), Number(darkens ? FillBlendMode::Darken : FillBlendMode::Multiplay),
                       Number(bevel.bStyle)});
    }

    void Add(const InnerShadowOptions& shadow) {
        constexpr FillBlendMode kModes[] = {FillBlendMode::Multiplay, FillBlendMode::Darken, FillBlendMode::Normal};
        const Vec2 offset = shadow.DsinCos(factor_);
        Mask("innerShadowMask", worker_.InnerShadow(shadow, factor_));
        Contour(kInnerShadow, shadow.contour);
        pass_.Set("isColor", Raw(shadow.color))
            .Set("isOptions", Vec3{offset.x, offset.y, Number(kModes[int(shadow.blendMode)])});
    }

    void Add(const FaceGradientOptions& fill) {
        Mask("depthMask", worker_.NormalisedDepth());
        Colours(kFaceGradient, Options::CreateGradientArray(fill.gradient, fill.scale));
        pass_.Set("fgOptions", Vec4{1, Number(fill.gradType), fill.angle * kRadians, Number(fill.gBlendMode)});
    }

    void AddPattern(const LayerStyle& style, Texture& pattern) {
        const Vec2 tile = Vec2{float(pattern.Width()), float(pattern.Height())} * (style.patternScale / 100);
        pass_.Bind("pattern", pattern);
        pass_.Set("fpOptions", Vec4{float(style.patternOpacity) / 100, tile.x, tile.y, Number(style.patternBlendMode)});
    }

    void AddOverlay(Colour colour, FillBlendMode mode) { pass_.Set("fcColor", Raw(colour)).Set("fcMode", int(mode)); }

    void Run(Texture& source, RenderTexture& destination) {
        pass_.Bind("source", source).Bind("Mask", destination).Bind("Tables", tables_).OverPixels();
    }

private:
    // The shader, too, numbers the modes for light after Lighten.
    static float Blend(LightBlendMode mode) { return Number(FillBlendMode::Lighten) + Number(mode); }

    void Mask(const char* name, Temporary mask) { pass_.Bind(name, *masks_.emplace_back(std::move(mask))); }
    void Contour(ContourSlot slot, const Curve& curve) {
        tables_.Write(Options::CreateCurveBuffer(curve), slot * Options::contourBufferLength);
    }
    void Colours(GradientSlot slot, const Options::GradientTable& table) {
        tables_.Write(std::bit_cast<std::array<float, kGradientFloats>>(table), kFirstGradient + slot * kGradientFloats);
    }

    // A gradient is multiplied with white.
    Vec4 Paint(const auto& effect, GradientSlot slot) {
        if (effect.fillType == FillType::Color) return Raw(effect.color);
        Colours(slot, Options::CreateGradientArray(effect.gradient));
        return Raw(Colour::White());
    }

    static constexpr int kFirstGradient = kContours * Options::contourBufferLength,
                         kGradientFloats = Options::gradientWidth * 4;

    GPUWorker& worker_;
    GPUWorker::Kernel pass_;
    float factor_;
    Buffer tables_{kFirstGradient + Options::gradientsCount * kGradientFloats};
    std::vector<Temporary> masks_;
};

}  // namespace

bool LayerStyle::use() const {
    return usePattern || useColorOverlay() || closeShadow1.use || closeShadow2.use || outerGlow.use || stroke.use ||
           bevel.use || innerGlow.use || innerShadow.use || gradientFill.use;
}

bool LayerStyle::useColorOverlay() const {
    return !Near(colorOverlayColor, Colour::White()) || colorOverlayBlendMode != FillBlendMode::Normal;
}

bool LayerStyle::DataEquals(const LayerStyle& a, const LayerStyle& b) {
    return a.use() == b.use() && a.closeShadow1.DataEqual(b.closeShadow1) && a.closeShadow2.DataEqual(b.closeShadow2) &&
           a.outerGlow.DataEqual(b.outerGlow) && a.stroke.DataEqual(b.stroke) && a.bevel.DataEqual(b.bevel) &&
           a.innerGlow.DataEqual(b.innerGlow) && a.innerShadow.DataEqual(b.innerShadow) &&
           a.gradientFill.DataEqual(b.gradientFill);
}

void LayerStyle::Render(Texture& source, RenderTexture& destination, Vec2 usedArea) const {
    if (!destination.Look().computed) throw ArgumentError("It must be made with `computed`", "destination");
    const Temporary shape({.width = destination.Width(), .height = destination.Height(), .format = Format::Data});
    Graphics::Copy(source, &*shape);

    GPUWorker worker(*shape);
    GPUCombiner combiner(worker, usedArea.y * (float(destination.Height()) / 1024) / usedArea.x);
    const auto addIfWide = [&](const auto& effect) {
        if (effect.use && effect.size > 0) combiner.Add(effect);
    };
    if (closeShadow1.use) combiner.Add(closeShadow1, kShadow1);
    if (closeShadow2.use) combiner.Add(closeShadow2, kShadow2);
    addIfWide(stroke);
    addIfWide(outerGlow);
    addIfWide(bevel);
    addIfWide(innerGlow);
    addIfWide(innerShadow);
    if (gradientFill.use) combiner.Add(gradientFill);
    if (useColorOverlay()) combiner.AddOverlay(colorOverlayColor, colorOverlayBlendMode);

    ResourceHandle<Texture> pattern;
    if (usePattern && !patternTexture.empty()) pattern = AssetsAPI::LoadAsset<Texture>(patternTexture);
    if (pattern) combiner.AddPattern(*this, *pattern.Resource());
    combiner.Run(*shape, destination);
}

}  // namespace game
