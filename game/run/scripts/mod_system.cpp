#include "game/run/scripts/mod_system.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/host_services.h"
#include "game/run/scripts/match.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace KRB::Scripting {

using namespace SceneModding;

static constexpr int UiSortingOrder = 145;  // above their HUD, below the drive controls

ModSystem& ModSystem::Instance() {
    if (_instance) return *_instance;
    SceneObject& object = SceneObject::Create("~ModSystem");
    object.KeepAcrossLoads();
    return *(_instance = &object.Add<ModSystem>());
}

void ModSystem::OnAwake() {
    static HostServices services;
    Mods = &ModRuntime::Create(GetObject(), services, ScriptEnvironment::Loader());
    _uiPanel = &game::CreateScriptPanel(UiSortingOrder);
    _uiSurface.emplace(*_uiPanel, &services, &GetTransform());
    _scriptUi.emplace(*_uiSurface, EngineModClock::Instance());
    _scriptUi->InputAllowed = [] { return !game::GameModeMachine::IsPaused(); };
    EngineScripting::Options() = {.Features = EngineScriptFeature::All,
                                  .Level = &services,
                                  .World = []() -> IScriptWorldHost* { return Match::Host; },
                                  .Assets = &services,
                                  .ReservedInput = &services,
                                  .ScriptUi = &*_scriptUi};
}

void ModSystem::OnDestroy() {
    End();
    EngineScripting::Options() = {};
    Destroy(_uiPanel.Get());
}

void ModSystem::StartLevelMode(const IModEntry& mode, const Entries& mods, bool multiplayer) {
    End();
    Mods->StartSession(&mode, mods, {.Multiplayer = multiplayer});
}

void ModSystem::StartBuiltInMods(Behaviour& runner, const Entries& mods) {
    EndModeSession();
    if (mods.empty()) return;
    ModSystem& self = Instance();
    self._builtInRunner = &runner;
    self._builtIn = std::make_unique<BuiltInModeHost>();
    self.Mods->StartSession(nullptr, mods, {.Timers = false});
}

void ModSystem::EndModeSession() {
    if (_instance) _instance->End();
}

void ModSystem::End() {
    if (Mods) Mods->EndSession();
    _scriptUi->Clear();
    TruckInput::ResetAll();
    _builtIn.reset();
    _builtInRunner = nullptr;
    _builtInStarted = false;
}

void ModSystem::OnUpdate() {
    if (!Mods->Session()) return;
    _scriptUi->Tick();
    _uiSurface->SetPaused(game::GameModeMachine::IsPaused());
    if (_builtIn) UpdateBuiltInMods();
}

void ModSystem::UpdateBuiltInMods() {
    if (!_builtInRunner) return End();
    if (!PropertiesReady()) return;
    _builtIn->Tick();
    if (!std::exchange(_builtInStarted, true)) RaiseModeStart();
    UpdateLevel(Time::Delta());
}

void ModSystem::RunTimers() {
    if (const auto session = Mods->Session()) session->RunTimers();
}

void ModSystem::UpdateLevel(float dt) {
    Mods->Tick(dt, [this] { return _builtIn || (Match::Host && Match::Host->Running()); });
}

void ModSystem::Broadcast(const std::string& eventName, const ScriptArguments& arguments) {
    if (_instance && _instance->Mods) _instance->Mods->Broadcast(eventName, arguments);
}

// Not in the namespace that is open to scripts.
void ModSystem::Describe(Type<ModSystem>& t) { t.Name("ModSystem").Base<Behaviour>(); }

}  // namespace KRB::Scripting
