#include "game/scripting/scene/engine_scripting.h"

#include "engine/core/time.h"
#include "game/scripting/scene/api/api.h"

namespace game {

using namespace engine;

EngineScriptingOptions& EngineScripting::Options() {
    static auto* const options = new EngineScriptingOptions;
    return *options;
}

EngineObjectSandbox& EngineScripting::Sandbox() {
    static auto* const sandbox = new EngineObjectSandbox;
    return *sandbox;
}

std::set<const TypeRecord*> EngineScripting::TrustedTypes(EngineScriptFeature features) {
    const EngineScriptingOptions options{features};
    std::set<const TypeRecord*> types;
    if (options.Has(EngineScriptFeature::Input)) types.insert(&RecordOf<ScriptEngineInput>());
    if (options.Has(EngineScriptFeature::Storage)) types.insert(&RecordOf<Storage>());
    types.insert(&RecordOf<UiApi>());  // trusted, since it only compares trucks
    return types;
}

SceneObject* EngineScripting::Spawn(SceneObject* original, Vec3 position, Quat rotation) {
    IScriptWorldHost* const world = World();
    const auto session = ModSession::Active();
    if (!world || !original || original->IsDestroyed() || !session || !session->AllowSpawn()) return nullptr;
    SceneObject* const copy = world->Spawn(original, position, rotation);
    constexpr std::string_view kCopy = "(Clone)";  // a copy of a copy has this ending only once, too
    if (copy && original->Name().ends_with(kCopy)) copy->SetName(original->Name());
    Sandbox().Adopt(copy);
    return copy;
}

void EngineScripting::Tick() {
    DebugLines::Clear(Time::Now());
    CoroutineApi::Pump();
}

void EngineScripting::EndSession() {
    DebugLines::Clear();
    ObjectApi::Clear();
    ResourcesApi::Clear();
    if (Options().Has(EngineScriptFeature::RestoreOnEnd)) Sandbox().Restore();
    else Sandbox().Forget();
}

ScriptCompileOptions EngineScriptConventions::DefaultCompileOptions(const NameList& extraUsings) {
    ScriptCompileOptions options;
    options.defaultUsings = {"Engine", "System.Collections.Generic"};
    for (const std::string& name : extraUsings)
        if (!name.empty()) options.defaultUsings.push_back(name);
    return options;
}

ScriptPropertyTypeMap EngineScriptValues::PropertyTypes() {
    using enum ScriptPropertyKind;
    return ScriptPropertyTypeMap::Primitives()
        .Add(Color, {"Colour", "Engine.Colour"})
        .Add([](std::string_view field) { return field.ends_with("Prefab") ? Prefab : Object; },
             {"SceneObject", "Engine.SceneObject"})
        .Add(ObjectList, {"SceneObject[]", "Engine.SceneObject[]", "List<SceneObject>", "List<Engine.SceneObject>"});
}

}  // namespace game
