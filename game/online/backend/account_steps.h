#pragma once

#include "engine/net/parse/client.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

// What the source files of ParseAccountAPI share. Other code doesn't need it.
namespace game::ParseAccountAPI::steps {

// Something, "@", something, ".", something; and no blanks. The rest is for the server to judge.
bool LooksLikeEmail(std::string_view);
// Each gives what was typed without the blanks at its ends, or throws the BackendFault that says what is wrong with it.
std::string CheckEmail(std::string_view);
std::string CheckUsername(std::string_view);
std::string CheckPassword(std::string_view);

using ParseUtil::CallWithin;
inline constexpr double kPatience = 30;

[[noreturn]] void ThrowAsFault(const Response<>& failed, std::string_view otherwise);

// False: nobody signs in, since their career can't be opened. The player knows.
engine::Task<bool> OpenCareerOfUser();

// Changes to this session, which then counts as validated. Raises no event; throws BackendFault.
engine::Task<> Become(std::string sessionToken, engine::Parse::Remember, engine::Cancel);

}  // namespace game::ParseAccountAPI::steps
