#pragma once

#include <optional>

#include "engine/core/task.h"
#include "game/data/records/media.h"
#include "game/replay/recording/replay_recording.h"

// A replay's file holds neither the players' level that it was driven on nor that level's pictures and the paint of its trucks. So
// that it plays when its level was deleted, or the server is off, all of them lie in the file cache as well: once for each version,
// and as long as a replay on this machine names them.
namespace game::ReplaySurroundings {

void LevelIsPlaced(engine::Bytes);  // a players' level is built now

// Both for the row, which must be stored then. The level is the placed one: call it while that is the recording's.
void KeepLevel(StoredReplay& row);
void KeepPaint(const ReplayRecording&, StoredReplay& row);
void LetGo(const StoredReplay&);  // its row is gone

// For what is built next.
engine::Task<std::optional<engine::Bytes>> LevelOf(
    StoredReplay);  // with its pictures. Nothing: it has none, or it was never kept
engine::Task<> BringPaintBack(ReplayRecording::Shared);

}  // namespace game::ReplaySurroundings
