#pragma once

#include <span>

#include "engine/core/task.h"
#include "game/editor/scopes/world_record.h"

// Finds what this player has changed in the scene of a world, to be sent to the others, and shows what they have changed.
// Objects that came with the world's level or the editor's scene only count once somebody has changed them.
namespace game::BuildSceneScopes {

// True while the player builds: whatever looks different from when it was last sent or received is then their change. While
// they drive, trucks knock things about, and such changes are never sent.
inline bool isBuilding = false;

void NumberLevel(SavedEntityCollection&);  // gives the level's objects their numbers, before they are loaded
WorldTrees MarkLoadedAsBaseContent();      // call it before anything of the world is shown. Gives what came with the level

WorldTrees OfScene();  // what came with the scene itself, as it stood then

// Gives what this player has changed since the last call. Trees that were deleted come without objects.
WorldTrees TakeLocalChanges();
WorldTrees TakeChangesOf(const std::set<ObjectId>&);  // only looks at these objects, so it is quick in large worlds

engine::Task<> Show(WorldTrees);  // shows these trees, except those that this player is changing now
// Trees that Show has left out since the last call. Show them again, since the player may have undone the change
std::set<TreeId> TakePassedOver();
bool HasPassedOver();

// The object's position now, or if it was deleted, when the level was loaded
std::optional<engine::Vec3> WhereIs(const std::string& predefinedObjectId);

}  // namespace game::BuildSceneScopes
