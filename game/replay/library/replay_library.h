#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/data/records/media.h"
#include "game/replay/recording/replay_recording.h"

namespace engine {
class Texture;
}

// The replays on this machine: each a file, a thumbnail beside it, and a row in the save store, which names its owner. Players
// may watch those of everybody who plays here. What they keep or change of them is a copy of their own from then on.
// Those that are not saved make room for newer ones.
namespace game::ReplayLibrary {

using GameEntities::StoredReplay;

inline constexpr std::size_t RecentLimit = 20;

engine::Path Folder();
engine::Path PathOf(const StoredReplay&);
engine::Path ThumbnailOf(const StoredReplay&);
bool IsAvailable(const StoredReplay&);

std::vector<StoredReplay> List();                             // the player's. The newest first
std::vector<StoredReplay> ListOfOthers();                     // the same, without those that the player has a copy of
std::optional<StoredReplay> Find(std::string_view replayId);  // the player's, or the machine's
std::optional<StoredReplay> FindAnybodys(std::string_view replayId);  // only to watch it
bool Contains(std::string_view replayId);
bool IsSaved(std::string_view replayId);

// ---- Names
std::string ModeLabel(std::string_view gameMode);
std::string DefaultName(const StoredReplay&);
void Rename(const StoredReplay&, std::string_view name);  // a blank one brings the default back
std::string DisplayName(const StoredReplay&);
std::string DisplayName(const ReplayRecording&);
std::string FormatDuration(float seconds);  // "1:05"
std::string PlayerOf(const StoredReplay&);  // whose run it is. Empty: the player's own, or that of nobody with a name

// ---- Keeping. An empty thumbnail leaves the old one, and no `saved` leaves the flag
// A round of an event is folded into the event's show.
Response<StoredReplay> Store(const ReplayRecording::Shared&, engine::Span thumbnail, std::optional<bool> saved = {});
Response<StoredReplay> WriteLocal(const ReplayRecording&, std::optional<bool> saved = {},
                                  engine::Span thumbnail = {});  // no more
Response<> SaveEdits(const ReplayRecording&,
                     bool byHand = false);  // if the library holds it. The first cut by hand sets the star
Response<ReplayRecording::Shared> Load(const StoredReplay&);
engine::Task<Response<ReplayRecording::Shared>> DownloadAsync(std::string replayUrl, std::string ownerName);  // is not kept
Response<> SetSaved(const StoredReplay&, bool);  // one that is no longer saved may have to make room at once
void MarkExported(std::string_view replayId);    // a film was made of it
Response<> Delete(const StoredReplay&);
Response<> PruneRecent(std::string_view userId);
std::vector<StoredReplay> RolledOff(std::vector<StoredReplay>);  // those that must make room
bool OnlyStarKeeps(const StoredReplay&);                         // without it, this one would have to

void ListStrays();                             // files whose rows went with a damaged save store. They get a star
Response<StoredReplay> MakeOwn(StoredReplay);  // the player's copy, if it isn't theirs
Response<StoredReplay> Duplicate(
    const StoredReplay&);                      // another replay of the player's, with the same cut and a name of its own
void KeepPlacedLevel(const ReplayRecording&);  // of one that came without its level, which is built now

bool IsEventRound(const ReplayRecording&);
Response<ReplayRecording::Shared> EventShow(const ReplayRecording::Shared& round);  // with the rounds that are stored
std::vector<ReplayBranding> RecentBrandings(std::size_t most);  // all different, and not the default; the newest first
std::string EditHash(const ReplayRecording&);
bool IsSafeId(std::string_view);  // ids come from files, and become names of files

engine::Texture* DecodeThumbnail(engine::Span);  // the caller destroys it. nullptr: it is no picture

}  // namespace game::ReplayLibrary
