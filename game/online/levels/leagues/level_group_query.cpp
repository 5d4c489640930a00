#include "game/online/levels/leagues/level_group_query.h"

#include "game/online/backend/account.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace KRB::OnlineLevelStore {

static LevelGroupQuery::Page ReadPage(const Parse::Map& answer) {
    LevelGroupQuery::Page page{.data = {}, .next = NextPageOf(answer)};
    const std::vector<Parse::Data>& groups = answer["levelGroups"].List();
    for (std::size_t i = 0; i < groups.size(); i++) {
        const auto league = groups[i].As<LevelGroup>();
        if (!league) continue;
        const auto beside = [&](const char* key) {
            return i < answer[key].List().size() ? answer[key].List()[i] : Parse::Data();
        };
        league->CompletedRotationEndUtc = UtcFromMs(beside("rotationEnds"));
        league->CompletedRank = GetInt(beside("ranks"));
        league->CompletedRotationDays = GetInt(beside("rotationDays"));
        league->Card = LevelGroup::CardFrom(answer["cards"][league->Id()]);
        page.data.push_back(league);
    }
    return page;
}

Task<Response<LevelGroupQuery::Page>> LevelGroupQuery::Q(PageToken cursor, int size, Cancel token,
                                                         ErrorDisplayOptions options) {
    if (token.Requested()) co_return Cancelled();
    if (cursor.IsEnd()) co_return InvalidOperation("Page cursor is at end.");
    const bool requiresUser = !m_list.progressBucket.empty();
    if (requiresUser && !ParseAccountAPI::User()) co_return Page{.data = {}, .next = PageToken::End()};

    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Map>(
        requiresUser ? "GetMyLevelGroups" : "GetLevelGroups", Parameters(cursor, size), token,
        {.ErrorOptions = options, .ShouldUseLocalCache = true}, {.timeout = kSlowCallSeconds});
    if (answer.Success() && token.Requested()) co_return LocalPaging::CancelledFailure(options);
    co_return answer.Cast(ReadPage);
}

Parse::Map LevelGroupQuery::Parameters(const PageToken& cursor, int count) const {
    Parse::Map parameters{
        {"returnCount", count}, {"pgToken", cursor.IsStart() ? Parse::Data() : cursor.token()}, {"withCardInfo", true}};
    if (ForEdit) parameters.Set("forEdit", true);
    if (!SearchFilter.empty()) parameters.Set("search", SearchFilter);
    if (m_list.ownedByUser) parameters.Set("ownedByUser", true);
    if (m_list.published) parameters.Set("published", *m_list.published);
    if (m_list.featured) parameters.Set("featured", true);
    if (m_list.favoritesOnly) parameters.Set("favoritesOnly", true);
    if (!m_list.sort.empty()) parameters.Set("sort", m_list.sort);
    if (!m_list.progressBucket.empty()) parameters.Set("bucket", m_list.progressBucket);
    if (ExcludeInProgress) parameters.Set("excludeInProgress", true);
    return parameters;
}

}  // namespace KRB::OnlineLevelStore
