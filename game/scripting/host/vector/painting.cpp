#include "game/scripting/host/vector/painting.h"

#include "game/scripting/host/vector/gradient_fill.h"

namespace VYRGames::Scripting::Ui {
namespace {

namespace ui = engine::ui;

constexpr double kFarthestUnit = 1e6;  // beyond it the painter's floats lose the pixels

engine::Vec2 Narrow(Vec2 point) { return {float(point.X), float(point.Y)}; }

engine::Colour Tinted(const Rgba& color, const engine::Colour& tint, double opacity) {
    return {float(color.R) * tint.r, float(color.G) * tint.g, float(color.B) * tint.b, float(color.A * opacity) * tint.a};
}

engine::Colour PlainColour(const SvgPaint& paint, const VectorLook& look, double opacity) {
    const engine::Colour& current = look.Current;
    const bool isCurrent = paint.Kind == SvgPaintKind::CurrentColor;
    return Tinted(isCurrent ? Rgba{current.r, current.g, current.b, current.a} : Rgba::Of(paint.Color), look.Tint, opacity);
}

void Trace(ui::Painter& painter, const Outline& outline, const Affine& view) {
    const double tolerance = GradientFill::CurveTolerancePixels / 2 / painter.PixelsPerUnit();
    const int affordable = int(std::clamp(painter.effort / 8, 0., 1e5));
    painter.Begin();
    for (const Polyline& line : VectorTessellation::FlattenWithin(Transformed(outline, view), tolerance, affordable)) {
        painter.Move(Narrow(line.Points[0]));
        for (const Vec2 point : std::span(line.Points).subspan(1)) painter.Line(Narrow(point));
        if (line.Closed) painter.Close();
    }
}

void PaintGradient(ui::Painter& painter, const VectorLook& look, double opacity, const auto& build) {
    const double share = painter.effort / 2;  // a gradient takes all it gets, and other shapes follow
    Effort effort{share};
    const std::optional<GradientMesh> mesh = build(effort);
    painter.effort -= share - effort.Left;
    if (!mesh || mesh->Indices.empty()) return;
    const ui::MeshWriter writer = painter.Mesh(int(mesh->Vertices.size()), int(mesh->Indices.size()));
    for (std::size_t i = 0; i < mesh->Vertices.size(); i++)
        writer.vertices[i] = {Narrow(mesh->Vertices[i]), {}, engine::Colour32(Tinted(mesh->Colors[i], look.Tint, opacity))};
    std::ranges::copy(mesh->Indices, writer.indices.begin());
}

void PaintFill(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    if (shape.Fill.Kind == SvgPaintKind::Gradient)
        return PaintGradient(painter, look, shape.FillOpacity, [&](Effort& effort) {
            return GradientFill::Build(shape, view, painter.PixelsPerUnit(), effort);
        });
    painter.colour = PlainColour(shape.Fill, look, shape.FillOpacity);
    for (const Outline& group : shape.FillGroups()) {
        if (painter.effort <= 0) return;
        Trace(painter, group, view);
        painter.Fill(shape.EvenOdd ? ui::FillRule::EvenOdd : ui::FillRule::NonZero);
    }
}

void PaintStroke(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    constexpr ui::Cap kCaps[] = {ui::Cap::Butt, ui::Cap::Round, ui::Cap::Square};
    constexpr ui::Join kJoins[] = {ui::Join::Mitre, ui::Join::Round, ui::Join::Bevel};
    const double width = look.StrokeWidth.value_or(shape.StrokeWidth) * std::sqrt(std::abs(view.Determinant()));
    if (!(width > 0 && width < kFarthestUnit)) return;
    if (shape.Stroke.Kind == SvgPaintKind::Gradient)
        return PaintGradient(painter, look, shape.StrokeOpacity, [&](Effort& effort) {
            return GradientFill::BuildStroke(shape, view, painter.PixelsPerUnit(), look.StrokeWidth, effort);
        });
    painter.colour = PlainColour(shape.Stroke, look, shape.StrokeOpacity);
    painter.width = float(width), painter.mitreLimit = float(shape.MiterLimit);
    painter.cap = kCaps[int(shape.LineCap)], painter.join = kJoins[int(shape.LineJoin)];
    Trace(painter, shape.Commands, view);
    painter.Stroke();
}

}  // namespace

void PaintShape(ui::Painter& painter, const SvgShape& shape, const Affine& view, const VectorLook& look) {
    if (!IsWithin(Transformed(shape.Commands, view), kFarthestUnit)) return;
    if (shape.Fill.Kind != SvgPaintKind::None && painter.effort > 0) PaintFill(painter, shape, view, look);
    if (shape.Stroke.Kind != SvgPaintKind::None && painter.effort > 0) PaintStroke(painter, shape, view, look);
}

void PaintDocument(ui::Painter& painter, const SvgDocument& document, const Affine& view, const VectorLook& look) {
    if (document.HasErrors()) return;
    for (const SvgShape& shape : document.Shapes) PaintShape(painter, shape, view, look);
}

Affine ViewOf(const SvgDocument& document, const engine::Rect& box, std::string_view rule) {
    Vec2 scale{box.width / document.ViewWidth, box.height / document.ViewHeight};
    if (rule != "none")
        scale.X = scale.Y = rule.ends_with("slice") ? std::max(scale.X, scale.Y) : std::min(scale.X, scale.Y);
    const double across = rule.contains("xMin") ? 0 : rule.contains("xMax") ? 1 : 0.5;
    const double down = rule.contains("YMin") ? 0 : rule.contains("YMax") ? 1 : 0.5;
    return {.A = scale.X,
            .D = scale.Y,
            .E = box.x + (box.width - document.ViewWidth * scale.X) * across - document.ViewX * scale.X,
            .F = box.y + (box.height - document.ViewHeight * scale.Y) * down - document.ViewY * scale.Y};
}

engine::Colour ColourOf(uint32_t rgba) { return Tinted(Rgba::Of(rgba), engine::Colour::White(), 1); }

}  // namespace VYRGames::Scripting::Ui
