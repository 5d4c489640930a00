#include "game/online/levels/user_level_rating.h"

#include "engine/core/lifecycle.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {

static const StartupHook hook{Startup::Earliest, [] { Parse::Register<UserLevelRating>("Rating"); }};

void UserLevelRating::SetText(std::string) { throw InvalidOperation("A submitted review cannot be changed in place."); }

Task<Response<UserLevelRating::Held>> UserLevelRating::SaveReview(std::string levelId, int rating, std::string review,
                                                                  CloudFuncOptions options, Cancel token) {
    return ParseUtil::CallCloudFunc<Held>("ReviewLevel_v3",
                                          {{"level", levelId},
                                           {"rating", rating},
                                           {"review", OnlineChat::Passed(std::move(review))},
                                           {"deviceId", Ownership::MachineHere()}},
                                          token, options);
}

Task<Response<UserLevelRating::Held>> UserLevelRating::GetByLevelAndCurrentUser(std::string levelId,
                                                                                CloudFuncOptions options, Cancel token) {
    return ParseUtil::CallCloudFunc<Held>("GetLevelReviewByUser",
                                          {{"level", levelId}, {"deviceId", Ownership::MachineHere()}}, token, options);
}

Task<Response<UserLevelRating::List>> UserLevelRating::GetAllByLevel(std::string levelId, int count, int page,
                                                                     CloudFuncOptions options, Cancel token) {
    return ParseUtil::CallCloudFunc<List>("GetLevelReviews_v2", {{"level", levelId}, {"count", count}, {"page", page}},
                                          token, options);
}

Task<Response<int>> UserLevelRating::CountByLevel(std::string levelId, CloudFuncOptions options, Cancel token) {
    return ParseUtil::CallCloudFunc<int>("CountLevelReviews_v2", {{"level", levelId}}, token, options);
}

Task<Response<Parse::Map>> UserLevelRating::GetAndCountByLevel(std::string levelId, int count, int page,
                                                               CloudFuncOptions options, Cancel token) {
    return ParseUtil::CallCloudFunc<Parse::Map>("GetAndCountLevelReviews_v2",
                                                {{"level", levelId}, {"count", count}, {"page", page}}, token, options);
}

void UserLevelRating::Describe(Type<UserLevelRating>& t) { t.Name("KRB.OnlineLevelStore.UserLevelRating").Base<IComment>(); }

}  // namespace game
