#pragma once

#include <string>
#include <string_view>

namespace game::JoinCodes {

// The code with which friends find the session that this game hosts. With online chat off, strangers never see it: public
// sessions have none.
std::string CodeIn(std::string_view visibility);

// The code with which this game joined its session, or by which friends can find it. Empty: there is none
inline std::string used;

}  // namespace game::JoinCodes
