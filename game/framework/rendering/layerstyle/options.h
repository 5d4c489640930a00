#pragma once

#include <array>
#include <string>

#include "engine/core/curve.h"
#include "engine/core/maths.h"
#include "engine/types/record.h"

// The effects of a LayerStyle. Sizes are pixels of a picture 1024 high, angles degrees; spread, choke and scale per cent.
// The spelling of members and their numbers are those of stored styles.
namespace game {

enum class BlendMode { Normal, Darken, Muliplie, Lighten, Screen, Overlay };  // stored, but not drawn
enum class FillBlendMode { Normal, Lighten, Screen, Overlay, Darken, Multiplay };
enum class LightBlendMode { Lighten, Screen, Overlay };
enum class GradientType { Linear, Radial, Angle, Reflected, Diamond, ShapeBurst };
enum class FillType { Color, Gradient };
enum class GlowMethod { Soft, Precize };
enum class Side { Inside, Outside };

struct Options {
    static constexpr int contourBufferLength = 512, gradientWidth = 256, gradientsCount = 4;
    using ContourTable = std::array<float, contourBufferLength>;
    using GradientTable = std::array<engine::Colour, gradientWidth>;

    bool use = false;

    static engine::Curve Linear() { return engine::Curve::Linear(0, 0, 1, 1); }
    static engine::Gradient CreateDefaultGradient();  // white

    static ContourTable CreateCurveBuffer(const engine::Curve&);  // values are limited to 0 to 1
    // `scale`: percent to which the gradient is stretched about its middle
    static GradientTable CreateGradientArray(const engine::Gradient&, float scale = 100);
};

// DataEqual compares what decides the look, but not `use`.
struct CloseShadowOptions : Options {
    int blur = 2;
    engine::Colour color{1, 0, 0};
    float angle = 90, offset = 1, spread = 0;
    engine::Curve contour = Linear();
    float noise = 0;  // has no effect yet

    engine::Vec2 DsinCos(float factor) const;  // how far the shadow is moved: x by the cosine, y by the sine
    bool DataEqual(const CloseShadowOptions&) const;
    static void Describe(engine::Type<CloseShadowOptions>&);
};

// The options that the inner and the outer glow share.
struct GlowOptions : Options {
    int size = 0;
    float spread = 0;
    int range = 50;  // per cent. The lower it is, the stronger is the glow: at 50, twice as strong
    GlowMethod method = GlowMethod::Soft;
    FillType fillType = FillType::Color;
    engine::Colour color = engine::Colour::White();
    engine::Curve contour = Linear();
    engine::Gradient gradient = CreateDefaultGradient();

protected:
    bool GlowEqual(const GlowOptions&) const;
};

struct OuterGlowOptions : GlowOptions {
    BlendMode blendMode = BlendMode::Normal;

    bool DataEqual(const OuterGlowOptions&) const;
    static void Describe(engine::Type<OuterGlowOptions>&);
};

struct InnerGlowOptions : GlowOptions {
    enum class Position { FromOuter, FromCenter };

    LightBlendMode blendMode = LightBlendMode::Screen;
    std::string contourTexture;  // GUID; not drawn
    Position position = Position::FromOuter;

    bool DataEqual(const InnerGlowOptions&) const;
    static void Describe(engine::Type<InnerGlowOptions>&);
};

struct StrokeOptions : Options {
    float size = 0;
    Side pos = Side::Inside;
    BlendMode blendMode = BlendMode::Normal;
    FillType fillType = FillType::Color;
    GradientType gradType = GradientType::Linear;
    engine::Colour color = engine::Colour::White();
    std::string pattern;  // GUID; not drawn
    float angle = 0;      // direction of the gradient
    engine::Gradient gradient = CreateDefaultGradient();

    bool DataEqual(const StrokeOptions&) const;
    static void Describe(engine::Type<StrokeOptions>&);
};

struct BevelOptions : Options {
    enum class BevelTechnique { ChiselHard, ChiselSoft, Smooth };
    enum class BShadowMode { Darken, Multiplay };

    float size = 0, depth = 500;
    float smoothing = 0;  // sigma of a blur of its shading
    BevelTechnique bTechnique = BevelTechnique::ChiselHard;
    Side bStyle = Side::Inside;
    float angle = 120, lightAltitude = 30;
    LightBlendMode lightBlendMode = LightBlendMode::Screen;
    engine::Colour lightColor = engine::Colour::White();
    BShadowMode shadowBlendMode = BShadowMode::Multiplay;
    engine::Colour shadowColor = engine::Colour::Black();
    engine::Curve contour = Linear();

    engine::Vec3 LightDirection() const;  // points towards the light; z comes out of the picture
    bool DataEqual(const BevelOptions&) const;
    static void Describe(engine::Type<BevelOptions>&);
};

struct InnerShadowOptions : Options {
    enum class ISBlendMode { Multiplay, Darken, Normal };

    int size = 2;
    float choke = 0, distance = 0, angle = 0;
    ISBlendMode blendMode = ISBlendMode::Multiplay;
    engine::Colour color = engine::Colour::Black();
    engine::Curve contour = Linear();

    engine::Vec2 DsinCos(float factor) const;
    bool DataEqual(const InnerShadowOptions&) const;  // colour and contour don't count
    static void Describe(engine::Type<InnerShadowOptions>&);
};

struct FaceGradientOptions : Options {
    GradientType gradType = GradientType::Linear;
    FillBlendMode gBlendMode = FillBlendMode::Normal;
    float angle = 0, scale = 100;
    engine::Gradient gradient = CreateDefaultGradient();

    bool DataEqual(const FaceGradientOptions&) const;
    static void Describe(engine::Type<FaceGradientOptions>&);
};

// A soft edge of so many pixels: the shape grows by the spread (0 to 1) of them, and is blurred over the rest.
struct BoxBlurAndDilateSettings {
    BoxBlurAndDilateSettings(int size, float spread);

    int dilatePixels;
    float boxBlurRadius;
};

}  // namespace game
