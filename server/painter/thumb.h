#pragma once

#include "server/painter/job.h"

namespace game::painter {

// What lists show of a picture: paint on its truck, a flag's front, and anything else as it is.
engine::Image ThumbOf(const Job&, const engine::Image& picture);

}  // namespace game::painter
