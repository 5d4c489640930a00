#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/path.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/online/levels/published_level.h"

namespace game {

using LevelPtr = std::shared_ptr<PublishedLevel>;

// The levels on this machine, as records like those of the level store. Those that players have built lie in the folder "Levels":
// ID.bytes is the level, ID.json its name, game modes and maker, ID.jpg its picture. With the first alone it still opens.
// Source files: local_levels.cpp (reading and saving), level_makers.cpp (whose they are), level_template.cpp (those that come with
// the game), level_info.cpp (ID.json).
namespace LocalLevels {

std::vector<LevelPtr> All();  // the one saved last comes first
// For lists to choose from: without those from before the player's server was set up anew, if they have copies that know all of them
std::vector<LevelPtr> Listed();
std::vector<LevelPtr> Templates();
// What a new level was begun as. If that is gone, an empty record with its id and name takes its place
LevelPtr TemplateOf(const std::string& id, const std::string& name);
std::vector<LevelPtr> Courses();  // the courses of the league that every backend has; from easy to hard

std::string IdOf(const PublishedLevel&);  // the level's id on this machine or in the store. Empty: it was never saved
bool IsLocal(const PublishedLevel&);
std::string StoreIdOf(const PublishedLevel&);  // the record that a local level was last uploaded to; empty: it never was
void NoteStored(PublishedLevel&, const PublishedLevel& record);  // notes that id. It is stored with the next Save
// makes the id if the level has none yet, and stores it at once; see PublishedLevel::ownId
const std::string& OwnIdOf(PublishedLevel&);
void Separate(PublishedLevel&);  // it is a level of its own from now on, whatever it was uploaded to
std::vector<std::string> ModesOf(const PublishedLevel&);  // the tags of its game modes

// All players on this machine see all its levels, but only a level's maker can change or delete it; others save a copy.
// Older versions of the game didn't store the maker, and such levels still belong to everybody.
bool IsTheirs(const PublishedLevel&);  // whether the present player may change it
// the maker's name for lists. Empty: the present player made it, or nobody knows who did
std::string MakerOf(const PublishedLevel&);
// The present player gets copies of this maker's levels, which stay as they are. None is copied that the player's own one has come
// from, and if that has another state, the copy's name has a date.
void TakeOverLevelsOf(const std::string& maker);
LevelPtr TakenOver(const PublishedLevel&);  // the present player's copy, if neither has changed since; otherwise null
// What a copy was made from: that level's id and maker, by which its unsaved changes are found. Both empty: it is no copy.
struct Original {
    std::string id, maker;
};
Original OriginalOf(const PublishedLevel& copy);
// Somebody of the player's name at another server who has made levels here. Only the player can tell whether both are one;
// TakeOverLevelsOf or Ownership::NoteStranger notes the answer. Empty: there is nobody to ask about.
std::string Namesake();
std::map<std::string, std::string> ByAnyId();  // see KeptLeague::levelsByAnyId

// Saves a new level, which gets an id, or a local one that the present player may change. Whatever happens, either the old
// file or the new one is there; failures are thrown. If the level's lineage hasn't gone on from what the old file holds, and
// the account hasn't got that, it becomes a level of its own.
void Save(PublishedLevel&, engine::Span levelBytes);
void SaveFromElsewhere(PublishedLevel&, engine::Span levelBytes);  // the same for what the account has: it keeps its state
void GoOnFromBoth(PublishedLevel&, const Lineage& other);          // see Lineage. It is stored at once
// Another copy of the level has got this name, while this one was changed. This one takes it, unless it has got a new one, too. If
// the other one has changed in nothing else, this one has then gone on from it, and nobody needs to choose.
void TakeNewName(PublishedLevel&, const std::string& name, const Lineage& other, engine::Span otherBytes);
void SavePicture(const PublishedLevel&, const engine::Image&);  // stores the picture that lists show. Call it after Save
void Delete(const PublishedLevel&);                             // only for local levels of the present player
std::vector<LevelPtr> Deleted();                                // those that were in an account. Their files are gone
engine::DateTime SavedAt(const PublishedLevel&);

// Whether its maker is signed in, and it belongs in their account: it was saved while they were signed in there
bool IsForAccount(const PublishedLevel&);
bool IsInAccount(const PublishedLevel&);  // whether the maker's account has got the level as it is now, for level_copies.h
void NoteInAccount(const PublishedLevel&, const std::string& state);
void NotePublished(PublishedLevel&, const PublishedLevel& record);  // the record has got what was saved last
bool NoteIsPublished(const PublishedLevel&, bool);  // whether others see the level. Returns what was noted before
// The player reads that another machine has changed the level, too. False: of the level as it is now, they know that already
bool NoteChangedApart(const PublishedLevel&);
engine::Path Folder();

}  // namespace LocalLevels

// The data of any level: from this machine, or from the store. Without a revision, the one that the store chooses.
engine::Task<Response<engine::Bytes>> FetchLevelBytes(LevelPtr, bool publishedOnly, std::shared_ptr<Revision> = nullptr);
engine::Task<SceneEditData> DeserializeLevel(engine::Bytes);  // on a worker. Throws FormatError

}  // namespace game
