#include "game/scripting/host/vector/shape_geometry.h"

#include <algorithm>

#include "engine/ui/contains.h"
#include "game/scripting/host/vector/path_builder.h"

namespace game::ShapeGeometry {
namespace {

using PathBuilder::OnDial;

double Within(std::optional<double> given, double absent, double least, double most) {
    return std::clamp(given.value_or(absent), least, most);
}

// Draws into a box whose upper left is the origin, and which points right.
struct Figure {
    Outline& to;
    const ShapeAttributes& given;
    Vec2d size;
    Vec2d radii = size / 2, centre = radii;
    double least = std::min(size.x, size.y);
    double start = given.startAngle.value_or(-135), sweep = given.endAngle.value_or(135) - start;

    void Corners(std::initializer_list<Vec2d> corners) const {
        for (const Vec2d corner : corners) Corner(corner);
        to.push_back(PathCommand::Close());
    }
    void Corner(Vec2d at) const { to.push_back(to.empty() ? PathCommand::MoveTo(at) : PathCommand::LineTo(at)); }
    void Box(double radius) const { PathBuilder::RoundedRect(to, {}, size, {radius, radius}); }
    double Thickness(double share) const { return Within(given.thickness, least * share, 0, least / 2); }
    Vec2d Inside(double thickness) const { return radii - Vec2d{thickness, thickness}; }

    void Ring() const {
        PathBuilder::Ellipse(to, centre, radii);
        if (const double t = Thickness(0.2); t < least / 2) PathBuilder::Ellipse(to, centre, Inside(t), true);
    }

    void Polygon(bool isStar) const {
        const int count = int(Within(given.points, isStar ? 5 : 6, 3, 64)) * (isStar ? 2 : 1);
        for (int k = 0; k < count; k++) {
            const double reach = isStar && k % 2 ? Within(given.innerRadius, 0.5, 0, 1) : 1;
            Corner(centre + OnDial(radii * reach, given.startAngle.value_or(0) + k * 360. / count));
        }
        to.push_back(PathCommand::Close());
    }

    void Arc() const {
        const double t = Thickness(0.2), shown = std::clamp(sweep * Within(given.value, 1, 0, 1), -360., 360.);
        if (std::abs(shown) < 1e-9 || t <= 0) return;
        PathBuilder::AngleArc(to, centre, radii, start, start + shown, true);
        if (t < least / 2) PathBuilder::AngleArc(to, centre, Inside(t), start + shown, start, false);
        else Corner(centre);
        to.push_back(PathCommand::Close());
    }

    void Ticks() const {
        const int count = int(Within(given.points, 9, 1, 361));
        const double t = Thickness(0.1), all = std::clamp(sweep, -360., 360.);
        const double step = count == 1 ? 0 : all / (std::abs(all) >= 360 ? count : count - 1);
        for (int k = 0; k < count && t > 0; k++) {
            to.push_back(PathCommand::MoveTo(centre + OnDial(radii, start + k * step)));
            to.push_back(PathCommand::LineTo(centre + OnDial(Inside(t), start + k * step)));
        }
    }

    void Needle() const {
        const double half = Thickness(0.08) / 2;
        if (half <= 0) return;
        const Vec2d reach = OnDial(radii, start + sweep * Within(given.value, 0, 0, 1));
        const double length = reach.Length();
        const Vec2d way = reach / length, side = way.Normal() * half;
        const Vec2d tip = centre + reach, tail = centre - way * std::min(0.2 * length, length - half);
        Corners({tip + side * 0.25, centre + side, tail + side * 0.6, tail - side * 0.6, centre - side, tip - side * 0.25});
    }

    void Arrow() const {
        const auto [l, b] = size;
        const double shaft = Within(given.thickness, b * 0.4, 0, b), neck = l - std::min(l / 2, b);
        const double top = (b - shaft) / 2, bottom = (b + shaft) / 2;
        Corners({{0, top}, {neck, top}, {neck, 0}, {l, b / 2}, {neck, b}, {neck, bottom}, {0, bottom}});
    }

    void Chevron() const {
        const auto [l, b] = size;
        const double t = Within(given.thickness, l * 0.4, 0, l);
        Corners({{0, 0}, {t, 0}, {l, b / 2}, {t, b}, {0, b}, {l - t, b / 2}});
    }

    void SpeechBubble() const {
        const auto [l, b] = size;
        const double body = l - 0.25 * least,
                     r = Within(given.cornerRadius, 0.2 * std::min(body, b), 0, std::min(body, b) / 2);
        const Vec2d tail[] = {{body, b / 2}, {l, b}, {body, b - r}};
        PathBuilder::RoundedRect(to, {}, {body, b}, {r, r}, tail);
    }

    void Draw(std::string_view kind) const {
        if (kind == "rect") Box(0);
        else if (kind == "rounded-rect") Box(Within(given.cornerRadius, 8, 0, least / 2));
        else if (kind == "pill") Box(least / 2);
        else if (kind == "ellipse") PathBuilder::Ellipse(to, centre, radii);
        else if (kind == "line") Corner({0, centre.y}), Corner({size.x, centre.y});
        else if (kind == "triangle") Corners({{0, 0}, {size.x, centre.y}, {0, size.y}});
        else if (kind == "polygon" || kind == "star") Polygon(kind == "star");
        else if (kind == "ring") Ring();
        else if (kind == "arc") Arc();
        else if (kind == "ticks") Ticks();
        else if (kind == "needle") Needle();
        else if (kind == "arrow") Arrow();
        else if (kind == "chevron") Chevron();
        else if (kind == "speech-bubble") SpeechBubble();
    }
};

std::string_view DirectionOf(std::string_view kind, std::string_view given) {
    constexpr std::pair<std::string_view, std::string_view> kDirected[] = {
        {"line", "right"}, {"arrow", "right"}, {"chevron", "right"}, {"triangle", "up"}, {"speech-bubble", "down"}};
    for (const auto& [directed, usual] : kDirected)
        if (kind == directed) return engine::ui::Contains(Directions, given) ? given : usual;
    return "right";
}

}  // namespace

void Build(ShapeOutline& outline, std::string_view kind, const ShapeAttributes& given, double width, double height) {
    outline.commands.clear();
    outline.evenOdd = kind == "ring";
    outline.filled = kind != "line" && kind != "ticks";
    const double inset = kind == "line" ? 0 : std::max(0., given.strokeWidth.value_or(0)) / 2;
    const double w = width - 2 * inset, h = height - 2 * inset;
    if (!(w > 0 && h > 0)) return;

    const std::string_view direction = DirectionOf(kind, given.direction);
    Figure{outline.commands, given, direction == "up" || direction == "down" ? Vec2d{h, w} : Vec2d{w, h}}.Draw(kind);
    const Affine intoBox = direction == "left"   ? Affine{-1, 0, 0, 1, inset + w, inset}
                           : direction == "down" ? Affine{0, 1, -1, 0, inset + w, inset}
                           : direction == "up"   ? Affine{0, -1, 1, 0, inset, inset + h}
                                                 : Affine{1, 0, 0, 1, inset, inset};
    for (PathCommand& command : outline.commands) command = command.Transformed(intoBox);
}

}  // namespace game::ShapeGeometry
