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

void NumberLevel(SavedEntityCollection&);  // before it is loaded, with its numbers
WorldTrees MarkLoadedAsBaseContent();      // before anything of the world is shown. Gives what came with the level

// Since the last call, by this player. What was deleted has no objects.
WorldTrees TakeLocalChanges();
void PutOff(
    std::set<TreeId>);  // these of the last changes could not be sent: the next ones bring them again, from the beginning

engine::Task<> Show(WorldTrees);    // but those that this player is changing at the moment: their change follows
std::set<TreeId> TakePassedOver();  // those, since the last call. Show them again: the player may have undone the change

std::optional<engine::Vec3> WhereIs(const std::string& predefinedObjectId);  // or was, when the level was loaded

}  // namespace game::BuildSceneScopes
