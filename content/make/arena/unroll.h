#pragma once

#include <vector>

#include "content/make/arena/terrain.h"

namespace game::make {

// Where pictures lie on the ground. Laid down from above they would be stretched on steep slopes, so slopes push away what
// lies around them, and it gives way a little.
class Unrolled {
public:
    explicit Unrolled(const Terrain&);

    Vec2 At(int x, int z) const;  // where a point of the terrain's grid lies on the ground's pictures, in metres

private:
    const Terrain& t_;
    int left_, near_, width_, depth_;  // the part of the grid where slopes push the pictures aside
    std::vector<Vec2> moved_;
};

}  // namespace game::make
