#include "game/screens/levels/level_tabs.h"

#include <fmt/format.h>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {
namespace {

using Sort = AllLevelsQuery::SortType;
using enum LevelTab::For;
using Filter = LevelTab::Filter;

constexpr float kLeastRandomRating = 2.5f;

class LocalLevelsQuery final : public LocalPagedQuery<Content> {
public:
    explicit LocalLevelsQuery(const std::vector<std::shared_ptr<PublishedLevel>>& levels)
        : levels_(levels.begin(), levels.end()) {}

private:
    int Count() const override { return int(levels_.size()); }
    Task<std::vector<Content>> Query(int offset, int count, Cancel) override {
        co_return std::vector(levels_.begin() + offset, levels_.begin() + offset + count);
    }

    std::vector<Content> levels_;
};

template <class Q, auto... arguments> LevelTab::Query Make(Sort) { return std::make_shared<Q>(arguments...); }
template <auto list> LevelTab::Query Local(Sort) { return std::make_shared<LocalLevelsQuery>(list()); }
LevelTab::Query All(Sort sort) { return std::make_shared<AllLevelsQuery>(false, sort); }
LevelTab::Query AtRandom(Sort) { return std::make_shared<RandomLevelQuery>(kLeastRandomRating); }

}  // namespace

int LevelTabGroup::Remembered() const {
    const int saved = Preferences::Int(preference);
    if (saved < 0 || saved >= std::ssize(tabs)) {
        Log::Warning(fmt::format("Saved defaultTab ({}) is out of bounds (0-{}). Using default.", saved, tabs.size() - 1));
        return fallback;
    }
    const LevelTab::For audience = tabs[std::size_t(saved)].audience;
    return audience == Everybody || (audience == SignedIn && ParseAccountAPI::User()) ? saved : fallback;
}

const LevelTabGroup& PlayTabs() {
    static const LevelTab tabs[] = {
        {"All", {"lvl_tab_all", "All"}, &All, Everybody, Filter::Sort},
        {"Featured", {"lvl_tab_featured", "Featured"}, &Make<FeaturedLevelQuery, false>},
        {"HighestRated", {"lvl_tab_highest_rated", "Highest Rated"}, &Make<HighestRatedLevelQuery, false>},
        {"MostPlayed", {"lvl_tab_most_played", "Most Played"}, &Make<MostPlayedLevelQuery, false>},
        {"Rising", {"lvl_tab_rising", "Rising"}, &Make<RisingLevelQuery>},
        {"TopCreators", {"lvl_tab_top_creators", "Top Creators"}, &Make<TopCreatorsLevelQuery>},
        {"Challenges", {"lvl_tab_challenges", "Challenges"}, &Make<FeaturedChallengesLevelQuery, false>},
        {"Random", {"lvl_tab_random", "Random"}, &AtRandom},
        {"Favorites", {"lvl_tab_favorites", "Favorites"}, &Make<FavoritesLevelQuery, false>, SignedIn},
        {"Local", {"lvl_tab_local", "This Computer"}, &Local<&LocalLevels::Listed>, Everybody, Filter::None},
        {"CustomModes", {"lvl_tab_custom_modes", "Custom Modes"}, &Make<CustomModeLevelsQuery, false>},
    };
    static const LevelTabGroup group{tabs, "DefaultPlayQuery_v2", 2};
    return group;
}

const LevelTabGroup& EditorTabs() {
    static const LevelTab tabs[] = {
        {"All", {"lvl_tab_all", "All"}, &Make<AllLevelQuery>, SignedIn},
        {"Published", {"lvl_published", "Published"}, &Make<PublicOwnedLevelQuery>, SignedIn},
        {"Unpublished", {"lvl_unpublished", "Unpublished"}, &Make<PrivateOwnedLevelQuery>, SignedIn},
        {"Hidden", {"lvl_hidden", "Hidden"}, &Make<HiddenOwnedLevelQuery>, SignedIn},
        {"Admin", {"lvl_tab_admin", "Admin"}, &Make<AdminLevelQuery>, Administrators},
    };
    static const LevelTabGroup group{tabs, "DefaultEditorQuery_v2"};
    return group;
}

const LevelTabGroup& TemplateTabs() {
    static const LevelTab tabs[] = {
        {"Community", {"lvl_tab_community", "Community"}, &Make<CommunityTemplatesLevelQuery>},
        {"Original", {"lvl_tab_original", "Original"}, &Make<OriginalTemplatesLevelQuery>},
        {"Mine", {"lvl_tab_mine", "Mine"}, &Make<PlayerOwnedTemplatesLevelQuery>, SignedIn},
        {"Local", {"lvl_tab_built_in", "Built In"}, &Local<&LocalLevels::Templates>, Everybody, Filter::None},
        {"Submitted", {"lvl_tab_submitted", "Submitted"}, &Make<SubmittedTemplatesLevelQuery>, Administrators},
    };
    static const LevelTabGroup group{tabs, "DefaultTemplateQuery_v2"};
    return group;
}

const LevelTabGroup& WorldTabs() {
    static const LevelTab tabs[] = {
        {"Published", {"lvl_published", "Published"}, &Make<AllPublishedOwnerLevelQuery>, SignedIn}};
    static const LevelTabGroup group{tabs, "DefaultWorldQuery"};
    return group;
}

}  // namespace game
