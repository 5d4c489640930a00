#pragma once

#include <string>
#include <vector>

#include "engine/assets/node.h"

namespace game::make {

using engine::Node;

// What kind of place an arena is: a `.theme` of Levels/Themes. A level may add lines of the same kinds to it.
//     theme
//       floor grass dirt gravel              pictures of content/Ground: below, where it is driven on, on edges
//       land grass grass gravel hills=13     the same around the arena; metres. sea=true: water in the south
//       stands 2 rows=9                      sides that have some, the long ones first. 4: a closed bowl
//       stands 4 rows=14 upper=12            with a second tier and a roof on the long sides
//       grove tree 80 size=1,1.8             what stands around: see scenery.h
struct Theme {
    std::string floor[3], land[3];
    float hills = 0;
    bool sea = false;
    int stands = 0, rows = 0, upperRows = 0;
    std::vector<Node> scenery;

    explicit Theme(const std::string& name);  // throws FileError
    bool Take(const Node& line);              // false: it is none of a theme's lines
};

}  // namespace game::make
