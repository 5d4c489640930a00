#include "game/online/levels/level_query.h"

#include <fmt/format.h>

#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr int kListedEditorVersion = 8;  // lists also show levels that are too new to be loaded

// Each in the order of its enumeration.
constexpr const char* kSortColumns[] = {"AverageRating", "HighestPlayCount", "createdAt",   "updatedAt",
                                        "IsFeatured",    "Favorites",        "PublishedAt", "Ranked"};
constexpr const char* kGameModes[] = {"FREEROAM", "FREESTYLE", "DRAGRACE", "FLOORISLAVA", "SCRIPTED"};
constexpr const char* kScriptFilters[] = {"any", "mode", "mod", "mode+mod"};
constexpr const char* kPublishedFilters[] = {"UNPUBLISHED", "NONE", "PUBLISHED"};
constexpr struct {
    const char* name;
    int days;
} kPeriods[] = {{"AllTime", 0}, {"Today", 1}, {"OneWeek", 7}, {"ThreeMonths", 90}, {"SixMonths", 180}, {"OneYear", 365}};
const struct {
    const char* function;
    std::vector<const char*> parameters;
} kSources[] = {
    {"GetLevels_v7",
     {"returnCount", "pgToken", "sortColumnName", "minTime", "search", "filterOwner", "publishedOnly", "hiddenOnly",
      "filterTemplate", "gameModes", "internalFilters", "levelEditorVersion", "communityScriptId", "scriptFilter"}},
    {"GetLevelsFromUserFavorites_v5",
     {"returnCount", "pgToken", "sortColumnName", "minTime", "search", "filterOwner", "gameModes", "publishedOnly",
      "hiddenOnly", "scriptFilter"}},
    {"GetRisingLevels", {"returnCount", "pgToken", "minTime", "search", "gameModes", "scriptFilter"}},
    {"GetTopCreatorLevels", {"returnCount", "pgToken", "minTime", "search", "gameModes", "scriptFilter"}},
    {"GetRandomLevels", {"returnCount", "search", "gameModes", "minRating", "scriptFilter"}},
};

}  // namespace

Task<Response<PagedResult<Content>>> LevelQuery::Q(PageToken cursor, int size, Cancel token, ErrorDisplayOptions options) {
    if (token.Requested()) co_return Cancelled();
    if (cursor.IsEnd()) co_return InvalidOperation("Page cursor is at end.");
    PagedResult<Content> page{.data = {}, .next = PageToken::End()};
    if (gameModeFilter == NONE) co_return page;

    const auto alive = shared_from_this();
    const auto answer = co_await Query(cursor.token(), size, token, options);
    if (!answer.Success()) co_return answer.Typeless();
    if (token.Requested()) co_return LocalPaging::CancelledFailure(options);
    const auto levels = answer.Value()["levels"].To<List<std::shared_ptr<PublishedLevel>>>();
    if (!levels) co_return Error("Invalid response from server");

    for (const auto& level : *levels) {
        level->useForTemplateOrPlay = useForTemplateOrPlay;
        level->wantsToUseUnpublishedData = wantsToUseUnpublishedData;
        if (IncludeLevel(*level)) page.data.push_back(level);
    }
    page.next = NextPageOf(answer.Value());
    co_return page;
}

Task<Response<Parse::Map>> LevelQuery::Query(std::string pageToken, int count, Cancel token,
                                             ErrorDisplayOptions options) const {
    const auto& source = kSources[int(list_.source)];
    const Parse::Map all = AllParameters(std::move(pageToken), count);
    Parse::Map parameters;
    for (const char* key : source.parameters) parameters.Set(key, all[key]);
    return CallWithin(kSlowCallSeconds, source.function, std::move(parameters), token, {.errorOptions = options});
}

Parse::Map LevelQuery::AllParameters(std::string pageToken, int count) const {
    return {{"returnCount", count},
            {"pgToken", std::move(pageToken)},
            {"sortColumnName", kSortColumns[int(list_.sort)]},
            {"minTime", GetMinTime()},
            {"search", searchFilter},
            {"filterOwner", list_.own},
            {"publishedOnly", int(list_.published)},
            {"hiddenOnly", int(list_.hidden)},
            {"filterTemplate", int(list_.templates)},
            {"gameModes", GetGameModeFilters()},
            {"internalFilters", list_.internalFilters},
            {"levelEditorVersion", kListedEditorVersion},
            {"communityScriptId", communityScriptId},
            {"scriptFilter", kScriptFilters[(scripts | list_.requiredScripts) & (CustomMode | Mods)]},
            {"minRating", list_.minRating}};
}

DateTime LevelQuery::GetMinTime() const {
    if (list_.ignoresPeriod || period == TimePeriod::AllTime) return DateTime::FromUnix(0);
    return DateTime::Now().After(-kPeriods[int(period)].days * 24.0 * 60 * 60);
}

List<std::string> LevelQuery::GetGameModeFilters() const {
    List<std::string> modes;
    for (std::size_t bit = 0; bit < std::size(kGameModes); bit++)
        if (gameModeFilter & (1 << bit)) modes.push_back(kGameModes[bit]);
    return modes;
}

List<int> LevelQuery::GameModesOf(const PublishedLevel& level) {
    List<int> modes;
    for (std::size_t bit = 0; bit < std::size(kGameModes); bit++)
        if (level.GameModeData().Has(kGameModes[bit])) modes.push_back(1 << bit);
    return modes;
}

std::string LevelQuery::ToString() const {
    return fmt::format("KRB.OnlineLevelStore.{} {{searchFilter={} | timeFilter={} | publishedFilter={} }}", TypeName(),
                       searchFilter, kPeriods[list_.ignoresPeriod ? 0 : int(period)].name,
                       kPublishedFilters[int(list_.published) + 1]);
}

}  // namespace game
