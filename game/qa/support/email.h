#pragma once

#include <string>

#include "engine/core/task.h"

// Where a player wants to be told of answers. Kept on his machine, and sent with his votes and comments.
namespace game {

constexpr const char* kSupportEmail = "qz_feedback_email";  // in the preferences

bool MayBeAddress(const std::string& typed);  // as the service takes them. He may also leave it empty
engine::Task<> OfferEmail();                  // asks him for it, once and never again

}  // namespace game
