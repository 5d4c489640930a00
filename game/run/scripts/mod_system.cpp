#include "game/run/scripts/mod_system.h"

#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/events.h"
#include "game/run/scripts/game_ui.h"
#include "game/run/scripts/host_services.h"
#include "game/run/scripts/match.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"
#include "game/shell/services/game_config.h"

using namespace engine;

namespace game {

static constexpr int UiSortingOrder = 145;  // above the HUD of scripts, below the drive controls

// Tells authors of event functions with the wrong number of parameters, which would never be called.
static void TellOfUnheardEvents(ModRuntime& mods) {
    constexpr std::size_t kMostParameters = 5;
    for (const ModScriptPtr& script : mods.Session()->Scripts()) {
        for (const char* touch : {"OnCollisionEnter", "OnCollisionExit", "OnTriggerEnter", "OnTriggerExit"})
            for (std::size_t given = 0; given <= 1; given++)
                if (script->behaviour.Has(touch, given))
                    mods.ReportError(
                        fmt::format("{}: {} is never called: a script of the level has no body of its own. "
                                    "OnTruckHit and OnCheckpoint tell what trucks touch",
                                    script->path, touch));
        for (const ScriptEvent& event : ScriptEvents()) {
            const std::size_t count = event.ParameterCount();
            // may also take the length of the frame, so both forms are right
            if (event.name == std::string_view("Update")) continue;
            for (std::size_t given = 0; given <= kMostParameters && !script->behaviour.Has(event.name, count); given++)
                if (script->behaviour.Has(event.name, given))
                    mods.ReportError(fmt::format("{}: {} is never called: it takes {} parameter(s), not {}", script->path,
                                                 event.name, count, given));
        }
    }
}

ModSystem& ModSystem::Instance() {
    if (instance_) return *instance_;
    SceneObject& object = SceneObject::Create("~ModSystem");
    object.KeepAcrossLoads();
    return *(instance_ = &object.Add<ModSystem>());
}

void ModSystem::OnAwake() {
    static HostServices services;
    mods = &ModRuntime::Create(GetObject(), services, ScriptEnvironment::Loader());
    uiPanel_ = &CreateScriptPanel(UiSortingOrder);
    uiSurface_.emplace(*uiPanel_, &services, &GetTransform());
    scriptUi_.emplace(*uiSurface_, EngineModClock::Instance());
    scriptUi_->inputAllowed = [] { return !IsMenuOpen(); };
    scriptUi_->localPlayer = &Trucks::Player;
    EngineScripting::Options() = {.features = EngineScriptFeature::All,
                                  .level = &services,
                                  .world = []() -> IScriptWorldHost* { return Match::host; },
                                  .localPlayer = &Trucks::Player,
                                  .assets = &services,
                                  .reservedInput = &services,
                                  .scriptUi = &*scriptUi_,
                                  .showsDebugLines = &RuntimeEditorPlayMode::IsPlayModeActive};
}

void ModSystem::OnDestroy() {
    End();
    EngineScripting::Options() = {};
    Destroy(uiPanel_.Get());
}

void ModSystem::StartLevelMode(const IModEntry& mode, const Entries& mods, bool multiplayer) {
    End();
    this->mods->StartSession(&mode, mods, {.multiplayer = multiplayer});
    TellOfUnheardEvents(*this->mods);
}

bool ModSystem::Unlocked() { return GameConfig::IsFeatureEnabled("communityGameModes", true); }

void ModSystem::StartBuiltInMods(Behaviour& runner, const Entries& mods) {
    EndModeSession();
    if (mods.empty() || !Unlocked()) return;
    ModSystem& self = Instance();
    self.builtInRunner_ = &runner;
    self.builtIn_ = std::make_unique<BuiltInModeHost>();
    self.mods->StartSession(nullptr, mods, {.timers = false});
    TellOfUnheardEvents(*self.mods);
}

void ModSystem::EndModeSession() {
    isOver = false;
    if (instance_) instance_->End();
}

void ModSystem::End() {
    if (mods) mods->EndSession();
    scriptUi_->Clear();
    TruckInput::ResetAll();
    GameUI::ResetAll();
    builtIn_.reset();
    builtInRunner_ = nullptr;
    builtInStarted_ = modeStarted_ = false;
}

bool ModSystem::IsMenuOpen() { return GameModeMachine::IsPaused() || UIPause::IsPaused(); }

void ModSystem::OnUpdate() {
    // Also without scripts of one's own: in a match, a guest sees what the host's show, and it would lie over their menu.
    uiSurface_->SetPaused(isOver || (IsMenuOpen() && !arranging));
    if (!mods->Session()) return;
    scriptUi_->Tick();
    if (builtIn_) UpdateBuiltInMods();
}

void ModSystem::OnPhysics() {
    if (const auto session = mods->Session()) session->FixedUpdate();
}

void ModSystem::OnLateUpdate() {
    const auto session = mods->Session();
    if (!session) return;
    if (Time::Delta() > 0) session->LateUpdate();
    TruckInput::LateTick();
    GameUI::Tick();
}

void ModSystem::UpdateBuiltInMods() {
    if (!builtInRunner_) return End();
    if (!PropertiesReady()) return;
    builtIn_->Tick();
    if (!std::exchange(builtInStarted_, true)) RaiseModeStart();
    UpdateLevel(Time::Delta());
}

void ModSystem::RunTimers() {
    if (const auto session = mods->Session()) session->RunTimers();
}

void ModSystem::UpdateLevel(float dt) {
    mods->Tick(dt, [this] { return builtIn_ || (Match::host && Match::host->Running()); });
}

bool ModSystem::ApplySaves(const Entries& entries) {
    const auto session = mods->Session();
    return session && !session->options.multiplayer && ModLiveReload(*mods).ApplySaves(entries, modeStarted_);
}

void ModSystem::ApplyValues(const IModEntry& entry) { ModLiveReload(*mods).ApplyValues(entry, modeStarted_); }

void ModSystem::Broadcast(const std::string& eventName, const ScriptArguments& arguments) {
    if (!instance_ || !instance_->mods) return;
    if (eventName == "OnModeStart") instance_->modeStarted_ = true;
    instance_->mods->Broadcast(eventName, arguments);
}

// No namespace in its name, so that scripts can't use it.
void ModSystem::Describe(Type<ModSystem>& t) { t.Name("ModSystem").Base<Behaviour>(); }

}  // namespace game
