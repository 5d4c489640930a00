#pragma once

#include <map>

#include "game/levels/files/local_levels.h"

// What `LocalLevels` notes of each level in a file beside it. Only for its own source files.
namespace game::LevelInfos {

// Fields of a level's record: its id here and the name that it had then, the record it was uploaded to, the last state that the
// maker's account has got, and its makers. No server can set them, thanks to the '@'.
inline constexpr const char *kIdField = "@LocalId", *kNameField = "@LocalName";
inline constexpr const char* kPicture = ".jpg";
inline constexpr const char *kStoreIdField = "@StoreId", *kSentField = "@StateInAccount", *kMakersField = "@Makers";

struct LocalLevelInfo {
    std::string name;
    std::map<std::string, int> gameModes;  // the number of players for each mode, by the mode's tag
    std::string storeId = {}, ownId = {};
    std::vector<std::string> scriptedModes = {};  // the names of the level's own modes
    int storeVersion = 0;                         // older versions of the game noted here from which revision this copy came
    std::vector<std::string> makers = {};         // accounts, as Ownership knows them
    std::string copyOf = {};                      // the level of another maker that this one began as, and its state then
    std::string state = {};                       // see Lineage
    std::vector<std::string> past = {};
    std::string sent = {};      // the last state that the maker's account has got
    std::string sentName = {};  // and its name. Older versions of the game noted none
    // The last state of which the player knows that another machine has changed the level, too
    std::string changedApart = {};
    bool isPublished = false;  // whether others see it, as far as the game knows
    bool isDeleted = false;    // the level's file is gone. This stays, so that the account doesn't bring the level back

    static void Describe(engine::Type<LocalLevelInfo>&);
};

engine::Path FileOf(const std::string& id, std::string_view extension);  // throws if that is no name of a file
std::string NewId();  // never that of a deleted level, since an autosave of that may still exist

// ---- Records

LevelPtr Make(const std::string& id, const LocalLevelInfo&);
std::vector<std::string> TextsOf(const PublishedLevel&, const char* field);
void Note(PublishedLevel&, const char* field, const std::vector<std::string>& texts);
void NoteNameHere(PublishedLevel&);  // so that a save can tell whether the player has given it a new one
void ShowPicture(PublishedLevel&, const engine::Parse::File&);

// ---- Reading and writing

LocalLevelInfo Read(const std::string& id);
// The level's file is written before the state is noted. If that failed, or the level is from an older version of the game, the
// state is found out from the file.
LocalLevelInfo ReadWithState(const std::string& id);
void Write(const std::string& id, const LocalLevelInfo&);
void Write(const std::string& id, const PublishedLevel&);
void TryToWrite(const std::string& id, const LocalLevelInfo&);  // for what can be noted another time

// ---- What each level has come from

void GoOn(Lineage&, engine::Span level, const std::string& name, bool isRenamed = false);
// Whether a copy differs only in its name from what this level was before they went their own ways.
bool HasOnlyNewName(const Lineage& copy, engine::Span copyBytes, const PublishedLevel&);
void SplitOff(const std::string& id, LocalLevelInfo);                 // makes a level of its own from this one's file
std::string DatedName(const std::string& id, const LocalLevelInfo&);  // tells two states of one level apart in lists

}  // namespace game::LevelInfos
