#pragma once

#include <vector>

#include "content/make/parts/builder.h"
#include "engine/assets/node.h"

namespace game::make {

using engine::Node;

// The colours that parts name `tint` and `tint2`, which a level's maker may change.
struct Tints {
    Colour first = Colour::White(), second = Colour::White();
};

// Adds the lines of a prop's shape: those of parts/parts.h, and of courses.h.
void BuildShape(const std::vector<Node>& lines, const Tints&, Builder&);

// Makes a mesh of these lines. Parts that can be tinted are white, and the second texture coordinates say so: x for the
// first tint, y for the second.
Builder::Made MakeShape(const std::vector<Node>& lines);

}  // namespace game::make
