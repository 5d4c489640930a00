#include "game/online/community/content_base.h"

#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game {

std::string CommunityContentBase::OwnerUserID() const {
    const auto owner = ContentOwner();
    return owner ? owner->Id() : "";
}

std::string CommunityContentBase::OwnerUsername() const {
    const auto owner = ContentOwner();
    return owner && !owner->Name().empty() ? owner->Name() : "VYRGames";
}

bool CommunityContentBase::IsOwnedByUser() const { return ParseAccountAPI::MatchUserID(OwnerUserID()); }

Parse::Data CommunityContentBase::FindMetadata(std::string_view key) const {
    if (key == "createdAt") return Created();
    if (key == "updatedAt") return Updated();
    if (key == "objectId") return Id();
    return (*this)[key];
}

Task<Response<>> CommunityContentBase::Delete(CloudFuncOptions options, Cancel token) {
    if (!IsOwnedByUser()) co_return InvalidOperation("User has insufficient permissions.");
    std::string function = Func_Delete();
    Parse::Map parameters{{"level", Id()}};  // the parameter has this name for all kinds of content
    PrepareFunctionCall(function, parameters);
    const Response<> answer = co_await ParseUtil::CallCloudFunc(function, std::move(parameters), token, options);
    if (answer.Success()) deleted_ = true;
    co_return answer;
}

void CommunityContentBase::Describe(Type<CommunityContentBase>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentBase").Base<ICommunityContent>();
}
void CommunityLevelBase::Describe(Type<CommunityLevelBase>& t) {
    t.Name("VYRGames.CommunityContent.CommunityLevelBase").Base<CommunityContentBase>();
}

}  // namespace game
