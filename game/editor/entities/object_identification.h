#pragma once

#include <cstdint>

#include "engine/scene/scene_object.h"

namespace game {

using ObjectId = uint64_t;  // 0: no object

// Ids that outlive scene objects: when undo makes a deleted object anew, that one takes the old id. They are not saved.
// An object that is destroyed is an InvalidOperation.
namespace ObjectIdentification {

ObjectId GetIdentifier(const engine::SceneObject&);           // gives it one if it has none
ObjectId GetIdentifierOrDefault(const engine::SceneObject&);  // 0 then
void SetIdentifier(const engine::SceneObject&, ObjectId);     // whoever had it loses it

void BeginSharing();  // from here on new ids differ from those that any other game gives, and are positive as int64_t

engine::SceneObject* TryFind(ObjectId);  // nullptr: nobody alive has it

}  // namespace ObjectIdentification
}  // namespace game
