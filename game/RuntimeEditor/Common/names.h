#pragma once

#include "game/OnlineLevelStore/names.h"
#include "game/RuntimeEditor/package_runtime_editor/names.h"

// The game's side of the level editor and the rest of the game know each other by their short names.
namespace KRB::RuntimeEditor {
using namespace game;
}
namespace game {
using namespace KRB::RuntimeEditor;
}
