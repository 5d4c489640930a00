#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/cache/file_cache.h"
#include "game/levels/files/local_levels.h"

namespace game {

// What the editor keeps of a level that isn't saved yet. Each player has two autosaves of a level: one keeps what they have turned
// down once, while the other takes what they make next.
class LevelAutosave {
public:
    struct Offer {
        CacheEntry file;
        bool isMachines = false;  // made without an account. Who is signed in goes on with a copy
        bool isOutdated = false;  // the level has been saved since, here or on another machine
    };

    // `draft` is the editor's own, which it may replace at any time.
    explicit LevelAutosave(const LevelPtr& draft) : draft_(draft) {}

    // ---- When a level is opened
    void Begin();                                                               // with a draft that has only just been made
    engine::Task<std::vector<Offer>> FindOffers(LevelPtr, bool canEdit) const;  // the newest first
    void GoOnWith(const Offer&);                                                // the scene has been recovered from it
    void GoOnWithout(const std::vector<Offer>& turnedDown);                     // it has not

    // ---- While it is edited
    bool IsWriting() const { return !writing_.Done(); }
    engine::Task<>& Writing() { return writing_; }
    void Write(SceneEditData);
    void WriteAtOnce(const SceneEditData&) const;  // no frames follow
    CacheEntry File() const;                       // where that goes

    // The revision in the store from which the recovered draft was begun. Empty: not known, or published since.
    const std::string& RecoveredFrom() const { return recoveredFrom_; }
    void NotePublished() { recoveredFrom_.clear(); }

    static void Discard(const PublishedLevel&);  // the level is deleted

private:
    std::array<CacheEntry, 2> Files(const std::string& maker) const;
    std::size_t FreeSlot() const;
    static engine::Task<std::vector<Offer>> Current(std::vector<Offer>, LevelPtr);
    std::optional<std::string> NewBase() const;  // the save that the draft began from. Nothing: the file has it
    void TakeOver(const Offer&);

    const LevelPtr& draft_;
    std::string maker_;  // who played when the level was opened, see Ownership
    std::size_t slot_ = 0;
    bool isRecovered_ = false;  // this session began with an autosave
    std::string recoveredFrom_;
    engine::Task<> writing_;
};

}  // namespace game
