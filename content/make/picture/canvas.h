#pragma once

#include <functional>
#include <vector>

#include "engine/assets/node.h"
#include "engine/core/colour.h"
#include "engine/render/image.h"
#include "engine/scene/mesh.h"

namespace game::make {

using engine::Colour;
using engine::Node;
using engine::Vec2;

// A picture that is still wet. Places run from 0,0 in the lower left to 1,1.
class Canvas {
public:
    Canvas(int width, int height) : width(width), height(height), pixels(std::size_t(width) * height) {}

    const int width, height;
    std::vector<Colour> pixels;  // the lowest row first

    Colour& At(int x, int y) { return pixels[std::size_t(y) * width + x]; }
    // All pixels, side by side on all cores.
    void ForAll(const std::function<void(Vec2 place, Colour&)>&);
    // Lays a colour over what lies within `distance` < 0, in pixels.
    void Draw(Colour, const std::function<float(Vec2 pixel)>& distance);

    engine::Image Finish() const;
};

// Lays one line of a recipe onto the canvas. False: it knows no such line.
//     fill #7a5a3a height=1                                a colour; the alpha is height, or opacity
//     noise #5a4028 waves=8 share=0.5 soft=0.2 layers=4    patches; share: how much they cover; lift=0.1: higher
//     grain 0.2 waves=64                                   lighter and darker, higher and lower
//     pebbles #b9a78f #6e5f50 across=24 share=0.6          round stones
//     blades #5f8a2c #2f4a16 count=9000 length=0.05        grass
//     cracks #2a1c12 across=7 width=0.01                   dried mud
//     treads 4 width=0.13 depth=0.3                        tracks of big tyres
//     planks 6 #3a2a1a                                     boards, upright
//     bricks 5 #b8afa2 rows=10 shift=0.5 width=0.035       with joints of this colour; without a shift they are tiles
//     motif dots #f4f4f4 across=6                          or stripes, checks, spots
//     studs 10 0.2                                         a plate with a tread pattern
//     print 4                                              what a tyre with so many lugs leaves, for strips of marks
//     puff #ffffff waves=5                                 a cloud of dust
bool LayGround(const Node& line, Canvas&);
//     box 0.5,0.5 0.3,0.2 #ff0000 round=0.05 width=0.01    shapes; with a width only their outline
//     circle 0.5,0.5 0.3 #ff0000     line 0,0 1,1 0.5,0 #ff0000 width=0.02
//     path "M3 12h18M12 3v18" #ffffff width=2              on a field of 24 by 24, y down, as icons are drawn
//     shape "M3 3H21L12 21Z" #ffffff                       the same, filled
//     text 0.5,0.5 0.3 "BIG AIR" #ffffff                   its middle, its height
//     fade #000000 from=0,0 to=0,1                         from nothing to the colour
//     veil #000000 from=0,0 to=0,1                         in place of all: from clear to that colour
//     checks 8 #ffffff #000000
bool LayShape(const Node& line, Canvas&);
//     plate #e8641b cut=20 bevel=5 lip=12 worn=0.4 rivets=16 inset=4,4,4,4    painted metal, corners cut off. Also:
//         sunk=true, and rim=4 glow=#ffc83d for a lit edge
bool LayPlate(const Node& line, Canvas&);
//     people 24 frames=10 idle=7                           a strip of spectators for each frame, the first one lowest
bool LayCrowd(const Node& line, Canvas&);
//     portrait Upgrades/engine_3 from=145,22 margin=0.06     a part as it looks: turned, and seen from above; degrees
bool LayPortrait(const Node& line, Canvas&);
engine::Mat4 SeenFrom(Vec2 degrees);  // turns a mesh so that PaintPortrait shows it from this direction
void PaintPortrait(const engine::MeshData&, float margin, Canvas&);  // as seen along z

}  // namespace game::make
