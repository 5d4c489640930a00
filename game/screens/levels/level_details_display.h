#pragma once

#include "game/screens/levels/level_views.h"

namespace game {

class CommunityGameMode;

// Lets the store put other players' game modes and mods into the level that is being edited. The editor creates the only one
// of these when the program starts.
struct EditedLevelScripts {
    bool (*exists)();
    void (*take)(const CommunityGameMode&);

    EditedLevelScripts(bool (*exists)(), void (*take)(const CommunityGameMode&)) : exists(exists), take(take) { way = this; }
    inline static constinit const EditedLevelScripts* way = nullptr;
};

// Shows a level before it is opened: picture, description, reviews and history. Players can rate it, add it to their
// favourites and report it; its owner can hide or delete it; administrators can feature it.
class LevelDetailsDisplay final : public StoreDialog {
public:
    using Opened = std::function<void(HeldLevel)>;
    // Without `Opened`, the level can only be looked at
    static LevelDetailsDisplay& Create(HeldLevel, LanguageKey openCaption, Opened);

    std::function<void()> onChanged;  // called after a change, since lists that contain the level are then out of date
    // The code that opened this dialog can also open other levels, found by what they share with this one
    bool opensOthers = false;

    static void Describe(engine::Type<LevelDetailsDisplay>&);

private:
    using Change = engine::Task<Response<>> (LevelDetailsDisplay::*)();

    bool AllowMultipleInstances() const override { return true; }  // one can open another by "Levels with it"
    void Fill() override;
    void ShowLevel();
    void ShowScripts();
    void ShowMoreLevels();
    engine::Task<> UseInLevelAsync();
    void ShowButtons();
    void BeginList(std::string_view tab);
    void EndList(const Response<>&, const LanguageKey& whenEmpty);
    engine::Task<> ListReviews(int page);
    engine::Task<> GetUpdateHistory(int count);

    engine::Task<> Apply(Change);  // runs one change at a time, and only for signed-in players
    engine::Task<Response<>> ToggleFavorite();
    engine::Task<Response<>> Rate();
    engine::Task<Response<>> Report();
    engine::Task<Response<>> ToggleHidden();
    engine::Task<Response<>> ToggleFeatured();
    engine::Task<Response<>> ToggleFeaturedTemplate();
    engine::Task<Response<>> Delete();
    bool IsFavorite() const;

    HeldLevel level_;
    LanguageKey openCaption_;
    Opened onOpen_;
    ShownPicture picture_;
    engine::Task<> listing_;
    int reviewPage_ = 0;
    bool busy_ = false;
};

}  // namespace game
