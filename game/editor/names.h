#pragma once

#include "game/framework/names.h"

// What the level editor offers is known to the whole game by its short names: UndoManager, Selection, AssetProxy.
namespace VYRGames::RuntimeEditor {
namespace Undo {}
namespace UndoOperations {}
namespace ObjectTrees {}

using namespace VYRFramework;
using namespace Undo;
using namespace UndoOperations;
using namespace ObjectTrees;
}  // namespace VYRGames::RuntimeEditor

namespace game {
using namespace VYRGames::RuntimeEditor;
}
