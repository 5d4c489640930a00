#pragma once

#include <span>
#include <string>
#include <vector>

#include "content/make/body/shape.h"
#include "engine/core/colour.h"
#include "engine/scene/mesh.h"

namespace game::make {

using engine::Colour;

// Puts plain solids together into one mesh, for all that is made in a workshop. Each goes where `place` says, in the
// colour set last; the colour's alpha is its gloss.
class Builder {
public:
    engine::Mat4 place;
    Colour colour{0.6f, 0.6f, 0.62f, 0.6f};
    float foot = -engine::kInfinity;  // metres: what stands on the ground there gets darker towards it
    int zone = 0;  // number of the player's colour that replaces this one, see Truck/Chassis.shader; 0: none

    void Box(Vec3 centre, Vec3 half, float bevel = 0);
    void Ball(Vec3 centre, Vec3 radii, int sides = 12);
    // Closed at both ends, and at the far one `taper` times as thick: 0 makes a horn. Sides 0: as many as its size needs.
    // If it is open, one looks into its far end, as into an exhaust.
    void Tube(std::span<const Vec3> path, float radius, int sides = 0, float taper = 1, bool open = false);
    // A profile of points along,radius goes round the z axis. Edges sharper than 35° stay sharp.
    void Turn(std::span<const Vec2> profile, int sides = 0);
    void Coil(float length, float radius, float wire, float turns);  // along z
    void Plate(const Outline&, float thickness);                     // in the plane of x and y, to both sides of it

    // For solids of other kinds: add the corners first, then triangles between them.
    uint32_t Corner(Vec3 point, Vec3 normal, Vec2 uv = {});
    void Triangle(uint32_t a, uint32_t b, uint32_t c);  // clockwise
    void Quad(uint32_t a, uint32_t b, uint32_t c, uint32_t d) { Triangle(a, b, c), Triangle(a, c, d); }
    void Face(Vec3 a, Vec3 b, Vec3 c, Vec3 d);  // flat, with corners of its own

    // What follows is drawn with another material. Parts without triangles vanish.
    void BeginPart(std::string material);
    const std::string& Material() const { return materials_.back(); }

    struct Made {
        engine::MeshData mesh;
        std::vector<std::string> materials;  // one for each part of the mesh
    };
    Made Finish() &&;
    Made FinishWithZones() &&;  // the zones are stored in y of the second texture coordinates

private:
    void Mouth(Vec3 middle, Vec3 out, uint32_t ring, int sides);

    engine::MeshData mesh_;
    std::vector<std::string> materials_{""};
    std::vector<int> begins_{0}, zones_;
    bool textured_ = false;
};

// Rounds the corners of a path: each is replaced by a bend of this radius.
std::vector<Vec3> Bent(std::span<const Vec3> path, float radius);

}  // namespace game::make
