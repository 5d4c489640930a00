#pragma once

#include <string>
#include <string_view>

namespace game::JoinCodes {

// By which friends find what this game hosts. With online chat off, strangers never see it: public sessions have none.
std::string CodeIn(std::string_view visibility);

inline std::string used;  // by which this game has found its session, or friends find it. Empty: neither

}  // namespace game::JoinCodes
