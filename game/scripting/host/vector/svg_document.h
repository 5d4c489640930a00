#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "game/scripting/host/ui/diagnostic.h"
#include "game/scripting/host/vector/geometry.h"

namespace game {

struct SvgNode;

struct SvgLimits {
    int maxChars = 32768;  // UTF-16 units
    int maxElements = 300, maxPathCommands = 4000, maxDepth = 16, maxGradients = 8;
    int maxPoints = 50'000, maxPointsPerScript = 150'000;  // counted after curves were turned into lines
    int maxFillPoints = 2000;                              // the most points of a shape that is filled with a gradient
    double maxNumber = 1'000'000;
};

struct SvgStop {
    double offset = 0;   // 0 to 1, never less than the one before
    uint32_t color = 0;  // 0xRRGGBBAA
    double opacity = 1;
};

enum class SvgSpread { Pad, Reflect, Repeat };

struct SvgGradient {
    std::string id;
    bool radial = false;
    bool userSpace = false;  // false: it counts in fractions of the box of what it paints
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    double cx = 0, cy = 0, r = 0, fx = 0, fy = 0;
    SvgSpread spread = SvgSpread::Pad;
    Affine transform;
    std::vector<SvgStop> stops;
};

enum class SvgPaintKind { None, Color, CurrentColor, Gradient };

struct SvgPaint {
    SvgPaintKind kind = SvgPaintKind::None;
    uint32_t color = 0;  // 0xRRGGBBAA
    std::shared_ptr<const SvgGradient> gradient{};
    Affine gradientMatrix{};  // maps the gradient to the document
};

enum class SvgLineCap { Butt, Round, Square };
enum class SvgLineJoin { Miter, Round, Bevel };

struct SvgShape {
    Outline commands;  // in units of the document. `transform` has been applied, also to strokeWidth
    SvgPaint fill, stroke;
    Affine transform;
    double strokeWidth = 1;
    SvgLineCap lineCap = SvgLineCap::Butt;
    SvgLineJoin lineJoin = SvgLineJoin::Miter;
    double miterLimit = 4;
    bool evenOdd = false;
    double fillOpacity = 1, strokeOpacity = 1;  // includes the opacity of the groups above
    std::vector<Polyline> polylines;

    const std::vector<Outline>& FillGroups() const;  // made on the first call

private:
    mutable std::optional<std::vector<Outline>> fillGroups_;
};

// A vector image, ready to be drawn unless it HasErrors.
struct SvgDocument {
    double viewX = 0, viewY = 0, viewWidth = 0, viewHeight = 0;
    std::vector<SvgShape> shapes;  // the last lies on top
    std::vector<std::shared_ptr<const SvgGradient>> gradients;
    UiDiagnostics diagnostics;
    int pointCount = 0;

    // Reads a text that may come from anybody, on any thread. Never throws.
    static SvgDocument Parse(std::string_view text, std::string_view path = {}, const SvgLimits& = {});
    static SvgDocument Build(const SvgNode& checkedRoot, UiDiagnostics, const SvgLimits&, std::string_view path);

    double Tolerance() const { return std::max(viewWidth, viewHeight) * 0.001; }
    bool HasErrors() const { return FirstError(diagnostics) != nullptr; }
};

}  // namespace game
