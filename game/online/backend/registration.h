#pragma once

#include <optional>

#include "game/online/backend/account.h"

// Making an account, and looking after it. Blanks around what was typed do not count, not even around a password.
namespace game::ParseAccountAPI {

engine::Task<Response<>> RegisterNewUserAsync(std::string email, std::string username, std::string password,
                                              bool displayErrorToUser, engine::Cancel = {});

// Gives the name as the server has it now.
engine::Task<Response<std::string>> ChangeUsernameAsync(std::string username, bool displayErrorToUser, engine::Cancel = {});

// The server mails a code, with which a new password can be set. Neither signs anybody in. Gives whom to ask for the code if
// the server sends no mails: its operator, or "" if it does not say who that is.
engine::Task<Response<std::optional<std::string>>> RequestPasswordResetAsync(std::string email, bool displayErrorToUser,
                                                                             engine::Cancel = {});
engine::Task<Response<>> ResetPasswordWithCodeAsync(std::string emailOrUsername, std::string code, std::string newPassword,
                                                    engine::Cancel = {});

// Asks the player first, then has the server mark the signed-in account for deletion. To sign out is left to `onDelete`.
void DeleteUserAsync(std::string emailOrUsername, std::string password, bool displayErrorToUser,
                     std::function<void()> onDelete);

}  // namespace game::ParseAccountAPI
