#pragma once

#include "engine/core/event.h"
#include "game/replay/library/cloud.h"

// Saved replays are kept on the server too, and come back on another machine. Everything here runs one after another, also
// with sharing, and a crash in between leaves rows that the next sync goes on with.
namespace game::ReplayLibrary {

inline constinit engine::Event<> Changed;  // a sync has brought or removed replays

void SyncInBackground();  // after each change of a saved replay, at a login, and when the main menu or the library opens
engine::Task<Response<>> SyncAsync();

bool IsUnsynced(const StoredReplay&);   // whether the server's copy is different
bool NeedsBackup(const StoredReplay&);  // saved, and not on the server
bool FoundNoRoom(const StoredReplay&);  // the server keeps only so many of a player's saved replays, and this one didn't fit

// Deletes the replay here and on the server. If the server fails to, it stays here, too
engine::Task<Response<>> DeleteAsync(StoredReplay);
void MarkCloudExported(std::string cloudId);

// Keeps syncs waiting while a replay is being shared.
engine::Task<engine::Gate::Place> LockSync();
engine::Task<Response<>> PushChangesAsync(std::string userId);
engine::Task<Response<CloudResult>> UploadAsync(StoredReplay, bool isPublic);

}  // namespace game::ReplayLibrary
