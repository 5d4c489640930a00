#include "game/online/levels/leagues/level_group_query.h"

#include "game/online/backend/account.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {

static LevelGroupQuery::Page ReadPage(const Parse::Map& answer) {
    LevelGroupQuery::Page page{.data = {}, .next = NextPageOf(answer)};
    const std::vector<Parse::Data>& groups = answer["levelGroups"].List();
    for (std::size_t i = 0; i < groups.size(); i++) {
        const auto league = groups[i].As<LevelGroup>();
        if (!league) continue;
        const auto beside = [&](const char* key) {
            return i < answer[key].List().size() ? answer[key].List()[i] : Parse::Data();
        };
        league->completedRotationEndUtc = UtcFromMs(beside("rotationEnds"));
        league->completedRank = GetInt(beside("ranks"));
        league->completedRotationDays = GetInt(beside("rotationDays"));
        league->completedAlone = beside("alone").Bool();
        league->card = LevelGroup::CardFrom(answer["cards"][league->Id()]);
        page.data.push_back(league);
    }
    return page;
}

Task<Response<LevelGroupQuery::Page>> LevelGroupQuery::Q(PageToken cursor, int size, Cancel token,
                                                         ErrorDisplayOptions options) {
    if (token.Requested()) co_return Cancelled();
    if (cursor.IsEnd()) co_return InvalidOperation("Page cursor is at end.");
    const bool requiresUser = !list_.progressBucket.empty();
    if (requiresUser && !ParseAccountAPI::User()) co_return Page{.data = {}, .next = PageToken::End()};

    const auto answer = co_await CallWithin(kSlowCallSeconds, requiresUser ? "GetMyLevelGroups" : "GetLevelGroups",
                                            Parameters(cursor, size), token, {.errorOptions = options});
    if (answer.Success() && token.Requested()) co_return LocalPaging::CancelledFailure(options);
    co_return answer.Cast(ReadPage);
}

Parse::Map LevelGroupQuery::Parameters(const PageToken& cursor, int count) const {
    Parse::Map parameters{
        {"returnCount", count}, {"pgToken", cursor.IsStart() ? Parse::Data() : cursor.token()}, {"withCardInfo", true}};
    if (forEdit) parameters.Set("forEdit", true);
    if (!searchFilter.empty()) parameters.Set("search", searchFilter);
    if (list_.ownedByUser) parameters.Set("ownedByUser", true);
    if (list_.published) parameters.Set("published", *list_.published);
    if (list_.featured) parameters.Set("featured", true);
    if (list_.favoritesOnly) parameters.Set("favoritesOnly", true);
    if (!list_.sort.empty()) parameters.Set("sort", list_.sort);
    if (!list_.progressBucket.empty()) parameters.Set("bucket", list_.progressBucket);
    if (excludeInProgress) parameters.Set("excludeInProgress", true);
    return parameters;
}

}  // namespace game
