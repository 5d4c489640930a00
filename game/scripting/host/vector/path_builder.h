#pragma once

#include "game/scripting/host/vector/svg_syntax.h"

// Adds lines and cubic curves to an outline. Closed figures run clockwise on the screen.
namespace game::PathBuilder {

constexpr double Kappa = 0.5522847498307936;  // how far the control points of a quarter circle of radius 1 lie out

// `extra` points lie on the way down the right side, and count from the corner.
void RoundedRect(Outline&, Vec2d corner, Vec2d size, Vec2d radii, std::span<const Vec2d> extra = {});
void Ellipse(Outline&, Vec2d centre, Vec2d radii, bool reverse = false);
void SvgArc(Outline&, Vec2d from, Vec2d radii, double degrees, bool largeArc, bool sweep, Vec2d to);
void Segments(Outline&, std::span<const PathSegment>);

// Degrees, clockwise from 12 o'clock.
Vec2d OnDial(Vec2d radii, double angle);
void AngleArc(Outline&, Vec2d centre, Vec2d radii, double from, double to, bool startWithMove);

}  // namespace game::PathBuilder
