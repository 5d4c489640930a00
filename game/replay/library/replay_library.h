#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/data/records/media.h"
#include "game/replay/library/surroundings.h"

namespace engine {
class Texture;
}

// The replays on this machine: each a file, a thumbnail beside it, and a row in the save store, which names its owner.
// Players may watch the replays of everybody who plays here. To keep or change one, they get a copy. A replay with a star is
// "saved". One that they have named, cut or shared goes only by their hand, too. Of all others, the newest twenty stay
// (RecentLimit), and those that wait to go to a board.
namespace game::ReplayLibrary {

using GameEntities::StoredReplay;

inline constexpr std::size_t RecentLimit = 20;

engine::Path Folder();
engine::Path PathOf(const StoredReplay&);
engine::Path ThumbnailOf(const StoredReplay&);
bool IsAvailable(const StoredReplay&);

std::vector<StoredReplay> List();            // the player's replays, the newest first, with those of waiting.h
StoredReplay RowOf(const ReplayRecording&);  // what a list shows of a recording that isn't stored
std::vector<StoredReplay> ListOfOthers();    // replays of others on this machine, unless the player has a copy
std::optional<StoredReplay> Find(std::string_view replayId);  // finds the player's replays, and those that belong to nobody
// also finds another player's replay, which may only be watched
std::optional<StoredReplay> FindAnybodys(std::string_view replayId);
bool Contains(std::string_view replayId);
bool IsSaved(std::string_view replayId);

// ---- Names
std::string ModeLabel(std::string_view gameMode);
std::string DefaultName(const StoredReplay&);
// A new name also gives it a star, so that it stays. A blank one brings back the default
void Rename(const StoredReplay&, std::string_view name);
std::string DisplayName(const StoredReplay&);
std::string DisplayName(const ReplayRecording&);
std::string FormatDuration(float seconds);  // "1:05"
std::string PlayerOf(const StoredReplay&);  // the driver's name. Empty: it is the player, or somebody without a name

// ---- Keeping. Without a thumbnail or `saved`, those of the stored replay stay as they are
// Store adds a round of an event to the event's show; WriteLocal writes just this recording.
// `level`: the players' level on which the run was driven, if another one may be loaded by now.
Response<StoredReplay> Store(const ReplayRecording::Shared&, engine::Span thumbnail, std::optional<bool> saved = {},
                             const std::optional<ReplaySurroundings::Level>& level = {});
Response<StoredReplay> WriteLocal(const ReplayRecording&, std::optional<bool> saved = {}, engine::Span thumbnail = {});
Response<> SaveEdits(const ReplayRecording&,
                     bool byHand = false);  // for a replay in the library. The first cut by hand gives it a star
Response<ReplayRecording::Shared> Load(const StoredReplay&);
// Doesn't store the replay
engine::Task<Response<ReplayRecording::Shared>> DownloadAsync(std::string replayUrl, std::string ownerName);
Response<> SetSaved(const StoredReplay&, bool);  // a replay that loses its star may be deleted at once
void MarkExported(std::string_view replayId);    // the player has made a film of it
Response<> Delete(const StoredReplay&);
Response<> PruneRecent(std::string_view userId);
std::vector<StoredReplay> RolledOff(std::vector<StoredReplay>);  // from this list, the replays that newer ones push out
bool OnlyStarKeeps(const StoredReplay&);                         // true: without its star, newer replays would push it out

void ListStrays();                                      // adds files that a damaged save store has forgotten, with a star
Response<StoredReplay> MakeOwn(StoredReplay);           // copies it for the player, if it is another's
Response<StoredReplay> Duplicate(const StoredReplay&);  // makes a second replay with the same cut, named "... (2)"
void KeepPlacedLevel(const ReplayRecording&);  // for replays without a stored level: keeps the level once it was built

bool IsEventRound(const ReplayRecording&);
// Makes a show of this round and the stored ones
Response<ReplayRecording::Shared> EventShow(const ReplayRecording::Shared& round);
std::vector<ReplayBranding> RecentBrandings(std::size_t most);  // the latest first, none twice, without the default
std::string EditHash(const ReplayRecording&);
// whether the id can be used in a file's name: ids in other players' files may hold anything
bool IsSafeId(std::string_view);

engine::Texture* DecodeThumbnail(engine::Span);  // for the caller to destroy. nullptr: this is no picture

}  // namespace game::ReplayLibrary
