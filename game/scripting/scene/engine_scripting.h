#pragma once

#include "engine/core/colour.h"
#include "game/scripting/embedding/compiler.h"
#include "game/scripting/host/properties.h"
#include "game/scripting/scene/object_sandbox.h"

namespace game {

class ModRuntime;

// Ties the scripts of the active session to the scene. Main thread.
struct EngineScripting {
    static EngineScriptingOptions& Options();
    static EngineObjectSandbox& Sandbox();
    static inline engine::Ref<ModRuntime> runtime;

    static std::set<const engine::TypeRecord*> TrustedTypes(EngineScriptFeature);  // types to be trusted by the limits
    static IScriptWorldHost* World() { return Options().world ? Options().world() : nullptr; }
    // A copy that belongs to the scripts; null if a limit refuses it, or nothing runs.
    static engine::SceneObject* Spawn(engine::SceneObject* original, engine::Vec3 position, engine::Quat rotation);

    // The runtime calls these.
    static void Tick();
    static void EndSession();
};

struct EngineScriptConventions {
    static ScriptCompileOptions DefaultCompileOptions(const NameList& extraUsings = {});
};

struct EngineScriptValues {
    static ScriptPropertyTypeMap PropertyTypes();  // the primitives, colours, scene objects and lists of those
    static std::string Format(engine::Colour colour) { return "#" + colour.Hex(true); }
};

// What of the engine is open to scripts, and which of its members are served by the types of scene/api instead.
struct EngineScriptPolicy {
    static ScriptApiPolicy Build(EngineScriptFeature);  // adds to the safe base
    static void Apply(ScriptApiPolicy&, EngineScriptFeature);
    static void AddUsings(ScriptCompileOptions&, EngineScriptFeature);
};

}  // namespace game
