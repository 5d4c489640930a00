#pragma once

#include <map>
#include <string>

#include "content/make/parts/builder.h"
#include "engine/assets/node.h"

namespace game::make {

// Colours that a recipe only names, as in `paint frame`. Whoever uses the recipe chooses them.
using Palette = std::map<std::string, Colour, std::less<>>;

// Builds what the lines say. Lengths in metres, turns in degrees; named values may be left out.
//     paint #c0c4c8 gloss=0.8                      for what follows in this block; or a name of the palette
//     paint #c0c4c8 zone=2                         the player may choose another: see Truck/Chassis.shader
//     material Chassis/glass                       likewise
//     box 0,0.2,0 0.5,0.1,0.3 bevel=0.02           centre, half size
//     ball 0,0.2,0 0.1,0.1,0.1                     centre, radii
//     tube 0,0,0 0,1,0 0,1,1 radius=0.05 bend=0.2 taper=0  along points; 0 ends in a point. open=1: a pipe
//     turn 0,0.1 0.2,0.1 at=0,0,0 to=0,1,0         a profile of points along,radius around an axis
//     coil 0,0,0 0,0.5,0 radius=0.1 wire=0.012 turns=8
//     plate 0,0 1,0 0,1 thick=0.01 at= turn=       an outline, in the plane of x and y
//     tyre radius=0.84 width=1.06 lugs= sweep= depth=   rim radius=0.4 width=1
//     picture 0,1,0 2,1 part=0,0,1,1               a flat picture that looks along z: middle, size, and what it shows
//     sheet 0,0,0 1,0,0 0,1,0 columns=8 rows=6     cloth with a picture: its lower left corner, and its two edges from there
//     use Chassis/shock                            the lines of another .part
// And those that hold others:
//     at 0,1,0 turn=0,90,0 size=1,1,1   mirror (also at -x)   row 5 step=0,0,0.2   ring 8 axis=0,0,1
void BuildParts(const std::vector<Node>& lines, Builder&, const Palette& = {});

// Wheels turn around y, and their outer side faces y.
struct Tyre {
    float radius = 0.84f, width = 1.06f;
    int lugs = 17;          // lugs on each side of the tread
    float sweep = 0.42f;    // radians by which a lug runs back from the middle to the shoulder
    float depth = 1;        // of the tread, as a share of the usual one
    bool reversed = false;  // its tread pushes the other way
};
void BuildTyre(const Tyre&, Builder&);

// A tank's track, around two wheels that stand at z = base and -base.
struct Belt {
    float radius = 0.84f, width = 1.06f, base = 1.72f;
};
void BuildBelt(const Belt&, Builder&);

struct Rim {
    float radius = 0.4f, width = 1;
};
void BuildRim(const Rim&, Builder&, const Palette&);

}  // namespace game::make
