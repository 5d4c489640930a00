#pragma once

#include <set>
#include <string>

#include "engine/core/task.h"
#include "game/editor/saving/scene_edit_data.h"

// Levels only name the textures that were painted in words. The pictures themselves lie at the server, and in the file cache.
namespace game::LevelPictures {

std::set<std::string> In(const SavedEntityCollection&);  // their ids

// Has the pictures of all levels and drafts on this machine stay here: see NeededFiles. Reads those that have changed since it did so
// last, on a worker.
engine::Task<> NoteNeeds();

}  // namespace game::LevelPictures
