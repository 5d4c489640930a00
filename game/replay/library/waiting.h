#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/replay/library/surroundings.h"

// Finished runs that the disk doesn't take yet. Until it does, they stand in the player's list and can be watched there.
namespace game::ReplayLibrary {

struct WaitingRun {
    ReplayRecording::Shared recording;
    engine::Bytes thumbnail;
    std::optional<bool> saved;  // its star, as Store takes it
    std::optional<ReplaySurroundings::Level> level;
    std::string player;  // as Ownership knows them
};

// Stores the run now, or as soon as that is possible. The player reads so.
void Keep(const ReplayRecording::Shared&, engine::Span thumbnail, std::optional<bool> saved = {});
const WaitingRun* FindWaiting(std::string_view recordingId);
std::vector<GameEntities::StoredReplay> ListWaiting();  // the player's

}  // namespace game::ReplayLibrary
