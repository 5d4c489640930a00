#include "game/scripting/behaviours/script_behaviour.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "engine/core/error.h"
#include "game/framework/util/trim.h"
#include "game/scripting/lexing/lexer.h"

namespace game {
namespace {

std::string ChooseClass(const std::vector<std::string>& declared) {
    for (const char* name : {"Script", "Startup", "Behaviour", "Behavior", "Main"})
        if (std::ranges::count(declared, name)) return name;
    if (declared.size() == 1) return declared.front();
    if (declared.empty()) throw engine::InvalidOperation("Script declares no class to load as a behaviour.");
    throw engine::InvalidOperation(fmt::format(
        "Ambiguous script class — name one 'Script' (or pass the class name). Found: {}", fmt::join(declared, ", ")));
}

bool DeclaresClass(const std::string& source) {
    using namespace scripting;
    const std::u16string text = ToUtf16(source);
    const std::vector<Token> tokens = Lexer(text).Lex();
    return std::ranges::adjacent_find(tokens, [](const Token& first, const Token& second) {
               return first.kind == TokenKind::ClassKeyword && second.kind == TokenKind::Identifier;
           }) != tokens.end();
}

}  // namespace

ScriptBehaviour::ScriptBehaviour(ScriptInstance instance)
    : instance(std::move(instance)),
      updateWithTime_(this->instance.FindMethod("Update", 1)),
      update_(this->instance.FindMethod("Update", 0)),
      lateUpdate_(this->instance.FindMethod("LateUpdate", 0)),
      fixedUpdate_(this->instance.FindMethod("FixedUpdate", 0)) {}

ScriptBehaviour ScriptBehaviour::Of(const CompiledScript& script, std::string_view typeName,
                                    const ScriptArguments& arguments) {
    return ScriptBehaviour(script.CreateInstance(typeName, arguments));
}

ScriptBehaviour ScriptBehaviour::Load(const CompiledScript& script, const ScriptArguments& arguments) {
    return Of(script, ChooseClass(script.DeclaredTypes()), arguments);
}

std::optional<ScriptBehaviour> ScriptBehaviour::TryLoad(const CompiledScript& script, const ScriptArguments& arguments) {
    try {
        return Load(script, arguments);
    } catch (const std::exception&) {
        return {};
    }
}

// The line break keeps a comment in the last line from taking the brace.
std::string ScriptBehaviour::WrapClassless(const std::string& source, std::string_view fields) {
    if (DeclaresClass(source)) return source;
    return fmt::format("class Script{{{}{}{}}}", fields, source, source.contains("//") ? "\n" : "");
}

void ScriptBehaviour::Update(float dt) const {
    if (updateWithTime_) instance.Call(*updateWithTime_, {dt});
    else if (update_) instance.Call(*update_);
}
void ScriptBehaviour::LateUpdate() const {
    if (lateUpdate_) instance.Call(*lateUpdate_);
}
void ScriptBehaviour::FixedUpdate() const {
    if (fixedUpdate_) instance.Call(*fixedUpdate_);
}

engine::Value BindingPath::Resolve(const ScriptInstance& instance, std::string_view path) {
    path = Trim(path);
    return path.ends_with("()") ? instance.Call(Trim(path.substr(0, path.size() - 2))) : instance.Get(path);
}

std::string BindingPath::Format(const ScriptInstance& instance, std::string_view text) {
    if (!text.contains('{')) return std::string(text);
    std::string result;
    while (!text.empty()) {
        const bool isDoubled = text.starts_with("{{") || text.starts_with("}}");
        const std::size_t end = text[0] == '{' && !isDoubled ? text.find('}') : text.npos;
        if (end == text.npos) result += text[0];
        else result += Resolve(instance, text.substr(1, end - 1)).Text();
        text.remove_prefix(end == text.npos ? 1 + isDoubled : end + 1);
    }
    return result;
}

bool BindingPath::HasTokens(std::string_view text) { return text.find('}', text.find('{')) != text.npos; }

bool BindingPath::Resolves(const ScriptInstance& instance, std::string_view text) {
    for (std::size_t at = 0; (at = text.find('{', at)) != text.npos;) {
        if (text.substr(at).starts_with("{{")) {
            at += 2;
            continue;
        }
        const std::size_t end = text.find('}', at);
        if (end == text.npos) break;
        const std::string_view token = Trim(text.substr(at + 1, end - at - 1));
        const bool isThere = token.ends_with("()") ? instance.Has(Trim(token.substr(0, token.size() - 2)), 0)
                                                   : instance.FindField(token).has_value();
        if (!isThere) return false;
        at = end + 1;
    }
    return true;
}

std::optional<std::string> BindingPath::SoleToken(std::string_view text) {
    text = Trim(text);
    if (text.rfind('{') != 0 || text.find('}') != text.size() - 1) return {};
    return std::string(Trim(text.substr(1, text.size() - 2)));
}

}  // namespace game
