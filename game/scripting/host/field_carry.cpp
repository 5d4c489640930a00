#include "game/scripting/host/field_carry.h"

#include "game/framework/util/trim.h"
#include "game/scripting/host/declared_fields.h"
#include "game/scripting/vm/conversions.h"

namespace game {
namespace {

std::string WithSingleBlanks(std::string_view text) {
    std::string result;
    char quote = 0;
    bool isEscaped = false;
    for (const char letter : Trim(text)) {
        if (quote || !std::isspace(uint8_t(letter))) result += letter;
        else if (!result.ends_with(' ')) result += ' ';

        if (std::exchange(isEscaped, false)) continue;
        if (!quote) quote = letter == '"' || letter == '\'' ? letter : 0;
        else if (letter == quote) quote = 0;
        else isEscaped = letter == '\\';
    }
    return result;
}

bool IsPlainData(const engine::Value& value) {
    return !value.Type() || (value.Type()->GetKind() <= engine::Kind::Struct && !value.As<scripting::ScriptValue>());
}

}  // namespace

std::vector<ModPrivateField> ModFieldCarry::PrivateFields(const std::string& source) {
    const DeclaredFields fields("class Script{" + source + "\n}");
    std::vector<ModPrivateField> found;
    for (const DeclaredFields::Field& field : fields.all) {
        const std::string initializer = ToUtf8(fields.text.substr(field.equalsAt, field.endAt - field.equalsAt)).erase(0, 1);
        if (!field.isPublic) found.push_back({field.declarator.name, field.typeName, WithSingleBlanks(initializer)});
    }
    return found;
}

ModFieldCarry ModFieldCarry::Capture(const ScriptBehaviour& behaviour, const std::string& source) {
    ModFieldCarry carry;
    for (const ModPrivateField& field : PrivateFields(source))
        if (const engine::Value value = behaviour.instance.Get(field.name); IsPlainData(value)) carry.values_[field] = value;
    return carry;
}

int ModFieldCarry::ApplyTo(const ScriptBehaviour& behaviour, const std::string& newSource) const {
    int written = 0;
    for (const ModPrivateField& field : PrivateFields(newSource))
        if (const auto kept = values_.find(field); kept != values_.end())
            behaviour.With(field.name, kept->second), written++;
    return written;
}

}  // namespace game
