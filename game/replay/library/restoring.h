#pragma once

#include "game/replay/library/cloud.h"

// What the player has saved, named or cut on another machine comes here, and stars that they took away there go. Call these only
// within a sync, once it has sent what was changed here.
namespace game::ReplayLibrary {

struct Restored {
    int count = 0;       // replays that came, or were changed
    bool isAll = false;  // false: the next sync tries again
};
engine::Task<Restored> RestoreAsync(std::string user);

// The player has cut the replay here and on another machine. The other cut takes its place, as in the account, and the one from here
// becomes a replay of its own.
engine::Task<Response<>> KeepBothCuts(StoredReplay, CloudResult theirs);

}  // namespace game::ReplayLibrary
