#pragma once

#include <functional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/task.h"
#include "game/framework/platform/saved_career.h"

// Saved games on this machine: those of whoever plays without an account, and what accounts haven't got yet. Names of the latter end
// with a "~" and the owner's id.
namespace game::SavesHere {

// reads the facts about the career in an archive; they are empty if it can't be read
inline std::function<engine::Task<SavedCareer>(engine::Bytes archive)> careerIn;

// The names of saved games begin so if another one would have replaced them
inline constexpr const char* kReplaced = "AUTO_SAVE_REPLACED";

std::string NameFor(const std::string& filename, const std::string& owner);
std::string OwnerIn(const std::string& name);

// A saved game that has this name already gets another one first, unless the new one has gone on from it.
engine::Task<bool> Save(std::string name, engine::Bytes archive, engine::Bytes picture);
// Keeps a career that is being replaced, under a name of its own, unless there is an equal copy already. False: the disk is
// full.
engine::Task<bool> KeepReplaced(std::string owner, engine::Bytes archive, engine::Bytes picture = {});

}  // namespace game::SavesHere
