#pragma once

#include "game/screens/levels/content_grid.h"
#include "game/screens/levels/level_tabs.h"

namespace game {

class MultiselectDropdown;

// The screen in which a player finds a level. Choosing one closes it. Each mode remembers its tab for good, and its search and
// game modes until the game ends.
class LevelBrowserController final : public StoreDialog {
public:
    enum class BrowseMode { LEVELEDITOR, COMMUNITYPLAY, TEMPLATE, ADDLEVEL, WORLD };
    using Selected = std::function<void(HeldLevel)>;

    static LevelBrowserController& Create(Selected, LanguageKey action = {"PLAY", "PLAY"});
    // Lists the player's own levels, and templates for a new one.
    static LevelBrowserController& CreateLevelEditorMenu(Selected, LanguageKey action = {"lvl_edit", "EDIT"});
    static LevelBrowserController& CreateAddLevelMenu(Selected);  // lists published levels that can be added to a league
    static LevelBrowserController& CreateTemplatesMenu(Selected);
    static LevelBrowserController& CreateWorldMenu(Selected);  // what the player has published, for a world to stand on
    // Lists levels that have this game mode, until the player asks for others.
    static LevelBrowserController& CreateForMode(LevelQuery::GameMode, Selected, LanguageKey action);
    // Lists levels that use this mode or mod. Without `chosen`, they can only be looked at.
    static LevelBrowserController& CreateForScript(std::string objectId, std::string name, Selected chosen = {},
                                                   LanguageKey action = {});

    void OnUpdate() override;
    static void Describe(engine::Type<LevelBrowserController>&);

private:
    struct Filters {
        std::string search;
        int gameModes = LevelQuery::ALL;
        bool withMods = false;
    };

    static LevelBrowserController& Open(BrowseMode, Selected, LanguageKey action);
    static Filters& LastFilters(BrowseMode);

    void Fill() override;
    bool AllowMultipleInstances() const override { return true; }
    bool OnBackRequested() override;
    void OnShow() override;

    const LevelTabGroup& Tabs() const;
    bool Offers(const LevelTab&) const;
    const LevelTab& Tab() const { return Tabs().tabs[std::size_t(tab_)]; }
    void AddTabs();
    void AddFilters();
    bool MayFilterMods() const;
    LanguageKey WhenEmpty() const;  // what a list without levels says
    engine::Task<> ChooseTab(int position);
    void OpenTab(int position);
    void SetFilterDropdownValue(int index);
    void ResetQuery();

    void OnPreviewContent(HeldLevel);
    Selected ThenSelect();

    BrowseMode browseMode_ = BrowseMode::COMMUNITYPLAY;
    Selected selectionCallback_;
    LanguageKey action_;                 // text of the button that chooses a level
    std::string scriptId_, scriptName_;  // the script that levels must use; empty: all levels are listed
    int usualModes_ = LevelQuery::ALL;   // the game modes of a list that nobody has filtered
    Filters ownFilters_;                 // for one script or game mode: they begin anew, whatever was looked for before
    bool hasOwnFilters_ = false;
    Filters* filters_ = nullptr;
    LevelQuery::TimePeriod timePeriod_ = LevelQuery::TimePeriod::AllTime;
    AllLevelsQuery::SortType sortType_ = AllLevelsQuery::SortType::Default;
    int tab_ = 0;
    std::optional<ContentGrid> browser_;

    doc::Ptr<MultiselectDropdown> gameModeDropdown_;
    doc::Timer typingPause_;
    bool stale_ = false;  // true: a level was changed in its preview, so the list is out of date
};

}  // namespace game
