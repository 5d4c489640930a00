#pragma once

#include <memory>

#include "engine/core/task.h"
#include "game/levels/files/local_levels.h"

// The levels of whoever is signed in, in their account. A player saves on this machine; from there, copies go to the account by
// themselves, where nobody else sees them, and other machines fetch them. Lineage tells which copy is newer.
namespace game::LevelCopies {

struct InAccount {
    LevelPtr level;                      // the record in the store
    std::shared_ptr<Revision> revision;  // what was saved last, from any machine
};

// Null: the account has no such level. Fails if the server doesn't answer within a few seconds.
engine::Task<Response<std::shared_ptr<InAccount>>> Find(LevelPtr);

// Saves the account's copy on this machine, in place of `here` if there is one. Throws if that isn't possible.
engine::Task<LevelPtr> Fetch(std::shared_ptr<InAccount>, LevelPtr here = nullptr);

// Another machine may have given the level a new name, while this one has built on; see LocalLevels::TakeNewName.
engine::Task<> TakeNewName(std::shared_ptr<InAccount>, LevelPtr here);

// The maker has chosen to go on with the copy here. The account's becomes a revision, and no other machine asks about it.
engine::Task<> GoOnWith(LevelPtr here, std::shared_ptr<InAccount> instead);

// The copy on this machine of a level in the store, if the present player may change it.
LevelPtr OnThisMachine(const PublishedLevel& record);

// Whether its maker has ever published the level, or saved a draft of it. If not, the store has at most the copy that the game has
// sent by itself, and the maker knows nothing of a record.
inline bool HasRevisions(const PublishedLevel& record) { return record["Version"].Int() > 0; }

// The record in the store that a draft is uploaded to: the same as last time, unless that was deleted.
engine::Task<Response<LevelPtr>> StoreRecordOf(LevelPtr draft);

// Call it before the maker goes on with an older revision: what they have saved last becomes a revision, too, so the next save may
// take its place everywhere. False: the account can't do that now, and the level here must not give way.
engine::Task<bool> KeepAsRevision(LevelPtr draft);

// Sends what the account lacks, and fetches what this machine lacks. Does nothing if nobody is signed in.
engine::Task<> Compare();
void SendSoon();  // call it after each save. Every few minutes at most
// The player's levels that the account lacks as they are now. Not those for which it has no room, as the player was told.
std::vector<LevelPtr> NotInAccount();
std::string NamesOf(const std::vector<LevelPtr>&);  // for a message, which has no room for dozens

}  // namespace game::LevelCopies
