#pragma once

#include "game/screens/levels/content_grid.h"
#include "game/screens/levels/level_tabs.h"

namespace game {

class MultiselectDropdown;

// The screen in which a player finds a level. Choosing one closes it. Each mode remembers its tab for good, and its search and
// game modes until the game ends.
class LevelBrowserController final : public StoreDialog {
public:
    enum class BrowseMode { LEVELEDITOR, COMMUNITYPLAY, TEMPLATE };
    using Selected = std::function<void(HeldLevel)>;

    static LevelBrowserController& Create(Selected, LanguageKey action = {"PLAY", "PLAY"});
    static LevelBrowserController& CreateLevelEditorMenu(Selected);  // the player's own, or a template for a new one
    static LevelBrowserController& CreateTemplatesMenu(Selected);
    static LevelBrowserController& CreateForScript(std::string objectId, std::string name);  // which use that mode or mod

    void OnUpdate() override;
    static void Describe(engine::Type<LevelBrowserController>&);

private:
    static LevelBrowserController& Open(BrowseMode, Selected);

    void Fill() override;
    bool AllowMultipleInstances() const override { return true; }
    bool OnBackRequested() override;
    void OnShow() override;

    const LevelTabGroup& Tabs() const;
    const LevelTab& Tab() const { return Tabs().tabs[std::size_t(tab_)]; }
    void AddTabs();
    void AddFilters();
    bool MayFilterMods() const;
    engine::Task<> ChooseTab(int position);
    void OpenTab(int position);
    void SetFilterDropdownValue(int index);
    void ResetQuery();

    void OnPreviewContent(HeldLevel);
    Selected ThenSelect();

    BrowseMode browseMode_ = BrowseMode::COMMUNITYPLAY;
    Selected selectionCallback_;
    LanguageKey action_;                 // what the button says that does it
    std::string scriptId_, scriptName_;  // empty: levels of all kinds
    LevelQuery::TimePeriod timePeriod_ = LevelQuery::TimePeriod::AllTime;
    AllLevelsQuery::SortType sortType_ = AllLevelsQuery::SortType::Default;
    int tab_ = 0;
    std::optional<ContentGrid> browser_;

    doc::Ptr<MultiselectDropdown> gameModeDropdown_;
    doc::Timer typingPause_;
    bool stale_ = false;  // a level was changed in its preview
};

}  // namespace game
