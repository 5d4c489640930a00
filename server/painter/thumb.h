#pragma once

#include "server/painter/job.h"

namespace game::painter {

// The preview picture for lists: for paint, a truck that wears it; for a flag, its front; for tyres, their outer wall; for
// anything else, the picture itself.
engine::Image ThumbOf(const Job&, const engine::Image& picture);

}  // namespace game::painter
