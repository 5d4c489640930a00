#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "game/scripting/host/ui/diagnostic.h"
#include "game/scripting/host/vector/geometry.h"

namespace VYRGames::Scripting::Ui {

struct SvgNode;

struct SvgLimits {
    int MaxChars = 32768;  // UTF-16 units
    int MaxElements = 300, MaxPathCommands = 4000, MaxDepth = 16, MaxGradients = 8;
    int MaxPoints = 50'000, MaxPointsPerScript = 150'000;  // after flattening
    int MaxFillPoints = 2000;                              // of a shape that is filled with a gradient
    double MaxNumber = 1'000'000;
};

struct SvgStop {
    double Offset = 0;   // 0 to 1, never less than the one before
    uint32_t Color = 0;  // 0xRRGGBBAA
    double Opacity = 1;
};

enum class SvgSpread { Pad, Reflect, Repeat };

struct SvgGradient {
    std::string Id;
    bool Radial = false;
    bool UserSpace = false;  // false: it counts in fractions of the box of what it paints
    double X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
    double Cx = 0, Cy = 0, R = 0, Fx = 0, Fy = 0;
    SvgSpread Spread = SvgSpread::Pad;
    Affine Transform;
    std::vector<SvgStop> Stops;
};

enum class SvgPaintKind { None, Color, CurrentColor, Gradient };

struct SvgPaint {
    SvgPaintKind Kind = SvgPaintKind::None;
    uint32_t Color = 0;  // 0xRRGGBBAA
    std::shared_ptr<const SvgGradient> Gradient{};
    Affine GradientMatrix{};  // from the gradient to the document
};

enum class SvgLineCap { Butt, Round, Square };
enum class SvgLineJoin { Miter, Round, Bevel };

struct SvgShape {
    Outline Commands;  // in units of the document: Transform is in them already, as it is in StrokeWidth
    SvgPaint Fill, Stroke;
    Affine Transform;
    double StrokeWidth = 1;
    SvgLineCap LineCap = SvgLineCap::Butt;
    SvgLineJoin LineJoin = SvgLineJoin::Miter;
    double MiterLimit = 4;
    bool EvenOdd = false;
    double FillOpacity = 1, StrokeOpacity = 1;  // with that of the groups above
    std::vector<Polyline> Polylines;

    const std::vector<Outline>& FillGroups() const;  // made on the first call

private:
    mutable std::optional<std::vector<Outline>> fillGroups_;
};

// A vector image, ready to be drawn unless it HasErrors.
struct SvgDocument {
    double ViewX = 0, ViewY = 0, ViewWidth = 0, ViewHeight = 0;
    std::vector<SvgShape> Shapes;  // the last lies on top
    std::vector<std::shared_ptr<const SvgGradient>> Gradients;
    UiDiagnostics Diagnostics;
    int PointCount = 0;

    // From anybody's text, on any thread. Never throws.
    static SvgDocument Parse(std::string_view text, std::string_view path = {}, const SvgLimits& = {});
    static SvgDocument Build(const SvgNode& checkedRoot, UiDiagnostics, const SvgLimits&, std::string_view path);

    double Tolerance() const { return std::max(ViewWidth, ViewHeight) * 0.001; }
    bool HasErrors() const { return FirstError(Diagnostics) != nullptr; }
};

}  // namespace VYRGames::Scripting::Ui
