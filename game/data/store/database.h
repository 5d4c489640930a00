#pragma once

#include <concepts>
#include <exception>
#include <optional>
#include <ranges>
#include <string_view>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/data/records/profile.h"
#include "game/data/store/record_store.h"
#include "game/framework/localization/language_key.h"

// The save store: all that the player has achieved, owns and chose. Main thread only.
// Here is how it opens and closes, and how records get into it; what the game asks of it stands in the headers beside this
// one: player.h, settings.h, trucks.h, upgrades.h, levels.h, championships.h, truck_damage.h.
namespace game::Database {

inline std::optional<GameEntities::Profile> profile;  // the player's; nothing until the store was opened for the first time
inline constexpr int kStarterCash = 165000;
inline constexpr const char* kLogFile = "db.log";  // each change, a line

engine::Task<> OpenAsync();  // opens it, or opens it anew; mends what is broken
void Open();                 // like OpenAsync, but returns only when the store is open
void Close();
bool Opened();
engine::Path DbPath();  // the store's folder. Any thread may ask for it

// The open store, or nullptr.
RecordStore* ObjectDb();

namespace detail {
void Note(std::string_view verb, std::string_view type, int oid, std::string_view key);
void Flush();

template <class T> void Put(RecordStore& store, T& record) {
    Note("STORE", RecordStore::NameOf<T>(), record.oid, record.UniqueKey());
    record.modified = engine::DateTime::Now();
    store.Put(record);
}
template <std::ranges::range R> void Put(RecordStore& store, R& records) {
    for (auto& record : records) Put(store, record);
}
}  // namespace detail

// Stores records of any types, or ranges of them, in one go, with all deletions since the last call. New ones get OIDs.
// Does nothing while the store is closed. With a full disk, the player is told once, and all is written once there is room.
template <class... R> void StoreObjects(R&... records) {
    RecordStore* const store = ObjectDb();
    if (!store) return;
    (detail::Put(*store, records), ...);
    detail::Flush();
}
template <class T> void StoreObject(T& record) { StoreObjects(record); }
template <class T> void StoreObject(T&& record) requires(!std::is_lvalue_reference_v<T>) { StoreObjects(record); }

// For kinds of records of which each truck has only one: replaces the truck's old record.
template <Bulky T> void ReplaceObject(T& record) {
    RecordStore* const store = ObjectDb();
    if (!store) return;
    store->RemoveWithKey<T>(record.UniqueKey());
    record.oid = 0;
    StoreObjects(record);
}

// The file changes when something is stored next, or when the store closes.
template <class T> void Delete(const T& record) {
    RecordStore* const store = ObjectDb();
    if (!store) return;
    detail::Note("DELETE", RecordStore::NameOf<T>(), record.oid, record.UniqueKey());
    store->Remove(record);
}

// ---- For the game's start and end, and for those who copy the store's files

void OpenSilent();         // without checks; throws what the database throws
engine::Task<> DbCheck();  // gives what every player has from the start, and removes what nobody can have

void RevalidateOnResume();  // call it after the machine has slept: the file may have changed. The profile in memory stays
bool RevalidatePending();   // the store is open, but its file can't be reached. Each use tries again

bool IsDiskFullException(const std::exception&);
std::string ReasonOf(const std::exception&);          // for players: why something couldn't be saved
void NotifyDiskFull();                                // tells the player once in each run of the game
engine::Task<> ShowInfoOkAsync(LanguageKey message);  // ends when the player has read the message

}  // namespace game::Database
