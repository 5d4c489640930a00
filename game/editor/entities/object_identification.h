#pragma once

#include <cstdint>

#include "engine/scene/scene_object.h"

namespace game {

using ObjectId = uint64_t;  // 0: no object

// Ids that outlive scene objects: when undo makes a deleted object anew, that one takes the old id. They are not saved.
// An object that is destroyed is an InvalidOperation.
namespace ObjectIdentification {

ObjectId GetIdentifier(const engine::SceneObject&);           // an object without an id gets one
ObjectId GetIdentifierOrDefault(const engine::SceneObject&);  // 0: the object has no id
void SetIdentifier(const engine::SceneObject&, ObjectId);     // another object that had this id loses it

void BeginSharing();  // after this, new ids are positive and differ from those of all other games

engine::SceneObject* TryFind(ObjectId);  // nullptr: no living object has it

}  // namespace ObjectIdentification
}  // namespace game
