#pragma once

#include "content/make/parts/parts.h"

namespace game::make {

// The colours that parts may name, as they are unless a truck says otherwise.
Palette StandardPalette();

// Changes them by lines such as `frame #b51212 gloss=0.9`; other lines are left to others.
void ReadPalette(const std::vector<Node>& lines, Palette&);

}  // namespace game::make
