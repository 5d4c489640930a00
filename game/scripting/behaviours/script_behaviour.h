#pragma once

#include "game/scripting/embedding/compiled_script.h"

namespace game {

// An object of a script, run like a component. Each event is passed on if its class has a method for it.
class ScriptBehaviour {
public:
    explicit ScriptBehaviour(ScriptInstance);

    static ScriptBehaviour Of(const CompiledScript&, std::string_view typeName, const ScriptArguments& = {});
    // Makes an object of the class named Script, Startup, Behaviour, Behavior or Main, or of the only class.
    static ScriptBehaviour Load(const CompiledScript&, const ScriptArguments& = {});
    static std::optional<ScriptBehaviour> TryLoad(const CompiledScript&, const ScriptArguments& = {});
    // Makes a source that declares no class the body of one. `fields` are put first in it.
    static std::string WrapClassless(const std::string& source, std::string_view fields = {});

    void Start() const { instance.Call("Start"); }
    void Update(float dt) const;  // calls Update(dt), or else Update()
    void LateUpdate() const;      // called after all Update of the frame
    void FixedUpdate() const;     // called in each step of the physics
    bool HasLateUpdate() const { return lateUpdate_.has_value(); }
    bool HasFixedUpdate() const { return fixedUpdate_.has_value(); }
    void Destroy() const { instance.Call("Destroy"); }

    bool Has(std::string_view method, std::size_t argumentCount) const { return instance.Has(method, argumentCount); }
    engine::Value Send(std::string_view method, const ScriptArguments& arguments = {}) const {
        return instance.Call(method, arguments);
    }
    const ScriptBehaviour& With(std::string_view field, const engine::Value& value) const {
        return instance.Set(field, value), *this;
    }

    ScriptInstance instance;

private:
    std::optional<ScriptMethodRef> updateWithTime_, update_, lateUpdate_, fixedUpdate_;
};

// The tokens in the texts of a script's UI: "{score}" is a field, "{Title()}" a method.
struct BindingPath {
    static engine::Value Resolve(const ScriptInstance&, std::string_view path);
    // replaces the tokens; {{ and }} stand for braces
    static std::string Format(const ScriptInstance&, std::string_view text);
    static bool HasTokens(std::string_view text);
    static bool Resolves(const ScriptInstance&, std::string_view text);  // whether the script has all that the tokens name
    static std::optional<std::string> SoleToken(std::string_view text);  // the path, if the text is nothing but one token
};

}  // namespace game
