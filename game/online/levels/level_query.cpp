#include "game/online/levels/level_query.h"

#include <fmt/format.h>

#include "game/online/levels/store_calls.h"

using namespace engine;

namespace KRB::OnlineLevelStore {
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
    if (GameModeFilter == NONE) co_return page;

    const auto alive = shared_from_this();
    const auto answer = co_await Query(cursor.token(), size, token, options);
    if (!answer.Success()) co_return answer.Typeless();
    if (token.Requested()) co_return LocalPaging::CancelledFailure(options);
    const auto levels = answer.Value()["levels"].To<List<std::shared_ptr<PublishedLevel>>>();
    if (!levels) co_return Error("Invalid response from server");

    for (const auto& level : *levels) {
        level->UseForTemplateOrPlay = UseForTemplateOrPlay;
        level->WantsToUseUnpublishedData = WantsToUseUnpublishedData;
        if (IncludeLevel(*level)) page.data.push_back(level);
    }
    page.next = NextPageOf(answer.Value());
    co_return page;
}

Task<Response<Parse::Map>> LevelQuery::Query(std::string pageToken, int count, Cancel token,
                                             ErrorDisplayOptions options) const {
    const auto& source = kSources[int(m_list.source)];
    const Parse::Map all = AllParameters(std::move(pageToken), count);
    Parse::Map parameters;
    for (const char* key : source.parameters) parameters.Set(key, all[key]);
    return ParseUtil::CallCloudFunc<Parse::Map>(source.function, std::move(parameters), token,
                                                {.ErrorOptions = options, .ShouldUseLocalCache = m_list.cached},
                                                {.timeout = kSlowCallSeconds});
}

Parse::Map LevelQuery::AllParameters(std::string pageToken, int count) const {
    return {{"returnCount", count},
            {"pgToken", std::move(pageToken)},
            {"sortColumnName", kSortColumns[int(m_list.sort)]},
            {"minTime", GetMinTime()},
            {"search", SearchFilter},
            {"filterOwner", m_list.own},
            {"publishedOnly", int(m_list.published)},
            {"hiddenOnly", int(m_list.hidden)},
            {"filterTemplate", int(m_list.templates)},
            {"gameModes", GetGameModeFilters()},
            {"internalFilters", m_list.internalFilters},
            {"levelEditorVersion", kListedEditorVersion},
            {"communityScriptId", CommunityScriptId},
            {"scriptFilter", kScriptFilters[(Scripts | m_list.requiredScripts) & (CustomMode | Mods)]},
            {"minRating", m_list.minRating}};
}

DateTime LevelQuery::GetMinTime() const {
    if (m_list.ignoresPeriod || Period == TimePeriod::AllTime) return DateTime::FromUnix(0);
    return DateTime::Now().After(-kPeriods[int(Period)].days * 24.0 * 60 * 60);
}

List<std::string> LevelQuery::GetGameModeFilters() const {
    List<std::string> modes;
    for (std::size_t bit = 0; bit < std::size(kGameModes); bit++)
        if (GameModeFilter & (1 << bit)) modes.push_back(kGameModes[bit]);
    return modes;
}

std::string LevelQuery::ToString() const {
    return fmt::format("KRB.OnlineLevelStore.{} {{searchFilter={} | timeFilter={} | publishedFilter={} }}", TypeName(),
                       SearchFilter, kPeriods[m_list.ignoresPeriod ? 0 : int(Period)].name,
                       kPublishedFilters[int(m_list.published) + 1]);
}

}  // namespace KRB::OnlineLevelStore
