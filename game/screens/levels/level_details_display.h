#pragma once

#include "game/screens/levels/level_views.h"

namespace game {

class CommunityGameMode;

// The level that is edited right now can take the scripts of others. The editor says how when the program starts.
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
    static LevelDetailsDisplay& Create(HeldLevel, LanguageKey openCaption, Opened);  // nothing: it is only looked at

    std::function<void()> onChanged;  // lists that hold the level are out of date
    bool opensOthers = false;         // what opens this one can also open levels of others, found by what they share with it

    static void Describe(engine::Type<LevelDetailsDisplay>&);

private:
    using Change = engine::Task<Response<>> (LevelDetailsDisplay::*)();

    bool AllowMultipleInstances() const override { return true; }  // they lead to each other by "Levels with it"
    void Fill() override;
    void ShowLevel();
    void ShowScripts();
    void ShowMoreLevels();
    engine::Task<> UseInLevelAsync();
    void ShowButtons();
    void BeginList(std::string_view tab);
    void EndList(const Response<>&, const LanguageKey& whenEmpty);
    engine::Task<> ListReviews(int page);
    engine::Task<> GetUpdateHistory();

    engine::Task<> Apply(Change);  // one at a time, for somebody who is signed in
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
