#pragma once

#include <string>

#include "engine/core/task.h"

// The e-mail address at which a player wants to be told of answers. Kept on their machine, and sent with their votes and
// comments.
namespace game {

constexpr const char* kSupportEmail = "qz_feedback_email";  // the key in the preferences

bool MayBeAddress(const std::string& typed);  // whether the service would accept the address. It can also be left empty
engine::Task<> OfferEmail();                  // asks the player for it, once and never again

}  // namespace game
