#include "game/framework/rendering/shader_utils.h"

#include <string>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/render/shader.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"

using namespace engine;

namespace game::ShaderUtils {

Shader& FindShader(std::string_view name) {
    if (auto* shader = Assets::Load<Shader>(name)) return *shader;
    throw Error("There is no shader " + std::string(name));
}

void SetGlobalKeywordFromEnum(const TypeRecord& enumType, int64_t value, std::string_view prefix) {
    for (const Member& member : enumType.Members()) {
        std::string keyword(prefix);
        for (const char c : member.Name()) keyword += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
        const bool on = (*Convert(member.Get(), RecordOf<int64_t>())->As<int64_t>() & value) == value;
        if (on == Shader::Keyword(keyword)) continue;
        Shader::SetKeyword(keyword, on);
        Log::Info((on ? "Enabling shader keyword: " : "Disabling shader keyword: ") + keyword);
    }
}

}  // namespace game::ShaderUtils
