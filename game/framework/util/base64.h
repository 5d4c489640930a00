#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/bytes.h"
#include "game/framework/names.h"

namespace VYRFramework {

std::string ToBase64(engine::Span);
std::optional<engine::Bytes> FromBase64(std::string_view);  // nothing: it is none

}  // namespace VYRFramework
