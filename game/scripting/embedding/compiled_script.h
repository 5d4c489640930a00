#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/scripting/diagnostic.h"
#include "game/scripting/embedding/limits.h"

// Values go in and come out as engine::Value. An integer that a script has not declared as anything narrower is 64 bits
// wide. What the engine has no form for comes as a handle that can only be handed back: see script_task.h for two of them.
// What a script throws, and does not catch, is thrown on to the caller. Copies of these classes mean the same thing.
namespace game {

namespace scripting {
class ScriptValue;
}
namespace scripting {
struct ScriptField;
struct ScriptMethod;
}  // namespace scripting

using ScriptArguments = engine::List<engine::Value>;

// A member of an instance that is used often. It is looked up once, and only works for that instance.
template <class Member> class ScriptMemberRef {
    friend class ScriptInstance;
    ScriptMemberRef(std::shared_ptr<scripting::ScriptValue> owner, const Member& member)
        : owner_(std::move(owner)), member_(&member) {}

    std::shared_ptr<scripting::ScriptValue> owner_;
    const Member* member_;
};
using ScriptMethodRef = ScriptMemberRef<scripting::ScriptMethod>;
using ScriptFieldRef = ScriptMemberRef<scripting::ScriptField>;

// An object of a script's class. A method or field that it lacks reads as none; calling or setting it does nothing.
class ScriptInstance {
public:
    const std::string& TypeName() const;
    engine::Value Raw() const;  // the instance as a value that can be handed to a script

    bool Has(std::string_view method, std::size_t argumentCount) const {
        return FindMethod(method, argumentCount).has_value();
    }
    engine::Value Call(std::string_view method, const ScriptArguments& = {}) const;
    engine::Value Get(std::string_view field) const;
    void Set(std::string_view field, const engine::Value&) const;  // a list becomes a List if the field is declared as one

    std::optional<ScriptMethodRef> FindMethod(std::string_view name, std::size_t argumentCount) const;
    std::optional<ScriptFieldRef> FindField(std::string_view name) const;
    engine::Value Call(const ScriptMethodRef&, const ScriptArguments& = {}) const;
    engine::Value Get(const ScriptFieldRef&) const;
    void Set(const ScriptFieldRef&, const engine::Value&) const;

private:
    friend class CompiledScript;
    explicit ScriptInstance(std::shared_ptr<scripting::ScriptValue> object) : object_(std::move(object)) {}

    std::shared_ptr<scripting::ScriptValue> object_;
};

class CompiledScript {
public:
    CompiledScript(std::shared_ptr<scripting::ScriptValue> program, std::vector<ScriptDiagnostic> diagnostics)
        : program_(std::move(program)), diagnostics_(std::move(diagnostics)) {}

    bool IsValid() const { return program_ != nullptr; }
    const std::vector<ScriptDiagnostic>& Diagnostics() const { return diagnostics_; }
    std::vector<std::string> DeclaredTypes() const;

    // The top-level statements. Gives the value of the last, if it is an expression, or what one of them returns.
    engine::Value Evaluate(const ScriptHost& = ScriptHost::Default()) const;
    ScriptInstance CreateInstance(std::string_view typeName, const ScriptArguments& = {}) const;
    engine::Value Invoke(std::string_view functionName, const ScriptArguments& = {}) const;

    bool operator==(const CompiledScript& other) const { return program_ == other.program_; }

private:
    std::shared_ptr<scripting::ScriptValue> program_;
    std::vector<ScriptDiagnostic> diagnostics_;
};

}  // namespace game
