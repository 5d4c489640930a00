#pragma once

#include "content/make/arena/site.h"

namespace game::make {

// What is seen beyond the barriers, by the lines of the theme. Props are parts of Levels/Props; each gets one of the
// line's colours as its paint "tint". Bearings are degrees from the north; `out` is metres from the barriers.
//     grove tree 80 #3f5a22 #6a7a2a size=1,1.8 out=20,110    so many, in groups; square=true: in ranks, as in a town
//     landmark barn 60 #a82a1a out=40 size=1.5 above=0       at a bearing. It looks at the arena, unless it has a `turn`
//     horizon 130 #4a6a4a #f0f4fa line=0.6 flat=0.4          mountains so high, the second colour above the line; cut off
void BuildScenery(Site&);

}  // namespace game::make
