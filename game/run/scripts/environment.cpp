#include "game/run/scripts/environment.h"

#include "engine/types/type.h"
#include "game/run/scripts/game_ui.h"
#include "game/run/scripts/level_references.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/trucks.h"
#include "game/run/scripts/world.h"
#include "game/scripting/scene/engine_scripting.h"

namespace game::ScriptEnvironment {
namespace {

using engine::RecordOf;

constexpr EngineScriptFeature EngineFeatures = EngineScriptFeature::All;
constexpr const char* kPreamble = "Engine.SceneObject gameObject;Engine.Transform transform;";

void AddNotes(std::map<std::string, std::string>& notes) {
    const std::string waiting = "use a coroutine with yield return new WaitForSeconds(seconds), Invoke, or Match.After.";
    for (const char* name : {"System.IO", "Engine.Application.persistent", "Engine.Application.installed"})
        notes[name] = "Scripts cannot use files; save values with PlayerPrefs or Storage.";
    notes["System.Threading"] = "Scripts run on the game's thread only; to wait or repeat, " + waiting;
    notes["System.Threading.Tasks"] = "async and Task are not supported; " + waiting;
    for (const char* name : {"System.Net", "Engine.Net"})
        notes[name] = "Scripts cannot use the network; in multiplayer the game syncs the match for you.";
    notes["Engine.Scenes"] = "Scripts cannot load scenes; end the match with Match.End(winner).";
    notes["Engine.Application.Quit"] = "Scripts cannot quit the game; end the match with Match.End(winner).";
    notes["Engine.Resources"] = "Load and LoadAll work over the level editor's prop catalog.";
    notes["Engine.Object.KeepAcrossLoads"] = "Script objects last for the match; there is no scene change to survive.";
    notes["CarController"] =
        "Reach trucks through the Trucks API (Trucks.Position, Trucks.Health...); a truck's own objects and components are "
        "not the script's.";
    std::string& input = notes["Engine.Input"];
    input = input.substr(0, input.find(". ")) + ". The pause and back keys never show. To drive a truck use TruckInput.";
}

ScriptApiPolicy BuildScriptPolicy() {
    ScriptApiPolicy policy = EngineScriptPolicy::Build(EngineFeatures);
    policy.allowedNamespaces.push_back("KRB.Scripting");
    for (const char* name : {"ScriptGravityScale", "ScriptEntry", "ScriptDriveInput"})
        policy.deniedTypes.push_back(std::string("KRB.Scripting.") + name);
    AddNotes(policy.notes);
    return policy;
}

ScriptExecutionLimits BuildScriptLimits() {
    ScriptExecutionLimits limits{.wallClockBudgetMs = 16,
                                 .maxAllocationElements = 1'000'000,
                                 .maxTotalAllocationElements = 16'000'000,
                                 .trustedHostTypes = EngineScripting::TrustedTypes(EngineFeatures),
                                 .objectSandbox = &EngineScripting::Sandbox(),
                                 .callbacks = &ModSessionCallbacks::Instance()};
    limits.trustedHostTypes.insert({&RecordOf<Match>(), &RecordOf<Trucks>(), &RecordOf<Zone>(), &RecordOf<World>(),
                                    &RecordOf<Tricks>(), &RecordOf<Calc>(), &RecordOf<TruckInput>(), &RecordOf<GameUI>(),
                                    &RecordOf<Hud>()});
    return limits;
}

ScriptCompileOptions BuildCompileOptions() {
    ScriptCompileOptions options = EngineScriptConventions::DefaultCompileOptions({"KRB.Scripting", "System.Collections"});
    EngineScriptPolicy::AddUsings(options, EngineFeatures);
    options.policy = BuildScriptPolicy();
    options.limits = BuildScriptLimits();
    return options;
}

}  // namespace

const ModScriptLoader& Loader() {
    static const auto* const loader =
        new ModScriptLoader{BuildCompileOptions(), EngineScriptValues::PropertyTypes(), kPreamble};
    return *loader;
}

const ScriptEntryContext& EntryContext() {
    static const ScriptEntryContext context{
        Loader(), [](const std::string& stored) { return ScriptEntityId::Resolve(stored) != nullptr; }};
    return context;
}

}  // namespace game::ScriptEnvironment
