#include "game/scripting/host/vector/svg_document.h"

#include "game/scripting/host/vector/path_builder.h"
#include "game/scripting/host/vector/svg_sanitizer.h"
#include "game/scripting/host/vector/tessellation.h"

namespace VYRGames::Scripting::Ui {
namespace {

// Each number of a file is small, but transforms multiply. What they carry beyond this is left out.
constexpr double kFarthestPoint = 1e30;

double NumberOf(const SvgNode& node, std::string_view name, double absent = 0, double whole = 1) {
    const auto length = SvgSyntax::ParseLength(node.Attr(name), true);
    return !length ? absent : length->Percent ? length->Value / 100 * whole : length->Value;
}
Vec2 PointOf(const SvgNode& node, std::string_view x, std::string_view y) { return {NumberOf(node, x), NumberOf(node, y)}; }

// What an element takes over from those above it.
struct SvgStyle {
    std::string_view Fill = "#000000", Stroke = "none", LineCap = "butt", LineJoin = "miter", FillRule = "nonzero";
    double StrokeWidth = 1, MiterLimit = 4, FillOpacity = 1, StrokeOpacity = 1, Opacity = 1;
    Affine Transform{};

    SvgStyle Within(const SvgNode& node) const {
        return {node.Attr("fill", Fill),
                node.Attr("stroke", Stroke),
                node.Attr("stroke-linecap", LineCap),
                node.Attr("stroke-linejoin", LineJoin),
                node.Attr("fill-rule", FillRule),
                NumberOf(node, "stroke-width", StrokeWidth),
                NumberOf(node, "stroke-miterlimit", MiterLimit),
                NumberOf(node, "fill-opacity", FillOpacity),
                NumberOf(node, "stroke-opacity", StrokeOpacity),
                Opacity * NumberOf(node, "opacity", 1),
                Transform.Times(SvgSyntax::TransformMatrix(node.Attr("transform")))};
    }
};

Outline OutlineOf(const SvgNode& node) {
    Outline outline;
    if (node.Name == "path") {
        PathBuilder::Segments(outline, SvgSyntax::ParsePath(node.Attr("d")).value());
    } else if (node.Name == "rect") {
        const Vec2 size = PointOf(node, "width", "height");
        const double rx = NumberOf(node, "rx", NumberOf(node, "ry")), ry = NumberOf(node, "ry", rx);
        if (size.X > 0 && size.Y > 0)
            PathBuilder::RoundedRect(outline, PointOf(node, "x", "y"), size,
                                     {std::min(rx, size.X / 2), std::min(ry, size.Y / 2)});
    } else if (node.Name == "line") {
        outline = {PathCommand::MoveTo(PointOf(node, "x1", "y1")), PathCommand::LineTo(PointOf(node, "x2", "y2"))};
    } else if (node.Name == "circle" || node.Name == "ellipse") {
        const Vec2 radii = node.Name == "circle" ? PointOf(node, "r", "r") : PointOf(node, "rx", "ry");
        if (radii.X > 0 && radii.Y > 0) PathBuilder::Ellipse(outline, PointOf(node, "cx", "cy"), radii);
    } else {
        const std::vector<double> numbers = SvgSyntax::ParseNumberList(node.Attr("points")).value();
        for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
            outline.push_back((i == 0 ? PathCommand::MoveTo : PathCommand::LineTo)({numbers[i], numbers[i + 1]}));
        if (node.Name == "polygon" && !outline.empty()) outline.push_back(PathCommand::Close());
    }
    return outline;
}

SvgGradient GradientOf(const SvgNode& node, Vec2 view) {
    SvgGradient g;
    g.Id = node.Attr("id");
    g.Radial = node.Name == "radialGradient";
    g.UserSpace = node.Attr("gradientUnits") == "userSpaceOnUse";
    const std::string_view spread = node.Attr("spreadMethod");
    g.Spread = spread == "reflect" ? SvgSpread::Reflect : spread == "repeat" ? SvgSpread::Repeat : SvgSpread::Pad;
    g.Transform = SvgSyntax::TransformMatrix(node.Attr("gradientTransform"));

    const auto [w, h] = g.UserSpace ? view : Vec2{1, 1};
    const double diagonal = std::sqrt((w * w + h * h) / 2);
    g.X1 = NumberOf(node, "x1", 0, w), g.Y1 = NumberOf(node, "y1", 0, h);
    g.X2 = NumberOf(node, "x2", w, w), g.Y2 = NumberOf(node, "y2", 0, h);
    g.Cx = NumberOf(node, "cx", w / 2, w), g.Cy = NumberOf(node, "cy", h / 2, h);
    g.Fx = NumberOf(node, "fx", g.Cx, w), g.Fy = NumberOf(node, "fy", g.Cy, h);
    g.R = NumberOf(node, "r", diagonal / 2, diagonal);

    double offset = 0;
    for (const SvgNode& stop : node.Children) {
        offset = std::max(offset, NumberOf(stop, "offset"));
        const std::string_view color = stop.Attr("stop-color");
        g.Stops.push_back(
            {offset, SvgSyntax::ColorValue(color.starts_with('#') ? color : "#000000"), NumberOf(stop, "stop-opacity", 1)});
    }
    return g;
}

void AddGradients(SvgDocument& document, const SvgNode& node) {
    if (node.IsGradient())
        document.Gradients.push_back(
            std::make_shared<SvgGradient>(GradientOf(node, {document.ViewWidth, document.ViewHeight})));
    for (const SvgNode& child : node.Children) AddGradients(document, child);
}

SvgPaint PaintOf(const SvgDocument& document, std::string_view text, const Outline& outline, Affine matrix) {
    if (text == "none") return {};
    if (text == "currentColor") return {SvgPaintKind::CurrentColor};
    if (text.starts_with('#')) return {SvgPaintKind::Color, SvgSyntax::ColorValue(text)};
    const auto found = std::ranges::find(document.Gradients, SvgSyntax::ReferencedId(text), &SvgGradient::Id);
    if (found == document.Gradients.end() || (*found)->Stops.empty()) return {};
    if (!(*found)->UserSpace) {
        const OutlineBox box(outline);
        const Vec2 size = box.High - box.Low;
        if (!(size.X > 0 && size.Y > 0)) return {};
        matrix = matrix.Times({size.X, 0, 0, size.Y, box.Low.X, box.Low.Y});
    }
    return {SvgPaintKind::Gradient, 0, *found, matrix.Times((*found)->Transform)};
}

void AddShape(SvgDocument& document, const Outline& outline, const SvgStyle& style) {
    SvgShape shape;
    shape.Fill = PaintOf(document, style.Fill, outline, style.Transform);
    if (style.StrokeWidth > 0) shape.Stroke = PaintOf(document, style.Stroke, outline, style.Transform);
    if (outline.empty() || (shape.Fill.Kind == SvgPaintKind::None && shape.Stroke.Kind == SvgPaintKind::None)) return;

    shape.Transform = style.Transform;
    shape.Commands = Transformed(outline, style.Transform);
    shape.StrokeWidth = style.StrokeWidth * std::sqrt(std::abs(style.Transform.Determinant()));
    if (!IsWithin(shape.Commands, kFarthestPoint) || !(shape.StrokeWidth <= kFarthestPoint)) return;

    if (style.LineCap != "butt") shape.LineCap = style.LineCap == "round" ? SvgLineCap::Round : SvgLineCap::Square;
    if (style.LineJoin != "miter") shape.LineJoin = style.LineJoin == "round" ? SvgLineJoin::Round : SvgLineJoin::Bevel;
    shape.MiterLimit = style.MiterLimit;
    shape.EvenOdd = style.FillRule == "evenodd";
    shape.FillOpacity = style.FillOpacity * style.Opacity;
    shape.StrokeOpacity = style.StrokeOpacity * style.Opacity;
    shape.Polylines = VectorTessellation::Flatten(shape.Commands, document.Tolerance());
    document.Shapes.push_back(std::move(shape));
}

void AddShapes(SvgDocument& document, const SvgNode& node, const SvgStyle& above) {
    if (node.Name == "defs" || node.IsGradient()) return;
    const SvgStyle style = above.Within(node);
    if (node.Name != "svg" && node.Name != "g") return AddShape(document, OutlineOf(node), style);
    for (const SvgNode& child : node.Children) AddShapes(document, child, style);
}

void CountPoints(SvgDocument& document, const SvgLimits& limits, std::string_view path) {
    const auto refuse = [&](const char* code, std::string message) {
        document.Diagnostics.push_back({std::string(path), 1, 1, std::move(message), false, code});
    };
    for (const SvgShape& shape : document.Shapes) {
        const int count = VectorTessellation::Count(shape.Polylines);
        document.PointCount += count;
        if (shape.Fill.Kind == SvgPaintKind::Gradient && count > limits.MaxFillPoints)
            return refuse("gradient-too-complex",
                          fmt::format("a gradient-filled shape has more than {} points; simplify it", limits.MaxFillPoints));
    }
    if (document.PointCount > limits.MaxPoints)
        refuse("too-many-points", fmt::format("the drawing flattens to more than {} points; simplify it", limits.MaxPoints));
}

}  // namespace

const std::vector<Outline>& SvgShape::FillGroups() const {
    if (!fillGroups_) fillGroups_ = VectorTessellation::FillGroups(Commands);
    return *fillGroups_;
}

SvgDocument SvgDocument::Build(const SvgNode& root, UiDiagnostics diagnostics, const SvgLimits& limits,
                               std::string_view path) {
    const std::vector<double> box = SvgSyntax::ParseNumberList(root.Attr("viewBox")).value();
    SvgDocument document{box.at(0), box.at(1), box.at(2), box.at(3), {}, {}, std::move(diagnostics)};
    AddGradients(document, root);
    AddShapes(document, root, {});
    CountPoints(document, limits, path);
    return document;
}

}  // namespace VYRGames::Scripting::Ui
