#pragma once

#include <string>

#include "game/editor/entity_data/pose_data.h"
#include "game/editor/saving/scene_edit_data.h"

// Props repeat their pose in the world as numbers to type, and these count when they are shown.
namespace game {

inline const std::string kTypedPose = TransformData::kDataGuid;  // where among an object's saved data

engine::Vec3 ShownAt(const SavedEntity&, const engine::Mat4& pose);  // `pose`: its own, in the world
// The whole pose, of an object that hangs on one that is shown in the pose `above`.
engine::Mat4 ShownPose(const SavedEntity&, const engine::Mat4& above);
void TypeSizeAgain(SavedEntity&);  // call it once the object hangs on something else, since its size is as seen from there

}  // namespace game
