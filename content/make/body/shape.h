#pragma once

#include <vector>

#include "engine/assets/node.h"
#include "engine/core/maths.h"
#include "engine/core/shapes.h"

// The shape of a truck's body, as distances: solids that flow into each other, and what is cut out of them.
namespace game::make {

using engine::Node;
using engine::Vec2;
using engine::Vec3;

using Outline = std::vector<Vec2>;             // a closed line
float DistanceTo(const Outline&, Vec2 point);  // negative inside

// One solid of the body. Each stands on both sides of the truck.
struct Solid {
    enum class Kind {
        Block,  // an endless box, cut to its outlines
        Ball,
        Box,
        Horn,  // the hull around two balls of different sizes
    };
    enum class Use {
        Add,
        Cut,     // away, with nothing behind: wheel arches
        Hollow,  // away, and one sees its walls: the bed of a pickup
        Window,  // away, and glass instead
    };

    Kind kind = Kind::Block;
    Use use = Use::Add;
    // Outlines of a block, seen from the side (points are z,y), from above (z,x) and from the front (x,y)
    Outline side{}, top{}, front{};
    float round = 0.06f;  // radius of the edges where outlines meet
    float blend = 0.03f;  // how smoothly it blends into the solids before it
    Vec3 from{}, to{};    // centre and half size; or the centres of both balls
    float fromRadius = 0, toRadius = 0;

    float Distance(Vec3) const;
};

class Shape {
public:
    // Reads the lines `block`, `ball`, `box` and `horn`, and ignores all others.
    static void Read(const Node& line, std::vector<Solid>& into);

    explicit Shape(std::vector<Solid>);

    float Skin(Vec3) const;     // distance to the outer surface, without any cuts
    float Body(Vec3) const;     // distance to what is left after the cuts
    float Glass(Vec3) const;    // distance to the solid from which panes are cut, and which fills the cab
    float Windows(Vec3) const;  // distance to the window openings; infinite: there are none
    bool OnPane(Vec3) const;    // a point of the glass lies on its outer side

    // Which kind of solid made the surface at this point. Skin counts as Add.
    Solid::Use MadeBy(Vec3) const;
    Vec3 Normal(Vec3) const;                        // direction in which the skin faces there
    float Openness(Vec3 point, Vec3 normal) const;  // 0 in a crease to 1: how much light from all around gets there

    engine::Bounds Box() const;  // the box around the shape, with some space to spare

private:
    float Cuts(Vec3, float skin, Solid::Use&) const;
    bool IsOpened(const Solid& window, Vec3, float skin) const;

    std::vector<Solid> added_, taken_;
};

}  // namespace game::make
