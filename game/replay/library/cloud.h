#pragma once

#include <set>

#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"
#include "game/replay/library/replay_library.h"

// What every exchange with the server needs. Failures are never thrown, whatever the server answers.
namespace game::ReplayLibrary {

using CloudResult = engine::Parse::Map;

bool CanShare();   // whether somebody is signed in
bool CanBackUp();  // like CanShare, but only if they are signed in as themselves, not as another player

engine::Task<Response<CloudResult>> CallAsync(std::string function, CloudResult parameters);  // fails after 30 seconds
// About a replay of this player's. Fails if somebody else has signed in meanwhile.
engine::Task<Response<CloudResult>> CallForAsync(std::string player, std::string function, CloudResult parameters);
engine::Task<Response<engine::Bytes>> FetchAsync(std::string url);  // loads a file that another player may have stored
bool IsNotFound(const std::exception_ptr&);                         // the server has no such object
bool Flag(const CloudResult&, std::string_view key);

// What the server keeps for the player.
struct CloudList {
    std::vector<CloudResult> replays;  // those with a star first, and of them the newest
    std::set<std::string> known;       // their ids, and those of deleted ones
    bool isWhole = false;              // older servers don't know which were deleted
};
engine::Task<Response<CloudList>> ListAsync();

struct CloudFiles {
    engine::Parse::File replay, thumbnail;
    // the players' level on which the run was driven, since other machines may not have it
    std::optional<engine::Parse::File> level = {};
};
CloudResult ShareParameters(const ReplayRecording&, const CloudFiles&, bool isPublic, bool exported, bool pinned);
// tries three times
engine::Task<Response<engine::Parse::File>> UploadFile(engine::Bytes, const char* ending, const char* type);

// Applies the change to this row, and to the stored row, which may have changed meanwhile. Returns nothing if the replay is
// no longer stored.
std::optional<StoredReplay> Apply(StoredReplay&, const std::function<void(StoredReplay&)>& change);
std::optional<StoredReplay> Reload(const StoredReplay&);
void SetShareCode(StoredReplay&, const CloudResult&);
void ClearShare(StoredReplay&);  // the server has no copy any more

}  // namespace game::ReplayLibrary
