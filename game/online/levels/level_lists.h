#pragma once

#include "game/online/levels/level_query.h"

// The lists of levels that the game offers.
namespace game {

// ---- Lists of everybody's levels

struct FavoritesLevelQuery final : LevelQuery {
    explicit FavoritesLevelQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::Favorites, .published = Showing(showUnpublished), .source = Source::Favorites}) {}
};

struct FeaturedLevelQuery final : LevelQuery {
    explicit FeaturedLevelQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::Featured, .published = Showing(showUnpublished)}) {}
};

struct FeaturedChallengesLevelQuery final : LevelQuery {
    explicit FeaturedChallengesLevelQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::Featured, .published = Showing(showUnpublished)}) {}
    bool IncludeLevel(const PublishedLevel& level) const override { return level.GameModeData().Has("CHALLENGE"); }
};

struct AllLevelsQuery final : LevelQuery {
    enum class SortType { Default, ByCreated, ByUpdated };
    const SortType sort;

    AllLevelsQuery(bool showUnpublished, SortType sort)
        : LevelQuery({.sort = kSortOptions[int(sort)], .published = Showing(showUnpublished), .ignoresPeriod = true}),
          sort(sort) {}

private:
    static constexpr SortOption kSortOptions[] = {SortOption::Ranked, SortOption::PublishedTime, SortOption::UpdateTime};
};

struct CustomModeLevelsQuery final : LevelQuery {
    explicit CustomModeLevelsQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::Ranked, .published = Showing(showUnpublished), .requiredScripts = CustomMode}) {}
};

struct HighestRatedLevelQuery final : LevelQuery {
    explicit HighestRatedLevelQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::AverageRating, .published = Showing(showUnpublished)}) {}
};

struct MostPlayedLevelQuery final : LevelQuery {
    explicit MostPlayedLevelQuery(bool showUnpublished)
        : LevelQuery({.sort = SortOption::HighestPlayCount, .published = Showing(showUnpublished)}) {}
};

struct RisingLevelQuery final : LevelQuery {
    RisingLevelQuery() : LevelQuery({.sort = SortOption::CreationTime, .source = Source::Rising}) {
        period = TimePeriod::ThreeMonths;
    }
};

struct TopCreatorsLevelQuery final : LevelQuery {
    TopCreatorsLevelQuery() : LevelQuery({.sort = SortOption::PublishedTime, .source = Source::TopCreators}) {}
};

struct RandomLevelQuery final : LevelQuery {
    explicit RandomLevelQuery(float minRating)
        : LevelQuery({.sort = SortOption::CreationTime, .source = Source::Random, .minRating = minRating}) {}
};

struct AdminLevelQuery final : LevelQuery {
    AdminLevelQuery()
        : LevelQuery({.sort = SortOption::CreationTime, .published = PublishedFilter::NONE, .internalFilters = {}}) {}
};

// ---- Lists of the player's own levels

struct AllLevelQuery final : LevelQuery {
    AllLevelQuery() : LevelQuery({.sort = SortOption::UpdateTime, .own = true, .published = PublishedFilter::NONE}) {}
};

struct PublicOwnedLevelQuery final : LevelQuery {
    PublicOwnedLevelQuery() : LevelQuery({.sort = SortOption::UpdateTime, .own = true, .hidden = HiddenFilter::UNHIDDEN}) {}
};

struct PrivateOwnedLevelQuery final : LevelQuery {
    PrivateOwnedLevelQuery()
        : LevelQuery({.sort = SortOption::UpdateTime, .own = true, .published = PublishedFilter::UNPUBLISHED}) {}
};

struct HiddenOwnedLevelQuery final : LevelQuery {
    HiddenOwnedLevelQuery()
        : LevelQuery({.sort = SortOption::UpdateTime,
                      .own = true,
                      .published = PublishedFilter::NONE,
                      .hidden = HiddenFilter::HIDDEN}) {}
};

struct AllPublishedOwnerLevelQuery final : LevelQuery {
    AllPublishedOwnerLevelQuery() : LevelQuery({.sort = SortOption::UpdateTime, .own = true}) {}
};

// ---- Lists of templates

struct OriginalTemplatesLevelQuery final : LevelQuery {
    OriginalTemplatesLevelQuery()
        : LevelQuery({.sort = SortOption::CreationTime,
                      .templates = TemplateSetting::ALL_TEMPLATE,
                      .internalFilters = {"TEMPLATE"}}) {}
};

struct PlayerOwnedTemplatesLevelQuery final : LevelQuery {
    PlayerOwnedTemplatesLevelQuery()
        : LevelQuery({.sort = SortOption::UpdateTime, .own = true, .templates = TemplateSetting::ALL_TEMPLATE}) {}
};

struct CommunityTemplatesLevelQuery final : LevelQuery {
    CommunityTemplatesLevelQuery() : LevelQuery({.sort = SortOption::UpdateTime, .templates = TemplateSetting::FEATURED}) {}
};

struct SubmittedTemplatesLevelQuery final : LevelQuery {
    SubmittedTemplatesLevelQuery()
        : LevelQuery({.sort = SortOption::UpdateTime, .templates = TemplateSetting::SUBMITTED_FOR_FEATURING}) {}
};

}  // namespace game
