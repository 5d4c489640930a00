#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/data/records/media.h"
#include "game/replay/recording/replay_recording.h"

// A replay's file holds neither the players' level that it was driven on, nor that level's pictures, nor the paint of its trucks.
// All of them lie in the file cache, once for each version, and as long as a replay on this machine names them. So it plays even
// when its level was deleted, or the server is off.
namespace game::ReplaySurroundings {

void LevelIsPlaced(engine::Bytes);  // a players' level is built now

// A players' level, and the pictures on it by their keys in the file cache
struct Level {
    std::shared_ptr<const engine::Bytes> content;
    std::vector<std::string> pictures;
};
std::optional<Level> Loaded();  // the one that was built last

// These write into the row what they keep, so store the row afterwards.
void KeepLevel(StoredReplay& row, const Level& ofRecording);
void KeepPaint(const ReplayRecording&, StoredReplay& row);
void LetGo(const StoredReplay&);  // call it when the replay's row was deleted

// The replay's level, to be sent to the player's other machines. Nothing: it isn't here.
engine::Task<std::optional<engine::Bytes>> LevelToSend(StoredReplay);
void TakeLevel(StoredReplay& row, engine::Span level);

// For rebuilding the scene of a replay: its level, with the pictures on it, and the paint of its trucks. No level: it was
// never kept, or the replay was driven in one of the game's own levels.
engine::Task<std::optional<engine::Bytes>> LevelOf(StoredReplay);
engine::Task<> BringPaintBack(ReplayRecording::Shared);

}  // namespace game::ReplaySurroundings
