#include "game/scripting/scene/script_runtime.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

namespace game {

using namespace engine;

static void LogAsWarning(std::string_view level, const std::string& message) {
    if (level == "error" || level == "warning") Log::Warning("[Script] " + message);
}

ScriptRuntime& ScriptRuntime::Create(IScriptObjectHost& host, ScriptCompileOptions options, std::string injectedFields,
                                     std::function<bool()> isPlaying, ScriptLog log) {
    SceneObject& object = SceneObject::Create("~ScriptRuntime");
    object.SetHidden(HideFlags::Hidden | HideFlags::NotEditable);
    object.KeepAcrossLoads();
    ScriptRuntime& runtime = object.Add<ScriptRuntime>();
    runtime.manager_.emplace(std::move(options), host, std::move(injectedFields), log ? std::move(log) : LogAsWarning);
    runtime.isPlaying_ = std::move(isPlaying);
    return runtime;
}

void ScriptRuntime::Close() { Destroy(&GetObject()); }

void ScriptRuntime::OnUpdate() {
    if (manager_ && (!isPlaying_ || isPlaying_())) manager_->Tick(Time::Delta());
}

void ScriptRuntime::OnDestroy() {
    if (manager_) manager_->Clear();
}

void ScriptRuntime::Describe(Type<ScriptRuntime>& t) { t.Name("VYRGames.Scripting.Engine.ScriptRuntime").Base<Behaviour>(); }

}  // namespace game
