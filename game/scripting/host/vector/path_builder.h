#pragma once

#include "game/scripting/host/vector/svg_syntax.h"

// Adds lines and cubic curves to an outline. Closed figures run clockwise on the screen.
namespace VYRGames::Scripting::Ui::PathBuilder {

constexpr double Kappa = 0.5522847498307936;  // how far the control points of a quarter circle of radius 1 lie out

// `extra` points lie on the way down the right side, and count from the corner.
void RoundedRect(Outline&, Vec2 corner, Vec2 size, Vec2 radii, std::span<const Vec2> extra = {});
void Ellipse(Outline&, Vec2 centre, Vec2 radii, bool reverse = false);
void SvgArc(Outline&, Vec2 from, Vec2 radii, double degrees, bool largeArc, bool sweep, Vec2 to);
void Segments(Outline&, std::span<const PathSegment>);

// Degrees, clockwise from 12 o'clock.
Vec2 OnDial(Vec2 radii, double angle);
void AngleArc(Outline&, Vec2 centre, Vec2 radii, double from, double to, bool startWithMove);

}  // namespace VYRGames::Scripting::Ui::PathBuilder
