#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/bytes.h"

namespace game {

std::string ToBase64(engine::Span);
std::optional<engine::Bytes> FromBase64(std::string_view);  // with any white space; nothing: it is none

}  // namespace game
