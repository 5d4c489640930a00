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
    const char* preference;  // holds the position of the last one used
    int fallback = 0;

    int Remembered() const;  // one that this player can open
};

const LevelTabGroup& PlayTabs();
const LevelTabGroup& EditorTabs();
const LevelTabGroup& TemplateTabs();
const LevelTabGroup& WorldTabs();

}  // namespace game
