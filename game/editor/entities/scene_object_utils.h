#pragma once

#include <string>
#include <string_view>

#include "engine/core/task.h"
#include "engine/scene/scene_object.h"
#include "game/editor/entities/asset_proxy.h"

// How tools make, delete and rename the objects of a level.
namespace game::SceneObjectUtils {

// The prop keeps the local pose of its template, and its entity learns the proxy. What cannot be made is logged, and a
// cube with the debug name on it stands in. No undo step: see EntityLifetimeCommand::ForActivationEvent.
engine::SceneObject& InstantiateProp(const AssetProxy&, engine::Transform* parent = nullptr,
                                     std::string_view debugName = {});
engine::Task<engine::Ref<engine::SceneObject>> InstantiatePropAsync(AssetProxy, engine::Ref<engine::Transform> parent = {},
                                                                    std::string debugName = {});
engine::SceneObject& CreateErrorCubeObject(const AssetProxy&, engine::Transform* parent, std::string_view debugName);

// For a prop that was taken out of the game. Levels that contain it get an empty object in its place, and lose it when they
// are saved.
void RegisterRemovedPropGuid(std::string guid);

// Deletes the object as one undo step. Children that can't be deleted move to the root. A predefined object leaves a link
// behind; deleting a link brings its object back. Links and objects that appear in this way are the replacements.
void DestroyObject(engine::SceneObject*, bool selectReplacementObjects);

// doesn't check whether the object may be renamed
void RenameObject(engine::SceneObject*, std::string_view name, bool pushUndoCommand = true);
std::string SanitizeName(std::string_view);  // leaves letters, digits, white space, '_' and '-'

// Call it after every change of a pose, so that joints which hold on to the world take hold at the new place.
void ResetObjectPosition(engine::SceneObject&);

}  // namespace game::SceneObjectUtils
