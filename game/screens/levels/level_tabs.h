#pragma once

#include <span>

#include "game/framework/localization/language_key.h"
#include "game/online/levels/level_lists.h"

// Which lists the browser offers. A tab is remembered by its position: add new ones at the end.
namespace game {

struct LevelTab {
    enum class For { Everybody, SignedIn, Administrators };
    enum class Filter { Period, Sort, None };  // what the first dropdown is for
    using Query = std::shared_ptr<IPagedQuery<Content>>;

    std::string_view name;
    LanguageKey caption;
    Query (*make)(AllLevelsQuery::SortType);
    For audience = For::Everybody;
    Filter filter = Filter::Period;
};

struct LevelTabGroup {
    std::span<const LevelTab> tabs;
    const char* preference;  // name of the preference that stores the position of the tab used last
    int fallback = 0;

    int Remembered() const;  // position of the tab to open, always one that this player may open
};

const LevelTabGroup& PlayTabs();
const LevelTabGroup& EditorTabs();
const LevelTabGroup& TemplateTabs();
const LevelTabGroup& WorldTabs();

}  // namespace game
