#pragma once

#include "server/painter/job.h"

namespace game::painter {

engine::Image PaintFlag(const Job&);    // its front above its back
engine::Image PaintSign(const Job&);    // a board beside a track
engine::Image PaintLogo(const Job&);    // cut out
engine::Image PaintPoster(const Job&);  // shows the truck of the reference picture
engine::Image PaintTyres(const Job&);
engine::Image PaintTexture(const Job&);  // it repeats without a seam

}  // namespace game::painter
