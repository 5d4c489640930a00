#pragma once

#include "game/replay/library/cloud.h"

// Brings replays to this machine that the player has saved, named or cut on another one, and removes stars that they have
// removed there. Call these only within a sync, after it has sent all local changes.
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
