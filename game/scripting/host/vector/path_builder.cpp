#include "game/scripting/host/vector/path_builder.h"

#include <algorithm>

namespace game::PathBuilder {
namespace {

constexpr double kHalfTurn = std::numbers::pi;

// A piece of the unit circle, as `ellipse` maps it, in curves of at most a quarter turn.
void ArcPieces(Outline& to, const Affine& ellipse, double start, double sweep) {
    const double quarters = std::ceil(std::abs(sweep) / (kHalfTurn / 2) - 1e-9);
    const int count = quarters > 1 ? int(std::min(quarters, 4.)) : 1;
    const double step = sweep / count, reach = 4. / 3 * std::tan(step / 4);
    for (int i = 0; i < count; i++) {
        const double from = start + i * step;
        const Vec2d a{std::cos(from), std::sin(from)}, b{std::cos(from + step), std::sin(from + step)};
        to.push_back(PathCommand::CubicTo(a + a.Normal() * reach, b - b.Normal() * reach, b).Transformed(ellipse));
    }
}

}  // namespace

void RoundedRect(Outline& to, Vec2d corner, Vec2d size, Vec2d radii, std::span<const Vec2d> extra) {
    const bool round = std::min(radii.x, radii.y) > 0;
    const auto [rx, ry] = round ? radii : Vec2d();
    const auto [x, y] = corner;
    const auto [r, b] = corner + size;
    const double kx = rx * Kappa, ky = ry * Kappa;
    to.push_back(PathCommand::MoveTo({x + rx, y}));
    to.push_back(PathCommand::LineTo({r - rx, y}));
    if (round) to.push_back(PathCommand::CubicTo({r - rx + kx, y}, {r, y + ry - ky}, {r, y + ry}));
    for (const Vec2d point : extra) to.push_back(PathCommand::LineTo(corner + point));
    to.push_back(PathCommand::LineTo({r, b - ry}));
    if (round) to.push_back(PathCommand::CubicTo({r, b - ry + ky}, {r - rx + kx, b}, {r - rx, b}));
    to.push_back(PathCommand::LineTo({x + rx, b}));
    if (round) to.push_back(PathCommand::CubicTo({x + rx - kx, b}, {x, b - ry + ky}, {x, b - ry}));
    to.push_back(PathCommand::LineTo({x, y + ry}));
    if (round) to.push_back(PathCommand::CubicTo({x, y + ry - ky}, {x + rx - kx, y}, {x + rx, y}));
    to.push_back(PathCommand::Close());
}

void Ellipse(Outline& to, Vec2d centre, Vec2d radii, bool reverse) {
    Vec2d from{radii.x, 0}, next{0, reverse ? -radii.y : radii.y};
    to.push_back(PathCommand::MoveTo(centre + from));
    for (int quarter = 0; quarter < 4; quarter++) {
        to.push_back(PathCommand::CubicTo(centre + from + next * Kappa, centre + next + from * Kappa, centre + next));
        from = from * -1;
        std::swap(from, next);
    }
    to.push_back(PathCommand::Close());
}

// Finds the centre of an arc from its ends, as in the implementation notes of the SVG standard.
void SvgArc(Outline& to, Vec2d from, Vec2d radii, double degrees, bool largeArc, bool sweep, Vec2d end) {
    if (from == end) return;
    if (radii.x == 0 || radii.y == 0) return to.push_back(PathCommand::LineTo(end));
    const double cos = std::cos(degrees * kRadiansPerDegree), sin = std::sin(degrees * kRadiansPerDegree);
    const Vec2d half = Affine{cos, -sin, sin, cos}.Point((from - end) / 2);
    radii = {std::abs(radii.x), std::abs(radii.y)};
    radii = radii * std::max(Vec2d{half.x / radii.x, half.y / radii.y}.Length(), 1.);

    // From here on the ellipse is the unit circle, and the middle of the chord is the origin.
    const Vec2d start{half.x / radii.x, half.y / radii.y};
    const Vec2d centre = start.Normal() * (std::sqrt(std::max(0., 1 / start.Dot(start) - 1)) * (largeArc == sweep ? 1 : -1));
    const Vec2d u = start - centre, v = start * -1 - centre;
    double turn = std::atan2(u.Cross(v), u.Dot(v));
    if (!sweep && turn > 0) turn -= 2 * kHalfTurn;
    if (sweep && turn < 0) turn += 2 * kHalfTurn;

    const Vec2d middle = (from + end) / 2;
    const Affine ellipse{radii.x * cos, radii.x * sin, -radii.y * sin, radii.y * cos, middle.x, middle.y};
    ArcPieces(to, ellipse.Times({.e = centre.x, .f = centre.y}), std::atan2(u.y, u.x), turn);
    to.back().x = end.x, to.back().y = end.y;
}

void Segments(Outline& to, std::span<const PathSegment> segments) {
    Vec2d pen, start, control;  // the control point that a smooth curve mirrors
    char before = 0;
    for (const auto& [command, a] : segments) {
        const bool relative = command >= 'a';
        const char letter = relative ? char(command - 'a' + 'A') : command;
        const Vec2d base = relative ? pen : Vec2d();
        const auto point = [&](std::size_t at) { return base + Vec2d{a[at], a[at + 1]}; };
        const auto mirrored = [&](char curve, char smooth) {
            return before == curve || before == smooth ? pen * 2 - control : pen;
        };
        const Vec2d end = letter == 'Z'   ? start
                          : letter == 'H' ? Vec2d{base.x + a[0], pen.y}
                          : letter == 'V' ? Vec2d{pen.x, base.y + a[0]}
                                          : point(a.size() - 2);
        switch (letter) {
            case 'M': to.push_back(PathCommand::MoveTo(start = end)); break;
            case 'Z': to.push_back(PathCommand::Close()); break;
            case 'A': SvgArc(to, pen, {a[0], a[1]}, a[2], a[3] != 0, a[4] != 0, end); break;
            case 'C':
            case 'S': {
                const Vec2d first = letter == 'C' ? point(0) : mirrored('C', 'S');
                control = point(a.size() - 4);
                to.push_back(PathCommand::CubicTo(first, control, end));
                break;
            }
            case 'Q':
            case 'T':
                control = letter == 'Q' ? point(0) : mirrored('Q', 'T');
                to.push_back(PathCommand::CubicTo(pen + (control - pen) * (2. / 3), end + (control - end) * (2. / 3), end));
                break;
            default: to.push_back(PathCommand::LineTo(end));
        }
        pen = end;
        before = letter;
    }
}

Vec2d OnDial(Vec2d radii, double angle) {
    return {radii.x * std::sin(angle * kRadiansPerDegree), -radii.y * std::cos(angle * kRadiansPerDegree)};
}

void AngleArc(Outline& to, Vec2d centre, Vec2d radii, double from, double end, bool startWithMove) {
    const Vec2d start = centre + OnDial(radii, from);
    to.push_back(startWithMove ? PathCommand::MoveTo(start) : PathCommand::LineTo(start));
    ArcPieces(to, {0, -radii.y, radii.x, 0, centre.x, centre.y}, from * kRadiansPerDegree, (end - from) * kRadiansPerDegree);
}

}  // namespace game::PathBuilder
