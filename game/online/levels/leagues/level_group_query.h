#pragma once

#include "game/online/community/paged_query.h"
#include "game/online/levels/leagues/level_group.h"

namespace game {

// A list of leagues, each with its card.
class LevelGroupQuery : public IPagedQuery<std::shared_ptr<LevelGroup>> {
public:
    using Page = PagedResult<std::shared_ptr<LevelGroup>>;

    std::string searchFilter;
    bool excludeInProgress = false, forEdit = false;

    engine::Task<Response<Page>> Q(PageToken cursor, int size, engine::Cancel = {},
                                   ErrorDisplayOptions = ErrorDisplayOptions::None) override;

protected:
    struct Definition {
        bool ownedByUser = false;
        std::optional<bool> published = {};  // nothing: finds private leagues, too
        bool featured = false, favoritesOnly = false;
        std::string sort = {};
        // If set, it finds leagues that the player takes part in. Somebody must be signed in
        std::string progressBucket = {};
    };

    explicit LevelGroupQuery(Definition list) : list_(std::move(list)) {}

private:
    engine::Parse::Map Parameters(const PageToken& cursor, int count) const;

    Definition list_;
};

struct AllLevelGroupsQuery final : LevelGroupQuery {
    AllLevelGroupsQuery() : LevelGroupQuery({.ownedByUser = true}) {}
};
struct PublicLevelGroupsQuery final : LevelGroupQuery {
    PublicLevelGroupsQuery() : LevelGroupQuery({.ownedByUser = true, .published = true}) {}
};
struct PrivateLevelGroupsQuery final : LevelGroupQuery {
    PrivateLevelGroupsQuery() : LevelGroupQuery({.ownedByUser = true, .published = false}) {}
};
struct FeaturedLevelGroupsQuery final : LevelGroupQuery {
    FeaturedLevelGroupsQuery() : LevelGroupQuery({.published = true, .featured = true}) {}
};
struct RisingLevelGroupsQuery final : LevelGroupQuery {
    RisingLevelGroupsQuery() : LevelGroupQuery({.published = true}) {}
};
struct MostPlayedLevelGroupsQuery final : LevelGroupQuery {
    MostPlayedLevelGroupsQuery() : LevelGroupQuery({.published = true, .sort = "mostPlayed"}) {}
};
struct FavoriteLevelGroupsQuery final : LevelGroupQuery {
    FavoriteLevelGroupsQuery() : LevelGroupQuery({.favoritesOnly = true}) {}
};
struct ActiveLevelGroupsQuery final : LevelGroupQuery {
    ActiveLevelGroupsQuery() : LevelGroupQuery({.progressBucket = "active"}) {}
};
struct CompletedLevelGroupsQuery final : LevelGroupQuery {
    CompletedLevelGroupsQuery() : LevelGroupQuery({.progressBucket = "completed"}) {}
};

}  // namespace game
