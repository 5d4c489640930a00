#pragma once

#include "game/editor/entities/dynamic_prop_resetter.h"

namespace game {

class GroupInspectorControl;

// While the team edits a level, it can hide groups by the modes that have them: the testers' board has a switch for each mode.
namespace GamemodeLayerFilter {

inline GamemodeLayer Visible = GamemodeLayer::All;
bool IsVisible(const GroupInspectorControl&);  // always, unless a level is being edited

}  // namespace GamemodeLayerFilter
}  // namespace game
