#pragma once

#include <span>

#include "engine/core/task.h"
#include "game/editor/scopes/world_record.h"

// The scene as players build it in a world: what differs from it goes out, what comes in takes its place there. What the
// world's level and the editor's scene brought along is part of that once somebody changes it.
namespace game::BuildSceneScopes {

// The player is building: what looks different from when it was last sent or received is their change. While they drive, it
// is what trucks have knocked about, and nobody else's business.
inline bool isBuilding = false;

void NumberLevel(SavedEntityCollection&);  // gives the level's objects their numbers, before they are loaded
WorldTrees MarkLoadedAsBaseContent();      // before anything of the world is shown. Gives what came with the level

// Since the last call, by this player. What was deleted has no objects.
WorldTrees TakeLocalChanges();
void PutOff(std::set<TreeId>);  // these trees couldn't be sent. The next changes bring them again, whole

engine::Task<> Show(WorldTrees);  // shows these trees, except those that this player is changing now
// Trees that Show has left out since the last call. Show them again, since the player may have undone the change
std::set<TreeId> TakePassedOver();

// The object's position now, or if it was deleted, when the level was loaded
std::optional<engine::Vec3> WhereIs(const std::string& predefinedObjectId);

}  // namespace game::BuildSceneScopes
