#pragma once

#include <optional>

#include "game/online/backend/account.h"

// An administrator acts as a player, to see what that player sees. Calls that would write to the player's account wait for
// a confirmation. The player's session is never stored: after a crash, administrators are themselves again.
namespace game::ParseAccountAPI {

bool IsImpersonating();
const std::string& ImpersonatedUsername();
const std::string& AdministratorsSession();  // which has been put aside; empty: nobody is impersonated

// `identifier`: a username or an e-mail address. Neither shows a dialog.
engine::Task<Response<bool>> BeginImpersonationAsync(std::string identifier, std::optional<std::string> reason = {},
                                                     engine::Cancel = {});
engine::Task<Response<>> EndImpersonationAsync(engine::Cancel = {});  // never fails; at worst it opens the login menu

}  // namespace game::ParseAccountAPI
