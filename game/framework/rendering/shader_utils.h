#pragma once

#include <cstdint>
#include <string_view>

#include "engine/render/shader.h"

namespace engine {
class TypeRecord;
}

namespace game::ShaderUtils {

engine::Shader& FindShader(std::string_view name);  // for one that must be there: throws an Error that names it

// Of the keywords "PREFIX" + "MEMBER", one for each member of an enumeration, switches those on whose member includes every
// bit of the value, for all shaders. The others go off.
void SetGlobalKeywordFromEnum(const engine::TypeRecord& enumType, int64_t value, std::string_view prefix);

}  // namespace game::ShaderUtils
