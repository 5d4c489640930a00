#pragma once

#include "engine/core/path.h"

namespace game::painter {

engine::Path Here();  // the folder of this program's own files

}  // namespace game::painter
