#pragma once

#include <optional>
#include <string>

#include "engine/core/task.h"
#include "game/multiplayer/worlds/stored_files.h"
#include "game/online/worlds/build_plot_client.h"

// Puts the world of this session back to a checkpoint.
namespace game::WorldRestoring {

enum class Outcome { Failed, Restored, EverybodyMustRejoin };

// The game works out what has changed since the checkpoint, and builds it back, as its player could by hand. So nobody has to
// leave, and what stands on a plot stays there.
engine::Task<Outcome> Restore(std::string checkpointId);

// The two steps of that
engine::Task<std::optional<StoredFiles>> FilesOf(BuildCheckpoint);
WorldTrees ChangesBackTo(const StoredFiles& checkpoint, const WorldRecord& now);

// Puts back the file of the frame itself, for one that can't be read any more. Everybody must rejoin
engine::Task<Outcome> RestoreFile(std::string checkpointId);

}  // namespace game::WorldRestoring
