#pragma once

#include <cstdint>
#include <string_view>

#include "engine/render/shader.h"

namespace engine {
class TypeRecord;
}

namespace game::ShaderUtils {

engine::Shader& FindShader(std::string_view name);  // throws an Error with the shader's name if it is missing

// For each member of an enumeration there is a keyword "PREFIX" + "MEMBER". Switches on, for all shaders, the keywords of
// members that include every bit of the value, and switches off the others.
void SetGlobalKeywordFromEnum(const engine::TypeRecord& enumType, int64_t value, std::string_view prefix);

}  // namespace game::ShaderUtils
