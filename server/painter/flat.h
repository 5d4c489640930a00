#pragma once

#include "server/painter/job.h"

namespace game::painter {

engine::Image PaintFlag(const Job&);    // the front is in the upper half, the back in the lower half
engine::Image PaintSign(const Job&);    // a sign that stands beside a track
engine::Image PaintLogo(const Job&);    // cut out in the form of a badge
engine::Image PaintPoster(const Job&);  // shows the truck of the reference picture
engine::Image PaintTyres(const Job&);
engine::Image PaintTexture(const Job&);  // can be repeated without visible seams

}  // namespace game::painter
