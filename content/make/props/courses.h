#pragma once

#include "content/make/parts/builder.h"
#include "engine/assets/node.h"

// What trucks drive on. The texture places say where paint lies, between 0 and 1: see Props/Looks/Jump.shader.
namespace game::make {

using engine::Node;

// Heaped earth, with this outline along z. A point is z,y and the form of the way to it: 1 straight, 2 hollow as a
// take-off, 0 rounded at both ends. `paint` is from and to along z; `bank` how far the flanks reach for each metre of height.
//     mound -8,0,1 4,2.4,1.7 7,0,0 width=9 paint=0,3.8 bank=0.9
//     mound 0,4,1 3,4,1 12,0,0 around=true       z is the distance from the middle
void BuildMound(const Node&, Builder&);

// A section, clockwise as seen from behind, drawn along a way. `paint` is from and to across x, then along the way in
// metres. With `legs`, it stands on a trestle every so many metres.
//     ribbon -5,0 5,0 5,-0.3 -5,-0.3 at=0,0,-8 paint=-4,4,6,14 legs=3
//       ahead 4
//       climb 360 radius=11 shift=12       degrees; below 0 it dips. Meanwhile it moves aside
//       bend 90 radius=20                  to the right
void BuildRibbon(const Node&, Builder&);

// Blades of grass on a patch of this size, a triangle each.
//     blades 8,8 count=1500 height=1
void BuildBlades(const Node&, Builder&);

// A sheet in x and y that stands on the ground, of uneven triangles: what glass breaks into, or a flag waves with.
//     pane 6,4 cells=6,5 uneven=0.7
void BuildPane(const Node&, Builder&);

}  // namespace game::make
