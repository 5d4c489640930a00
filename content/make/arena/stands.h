#pragma once

#include <span>

#include "content/make/parts/builder.h"

namespace game::make {

// Where a stand begins, ends, or has an aisle.
struct Station {
    Vec3 foot;     // the foot of the front wall
    Vec3 inwards;  // the direction in which the people look
    Vec3 At(float back, float up) const { return foot - inwards * back + Vec3::Up() * up; }
};

// Rows of seats on steps, with spectators. The stations follow each other from left to right, as seen from the arena.
struct Stand {
    std::span<const Station> stations;
    int rows = 10, upperRows = 0;  // of the lower and the upper tier; an upper tier has a roof
    Colour first, second;          // colours of the roof, the rails and the flags
    int seed = 1;
};
float StandDepth(int rows, int upperRows);  // metres from the front wall to the back
void BuildStand(const Stand&, Builder& steps, Builder& crowd);

// A sponsor's board, which reads from `left` to `right`: these are its lower corners. `chance`, 0 to 1, picks the sponsor.
void BuildBoard(Vec3 left, Vec3 right, float height, float chance, Builder&);

// A flag on a pole, which moves in the wind.
void BuildFlag(Vec3 foot, float height, Colour, Builder&);

}  // namespace game::make
