#pragma once

#include "game/online/community/paged_query.h"
#include "game/online/levels/published_level.h"

namespace game {

// A list of the community's levels. level_lists.h has those that the game offers. A page may hold fewer levels than were
// asked for, even none: only its cursor tells the end.
class LevelQuery : public IPagedQuery<Content> {
public:
    // The numbers of the first three enumerations are sent to the server, so they must not change.
    enum class PublishedFilter { UNPUBLISHED = -1, NONE, PUBLISHED };
    enum class HiddenFilter { UNHIDDEN = -1, NONE, HIDDEN };
    enum class TemplateSetting { NONE = -1, NON_TEMPLATE, PRIVATE, SUBMITTED_FOR_FEATURING, FEATURED, ALL_TEMPLATE };
    enum class SortOption {
        AverageRating,
        HighestPlayCount,
        CreationTime,
        UpdateTime,
        Featured,
        Favorites,
        PublishedTime,
        Ranked
    };
    enum class TimePeriod { AllTime, Today, OneWeek, ThreeMonths, SixMonths, OneYear };
    enum GameMode { NONE = 0, FREEROAM = 1, FREESTYLE = 2, DRAGRACE = 4, FLOORISLAVA = 8, SCRIPTED = 16, ALL = 31 };
    enum ScriptFilter { Any = 0, CustomMode = 1, Mods = 2 };

    static engine::List<int> GameModesOf(const PublishedLevel&);  // values of GameMode. Newer modes have none

    // What the player has chosen to see.
    std::string searchFilter, communityScriptId;
    TimePeriod period = TimePeriod::AllTime;
    int gameModeFilter = ALL;  // flags of GameMode
    int scripts = Any;         // flags of ScriptFilter
    // Set on each level that the query finds.
    bool useForTemplateOrPlay = false, wantsToUseUnpublishedData = false;

    engine::Task<Response<PagedResult<Content>>> Q(PageToken cursor, int size, engine::Cancel = {},
                                                   ErrorDisplayOptions = ErrorDisplayOptions::None) override;
    bool Renews() const override { return list_.source != Source::Random; }
    std::string ToString() const override;

protected:
    enum class Source { Levels, Favorites, Rising, TopCreators, Random };

    // Two queries with the same definition give the same list.
    struct Definition {
        SortOption sort = SortOption::AverageRating;
        bool own = false;  // only levels of the player who is signed in
        PublishedFilter published = PublishedFilter::PUBLISHED;
        HiddenFilter hidden = HiddenFilter::NONE;
        TemplateSetting templates = TemplateSetting::NONE;
        engine::List<std::string> internalFilters = {"TEST"};
        Source source = Source::Levels;
        int requiredScripts = Any;
        bool ignoresPeriod = false;
        float minRating = 0;
    };

    explicit LevelQuery(Definition list) : list_(std::move(list)) {}
    static PublishedFilter Showing(bool unpublished) {
        return unpublished ? PublishedFilter::NONE : PublishedFilter::PUBLISHED;
    }
    virtual bool IncludeLevel(const PublishedLevel&) const { return true; }

private:
    engine::Task<Response<engine::Parse::Map>> Query(std::string pageToken, int count, engine::Cancel,
                                                     ErrorDisplayOptions) const;
    engine::Parse::Map AllParameters(std::string pageToken, int count) const;
    engine::DateTime GetMinTime() const;
    engine::List<std::string> GetGameModeFilters() const;

    Definition list_;
};

}  // namespace game
