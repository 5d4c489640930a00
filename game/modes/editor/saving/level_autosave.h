#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/localization/language_key.h"
#include "game/levels/files/local_levels.h"

namespace game {

// Autosaves of a level in the editor. Each player has two for each level: if they have declined to restore one, it is kept,
// while the other takes new changes. A new level that was never saved has one of its own, and nothing takes its place.
class LevelAutosave {
public:
    // A new level that was closed unsaved. It is there until it is saved or deleted, whatever became of its template.
    struct Unsaved {
        CacheEntry file;
        LevelPtr level;  // opens it in the editor
    };
    static std::vector<Unsaved> AllUnsaved();  // the present player's, and those of whoever plays without an account
    static void Delete(const Unsaved&);

    struct Offer {
        CacheEntry file;
        bool isMachines = false;  // made while nobody was signed in. Players who are signed in continue with a copy
        bool isOutdated = false;  // the level has been saved since, here or on another machine
        bool isChosen = false;    // the player has chosen this one in a list, so they aren't asked
    };

    // `draft` is a member of the editor, which may set it to another level at any time.
    explicit LevelAutosave(const LevelPtr& draft) : draft_(draft) {}

    // ---- When a level is opened
    void Begin();  // call it as soon as the editor has a new draft
    engine::Task<std::vector<Offer>> FindOffers(LevelPtr, bool canEdit) const;  // the newest first
    void GoOnWith(const Offer&);                                                // the scene has been recovered from it
    void GoOnWithout(const std::vector<Offer>& turnedDown);                     // the player has turned all drafts down

    // ---- While it is edited
    bool IsWriting() const { return !writing_.Done(); }
    engine::Task<>& Writing() { return writing_; }
    void Write(SceneEditData);
    void WriteAtOnce(const SceneEditData&);  // finishes before it returns, since the game is ending
    CacheEntry File() const;                 // the file that the autosave is written to
    static void Delete(const CacheEntry& file);

    void NoteSaved();  // whoever has saved the level goes on with a copy of their own

    static void Discard(const PublishedLevel&);  // call it when the level is deleted

private:
    std::vector<CacheEntry> Files(const std::string& maker) const;
    std::size_t FreeSlot() const;
    static engine::Task<std::vector<Offer>> Current(std::vector<Offer>, LevelPtr);
    struct Origin;
    Origin NewOrigin() const;
    void TakeOver(const Offer&);
    void FollowPlayer(const SceneEditData&);
    static engine::Task<> WriteSoon(CacheEntry, Origin, SceneEditData, LanguageKey name);
    static void WriteTo(const CacheEntry&, const Origin&, engine::Bytes level, const LanguageKey& name);
    LanguageKey Name() const;

    const LevelPtr& draft_;
    std::string maker_;  // whose the changes are, see Ownership
    std::size_t slot_ = 0;
    bool isRecovered_ = false;  // whether this session was started from an autosave
    engine::Task<> writing_;
};

}  // namespace game
