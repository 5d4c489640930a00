#pragma once

#include <cstdint>
#include <string_view>

#include "engine/types/record.h"
#include "game/framework/names.h"

namespace VYRFramework::ShaderUtils {

// Of the keywords "PREFIX" + "MEMBER", one for each member of an enumeration, switches those on whose member includes every
// bit of the value, for all shaders. The others go off.
void SetGlobalKeywordFromEnum(const engine::TypeRecord& enumType, int64_t value, std::string_view prefix);

}  // namespace VYRFramework::ShaderUtils
