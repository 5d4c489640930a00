#pragma once

#include "game/online/backend/account.h"
#include "game/online/backend/facebook_util.h"

// Ties the signed-in account to one of the social network. All run in the background, and show their own dialogs.
namespace game::ParseAccountAPI {

bool IsLinkedToFacebook();

// The network's login, then LinkFacebookAccount. The user's record is not fetched again: see RefreshUser.
void LinkUserWithFacebook(std::function<void()> onLinkSuccesss);
engine::Task<> LinkFacebookAccount(FacebookUtil::AccessToken, std::function<void()> onLinkSuccesss);
void TransferFacebookLinkToUserAsync(std::shared_ptr<ParseUser> linkedUser, std::function<void()> onLinkSuccesss);
void UnlinkUserWithFacebook(std::function<void(Response<>)> onUnlinkFinished);  // no dialog

}  // namespace game::ParseAccountAPI
