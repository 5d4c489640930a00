#pragma once

#include "server/painter/job.h"

namespace game::painter {

// The paint of a truck, laid out like its texture. Opacity is gloss.
engine::Image PaintLivery(const Job&);

}  // namespace game::painter
