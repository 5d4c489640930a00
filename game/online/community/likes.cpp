#include "game/online/community/likes.h"

#include <strings.h>

#include <algorithm>

#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/request/command_runner.h"

using namespace engine;

namespace game::ContentLikesUtil {
namespace {

std::string NormalizeColumnKey(const std::string& key) {
    for (const char* known : {"favoriteAuthors", "favoriteLevels"})
        if (strcasecmp(key.c_str(), known) == 0) return known;
    return key;
}

bool ContainsFavorite(const std::vector<Parse::Data>& list, const std::string& objectId) {
    return std::ranges::find(list, Parse::Data(objectId)) != list.end();
}

void Mirror(ParseUser& user, const std::string& column, const std::string& objectId, bool isLiked) {
    std::vector<Parse::Data> list = user[column].List();
    if (ContainsFavorite(list, objectId) == isLiked) return;
    if (isLiked) list.emplace_back(objectId);
    else std::erase(list, Parse::Data(objectId));
    user.SetAsServer(column, std::move(list));
}

}  // namespace

Task<Response<>> SetLiked(std::string columnKey, std::string objectId, bool value, bool displayErrorToUser, Cancel token) {
    if (columnKey.empty() || objectId.empty()) co_return NullArgument(columnKey.empty() ? "columnKey" : "objectId");
    const std::string column = NormalizeColumnKey(columnKey);
    const Response<> answer = co_await ParseUtil::CallCloudFunc(
        "VGCC_SetIsUserFavorite_v2", {{"columnKey", column}, {"objectId", objectId}, {"value", value}}, token,
        CloudFuncOptions::PopupIf(displayErrorToUser));
    if (!answer.Success()) co_return answer;
    ParseUtil::ClearLocalCache([&](const CachedParseCommand& call) {
        return call.uri.ends_with("VGCC_GetIsUserFavorite") && call.data["columnKey"].Text() == column &&
               call.data["objectId"].Text() == objectId;
    });
    if (const auto user = ParseAccountAPI::User()) Mirror(*user, column, objectId, value);
    co_return answer;
}

Response<bool> GetLiked(const std::string& columnKey, const std::string& objectId) {
    if (columnKey.empty() || objectId.empty()) return NullArgument(columnKey.empty() ? "columnKey" : "objectId");
    if (!ParseAccountAPI::IsUserSessionValidated()) return BackendFault(Parse::Code::InvalidSessionToken, "Invalid Session");
    return ContainsFavorite((*ParseAccountAPI::User())[NormalizeColumnKey(columnKey)].List(), objectId);
}

}  // namespace game::ContentLikesUtil
