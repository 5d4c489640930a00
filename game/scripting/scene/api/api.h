#pragma once

#include "game/scripting/scene/engine_scripting.h"

// What scripts call in place of the engine. Their members are in the registry only: see the Describe of each.
namespace game {

struct ObjectApi {
    static void DestroyForScript(engine::Object*);  // what belongs to the level is only hidden or switched off
    static void Clear();                            // call it when the session ends
    static void Describe(engine::Type<ObjectApi>&);
};

// Coroutines, delayed calls and delayed destructions. They end with the script that began them.
struct CoroutineApi {
    static void DestroyLater(engine::Object*, float seconds);
    static void Pump();  // call it each frame
    static void Clear();
    static void Describe(engine::Type<CoroutineApi>&);
};

// Lines that only the author of a script sees, in a test drive.
struct DebugLines {
    static void Clear(double until = 0);  // removes lines whose time is over by then; 0: removes all
};

struct ResourcesApi {
    static void Clear();
    static void Describe(engine::Type<ResourcesApi>&);
};

struct ScriptEngineInput {
    static void Describe(engine::Type<ScriptEngineInput>&);
};

struct UiApi {
    static void Describe(engine::Type<UiApi>&);
};

struct Storage {
    static void Describe(engine::Type<Storage>&);
};

ModScriptPtr CurrentScript();  // null outside the scripts of a session
void ReportLimit(std::string kind, std::string phrase, ScriptArguments);

bool IsFinite(engine::Vec3);
inline bool IsFinite(engine::Quat q) { return IsFinite(engine::Vec3{q.x + q.w, q.y, q.z}); }
inline bool AreFinite(auto... values) { return (IsFinite(values) && ...); }

}  // namespace game
