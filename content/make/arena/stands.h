#pragma once

#include "content/make/parts/builder.h"

namespace game::make {

// Seats on steps, and who sits there. They look along z; the lowest step begins at the origin.
struct Stand {
    float length = 60;  // along x
    int rows = 10;
    bool roofed = false;
    int seed = 1;
};
void BuildStand(const Stand&, Builder& steps, Builder& crowd);

}  // namespace game::make
