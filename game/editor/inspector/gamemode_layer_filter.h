#pragma once

#include "game/editor/entities/dynamic_prop_resetter.h"

namespace game {

class GroupInspectorControl;

// While the team edits a level, it can hide groups by the modes that have them: the testers' board has a switch for each mode.
namespace GamemodeLayerFilter {

void Show(GamemodeLayer);  // groups of any of these modes. All are shown again once the editor closes
bool IsVisible(const GroupInspectorControl&);

}  // namespace GamemodeLayerFilter
}  // namespace game
