#pragma once

#include "game/editor/names.h"
#include "game/online/levels/names.h"

// The game's side of the level editor and the rest of the game know each other by their short names.
namespace KRB::RuntimeEditor {
using namespace game;
}
namespace game {
using namespace KRB::RuntimeEditor;
}
