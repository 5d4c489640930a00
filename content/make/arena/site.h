#pragma once

#include <map>
#include <string>

#include "content/make/arena/terrain.h"
#include "content/make/arena/theme.h"
#include "content/make/parts/parts.h"
#include "content/make/recipe.h"

namespace game::make {

inline const std::string kProps = "Assets/Scenes/Levels/Props/";

inline float Heading(Vec2 forward) { return std::atan2(forward.x, forward.y) / engine::kRadians; }

// An arena while it is built: the ground that all stands on, and the scene and the files so far.
struct Site {
    std::string path;
    int seed;
    const Theme& theme;
    const Terrain& terrain;
    Palette palette;       // with the arena's own colours, "first" and "second"
    float floodlight = 0;  // how brightly the arena's towers shine at this hour
    std::string scene = {};
    MadeFiles files = {};

    Vec3 On(Vec2 at, float above = 0) const { return {at.x, terrain.Height(at) + above, at.y}; }

    // Builds a part of Levels/Props into a mesh that holds many.
    void Put(const std::string& prop, Vec3 at, float heading, Builder& into, Vec3 size = Vec3::One());

    // Makes a file of the mesh, and gives the lines of an object that draws it. `material`: for all that
    // names none. `level`: how far the lines are indented.
    std::string Drawn(const std::string& name, Builder&&, const std::string& material, int level = 0);

    std::map<std::string, Node> props = {};  // recipes of props that were read already
};

}  // namespace game::make
