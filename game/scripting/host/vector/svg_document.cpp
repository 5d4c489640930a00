#include "game/scripting/host/vector/svg_document.h"

#include "game/scripting/host/vector/path_builder.h"
#include "game/scripting/host/vector/svg_sanitizer.h"
#include "game/scripting/host/vector/tessellation.h"

namespace game {
namespace {

// Each number of a file is small, but transforms multiply. What they carry beyond this is left out.
constexpr double kFarthestPoint = 1e30;

double NumberOf(const SvgNode& node, std::string_view name, double absent = 0, double whole = 1) {
    const auto length = SvgSyntax::ParseLength(node.Attr(name), true);
    return !length ? absent : length->percent ? length->value / 100 * whole : length->value;
}
Vec2d PointOf(const SvgNode& node, std::string_view x, std::string_view y) { return {NumberOf(node, x), NumberOf(node, y)}; }

// What an element takes over from those above it.
struct SvgStyle {
    std::string_view fill = "#000000", stroke = "none", lineCap = "butt", lineJoin = "miter", fillRule = "nonzero";
    double strokeWidth = 1, miterLimit = 4, fillOpacity = 1, strokeOpacity = 1, opacity = 1;
    Affine transform{};

    SvgStyle Within(const SvgNode& node) const {
        return {node.Attr("fill", fill),
                node.Attr("stroke", stroke),
                node.Attr("stroke-linecap", lineCap),
                node.Attr("stroke-linejoin", lineJoin),
                node.Attr("fill-rule", fillRule),
                NumberOf(node, "stroke-width", strokeWidth),
                NumberOf(node, "stroke-miterlimit", miterLimit),
                NumberOf(node, "fill-opacity", fillOpacity),
                NumberOf(node, "stroke-opacity", strokeOpacity),
                opacity * NumberOf(node, "opacity", 1),
                transform.Times(SvgSyntax::TransformMatrix(node.Attr("transform")))};
    }
};

Outline OutlineOf(const SvgNode& node) {
    Outline outline;
    if (node.name == "path") {
        PathBuilder::Segments(outline, SvgSyntax::ParsePath(node.Attr("d")).value());
    } else if (node.name == "rect") {
        const Vec2d size = PointOf(node, "width", "height");
        const double rx = NumberOf(node, "rx", NumberOf(node, "ry")), ry = NumberOf(node, "ry", rx);
        if (size.x > 0 && size.y > 0)
            PathBuilder::RoundedRect(outline, PointOf(node, "x", "y"), size,
                                     {std::min(rx, size.x / 2), std::min(ry, size.y / 2)});
    } else if (node.name == "line") {
        outline = {PathCommand::MoveTo(PointOf(node, "x1", "y1")), PathCommand::LineTo(PointOf(node, "x2", "y2"))};
    } else if (node.name == "circle" || node.name == "ellipse") {
        const Vec2d radii = node.name == "circle" ? PointOf(node, "r", "r") : PointOf(node, "rx", "ry");
        if (radii.x > 0 && radii.y > 0) PathBuilder::Ellipse(outline, PointOf(node, "cx", "cy"), radii);
    } else {
        const std::vector<double> numbers = SvgSyntax::ParseNumberList(node.Attr("points")).value();
        for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
            outline.push_back((i == 0 ? PathCommand::MoveTo : PathCommand::LineTo)({numbers[i], numbers[i + 1]}));
        if (node.name == "polygon" && !outline.empty()) outline.push_back(PathCommand::Close());
    }
    return outline;
}

SvgGradient GradientOf(const SvgNode& node, Vec2d view) {
    SvgGradient g;
    g.id = node.Attr("id");
    g.radial = node.name == "radialGradient";
    g.userSpace = node.Attr("gradientUnits") == "userSpaceOnUse";
    const std::string_view spread = node.Attr("spreadMethod");
    g.spread = spread == "reflect" ? SvgSpread::Reflect : spread == "repeat" ? SvgSpread::Repeat : SvgSpread::Pad;
    g.transform = SvgSyntax::TransformMatrix(node.Attr("gradientTransform"));

    const auto [w, h] = g.userSpace ? view : Vec2d{1, 1};
    const double diagonal = std::sqrt((w * w + h * h) / 2);
    g.x1 = NumberOf(node, "x1", 0, w), g.y1 = NumberOf(node, "y1", 0, h);
    g.x2 = NumberOf(node, "x2", w, w), g.y2 = NumberOf(node, "y2", 0, h);
    g.cx = NumberOf(node, "cx", w / 2, w), g.cy = NumberOf(node, "cy", h / 2, h);
    g.fx = NumberOf(node, "fx", g.cx, w), g.fy = NumberOf(node, "fy", g.cy, h);
    g.r = NumberOf(node, "r", diagonal / 2, diagonal);

    double offset = 0;
    for (const SvgNode& stop : node.children) {
        offset = std::max(offset, NumberOf(stop, "offset"));
        const std::string_view color = stop.Attr("stop-color");
        g.stops.push_back(
            {offset, SvgSyntax::ColorValue(color.starts_with('#') ? color : "#000000"), NumberOf(stop, "stop-opacity", 1)});
    }
    return g;
}

void AddGradients(SvgDocument& document, const SvgNode& node) {
    if (node.IsGradient())
        document.gradients.push_back(
            std::make_shared<SvgGradient>(GradientOf(node, {document.viewWidth, document.viewHeight})));
    for (const SvgNode& child : node.children) AddGradients(document, child);
}

SvgPaint PaintOf(const SvgDocument& document, std::string_view text, const Outline& outline, Affine matrix) {
    if (text == "none") return {};
    if (text == "currentColor") return {SvgPaintKind::CurrentColor};
    if (text.starts_with('#')) return {SvgPaintKind::Color, SvgSyntax::ColorValue(text)};
    const auto found = std::ranges::find(document.gradients, SvgSyntax::ReferencedId(text), &SvgGradient::id);
    if (found == document.gradients.end() || (*found)->stops.empty()) return {};
    if (!(*found)->userSpace) {
        const OutlineBox box(outline);
        const Vec2d size = box.high - box.low;
        if (!(size.x > 0 && size.y > 0)) return {};
        matrix = matrix.Times({size.x, 0, 0, size.y, box.low.x, box.low.y});
    }
    return {SvgPaintKind::Gradient, 0, *found, matrix.Times((*found)->transform)};
}

void AddShape(SvgDocument& document, const Outline& outline, const SvgStyle& style) {
    SvgShape shape;
    shape.fill = PaintOf(document, style.fill, outline, style.transform);
    if (style.strokeWidth > 0) shape.stroke = PaintOf(document, style.stroke, outline, style.transform);
    if (outline.empty() || (shape.fill.kind == SvgPaintKind::None && shape.stroke.kind == SvgPaintKind::None)) return;

    shape.transform = style.transform;
    shape.commands = Transformed(outline, style.transform);
    shape.strokeWidth = style.strokeWidth * std::sqrt(std::abs(style.transform.Determinant()));
    if (!IsWithin(shape.commands, kFarthestPoint) || !(shape.strokeWidth <= kFarthestPoint)) return;

    if (style.lineCap != "butt") shape.lineCap = style.lineCap == "round" ? SvgLineCap::Round : SvgLineCap::Square;
    if (style.lineJoin != "miter") shape.lineJoin = style.lineJoin == "round" ? SvgLineJoin::Round : SvgLineJoin::Bevel;
    shape.miterLimit = style.miterLimit;
    shape.evenOdd = style.fillRule == "evenodd";
    shape.fillOpacity = style.fillOpacity * style.opacity;
    shape.strokeOpacity = style.strokeOpacity * style.opacity;
    shape.polylines = VectorTessellation::Flatten(shape.commands, document.Tolerance());
    document.shapes.push_back(std::move(shape));
}

void AddShapes(SvgDocument& document, const SvgNode& node, const SvgStyle& above) {
    if (node.name == "defs" || node.IsGradient()) return;
    const SvgStyle style = above.Within(node);
    if (node.name != "svg" && node.name != "g") return AddShape(document, OutlineOf(node), style);
    for (const SvgNode& child : node.children) AddShapes(document, child, style);
}

void CountPoints(SvgDocument& document, const SvgLimits& limits, std::string_view path) {
    const auto refuse = [&](const char* code, std::string message) {
        document.diagnostics.push_back({std::string(path), 1, 1, std::move(message), false, code});
    };
    for (const SvgShape& shape : document.shapes) {
        const int count = VectorTessellation::Count(shape.polylines);
        document.pointCount += count;
        if (shape.fill.kind == SvgPaintKind::Gradient && count > limits.maxFillPoints)
            return refuse("gradient-too-complex",
                          fmt::format("a gradient-filled shape has more than {} points; simplify it", limits.maxFillPoints));
    }
    if (document.pointCount > limits.maxPoints)
        refuse("too-many-points", fmt::format("the drawing flattens to more than {} points; simplify it", limits.maxPoints));
}

}  // namespace

const std::vector<Outline>& SvgShape::FillGroups() const {
    if (!fillGroups_) fillGroups_ = VectorTessellation::FillGroups(commands);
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

}  // namespace game
