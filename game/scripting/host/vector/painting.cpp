#include "game/scripting/host/vector/painting.h"

#include "game/scripting/host/vector/gradient_fill.h"

namespace game {
namespace {

namespace ui = engine::ui;

constexpr double kFarthestUnit = 1e6;  // beyond it the painter's floats lose the pixels

engine::Vec2 Narrow(Vec2d point) { return {float(point.x), float(point.y)}; }

engine::Colour Tinted(const Rgba& color, const engine::Colour& tint, double opacity) {
    return {float(color.r) * tint.r, float(color.g) * tint.g, float(color.b) * tint.b, float(color.a * opacity) * tint.a};
}

engine::Colour PlainColour(const SvgPaint& paint, const VectorLook& look, double opacity) {
    const engine::Colour& current = look.current;
    const bool isCurrent = paint.kind == SvgPaintKind::CurrentColor;
    return Tinted(isCurrent ? Rgba{current.r, current.g, current.b, current.a} : Rgba::Of(paint.color), look.tint, opacity);
}

void Trace(ui::Painter& painter, const Outline& outline, const Affine& view) {
    const double tolerance = GradientFill::CurveTolerancePixels / 2 / painter.PixelsPerUnit();
    const int affordable = int(std::clamp(painter.effort / 8, 0., 1e5));
    painter.Begin();
    for (const Polyline& line : VectorTessellation::FlattenWithin(Transformed(outline, view), tolerance, affordable)) {
        painter.Move(Narrow(line.points[0]));
        for (const Vec2d point : std::span(line.points).subspan(1)) painter.Line(Narrow(point));
        if (line.closed) painter.Close();
    }
}

void PaintGradient(ui::Painter& painter, const VectorLook& look, double opacity, const auto& build) {
    const double share = painter.effort / 2;  // a gradient takes all it gets, and other shapes follow
    Effort effort{share};
    const std::optional<GradientMesh> mesh = build(effort);
    painter.effort -= share - effort.left;
    if (!mesh || mesh->indices.empty()) return;
    const ui::MeshWriter writer = painter.Mesh(int(mesh->vertices.size()), int(mesh->indices.size()));
    for (std::size_t i = 0; i < mesh->vertices.size(); i++)
        writer.vertices[i] = {Narrow(mesh->vertices[i]), {}, engine::Colour32(Tinted(mesh->colors[i], look.tint, opacity))};
    std::ranges::copy(mesh->indices, writer.indices.begin());
}

void PaintFill(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    if (shape.fill.kind == SvgPaintKind::Gradient)
        return PaintGradient(painter, look, shape.fillOpacity, [&](Effort& effort) {
            return GradientFill::Build(shape, view, painter.PixelsPerUnit(), effort);
        });
    painter.colour = PlainColour(shape.fill, look, shape.fillOpacity);
    for (const Outline& group : shape.FillGroups()) {
        if (painter.effort <= 0) return;
        Trace(painter, group, view);
        painter.Fill(shape.evenOdd ? ui::FillRule::EvenOdd : ui::FillRule::NonZero);
    }
}

void PaintStroke(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    constexpr ui::Cap kCaps[] = {ui::Cap::Butt, ui::Cap::Round, ui::Cap::Square};
    constexpr ui::Join kJoins[] = {ui::Join::Mitre, ui::Join::Round, ui::Join::Bevel};
    const double width = look.strokeWidth.value_or(shape.strokeWidth) * std::sqrt(std::abs(view.Determinant()));
    if (!(width > 0 && width < kFarthestUnit)) return;
    if (shape.stroke.kind == SvgPaintKind::Gradient)
        return PaintGradient(painter, look, shape.strokeOpacity, [&](Effort& effort) {
            return GradientFill::BuildStroke(shape, view, painter.PixelsPerUnit(), look.strokeWidth, effort);
        });
    painter.colour = PlainColour(shape.stroke, look, shape.strokeOpacity);
    painter.width = float(width), painter.mitreLimit = float(shape.miterLimit);
    painter.cap = kCaps[int(shape.lineCap)], painter.join = kJoins[int(shape.lineJoin)];
    Trace(painter, shape.commands, view);
    painter.Stroke();
}

}  // namespace

void PaintShape(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    if (!IsWithin(Transformed(shape.commands, view), kFarthestUnit)) return;
    if (shape.fill.kind != SvgPaintKind::None && painter.effort > 0) PaintFill(painter, shape, view, look);
    if (shape.stroke.kind != SvgPaintKind::None && painter.effort > 0) PaintStroke(painter, shape, view, look);
}

void PaintDocument(ui::Painter& painter, const SvgDocument& document, const Affine& view, const VectorLook& look) {
    if (document.HasErrors()) return;
    for (const SvgShape& shape : document.shapes) PaintShape(painter, shape, view, look);
}

Affine ViewOf(const SvgDocument& document, const engine::Rect& box, std::string_view rule) {
    Vec2d scale{box.width / document.viewWidth, box.height / document.viewHeight};
    if (rule != "none")
        scale.x = scale.y = rule.ends_with("slice") ? std::max(scale.x, scale.y) : std::min(scale.x, scale.y);
    const double across = rule.contains("xMin") ? 0 : rule.contains("xMax") ? 1 : 0.5;
    const double down = rule.contains("YMin") ? 0 : rule.contains("YMax") ? 1 : 0.5;
    return {.a = scale.x,
            .d = scale.y,
            .e = box.x + (box.width - document.viewWidth * scale.x) * across - document.viewX * scale.x,
            .f = box.y + (box.height - document.viewHeight * scale.y) * down - document.viewY * scale.y};
}

engine::Colour ColourOf(uint32_t rgba) { return Tinted(Rgba::Of(rgba), engine::Colour::White(), 1); }

}  // namespace game
