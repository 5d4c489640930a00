#pragma once

#include "game/run/scripts/local_host.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/scene/mod_runtime.h"

namespace game {

// Runs the scripts of the level that is played: a scripted mode with its mods, or mods beside a built-in mode. There is one
// session at most; starting one ends the last.
class ModSystem final : public engine::Behaviour {
public:
    using Entries = std::vector<const IModEntry*>;

    static ModSystem& Instance();
    static ModSystem* InstanceOrNull() { return instance_.Get(); }

    static bool Unlocked();  // true unless the backend says no, since the game must also be complete without a backend

    // The runner is the host, and goes on with PropertiesReady, RaiseModeStart, and each frame RunTimers and UpdateLevel.
    void StartLevelMode(const IModEntry& mode, const Entries& mods, bool multiplayer);
    // Starts mods, which go on by themselves for as long as the runner exists. Without mods there is no session.
    static void StartBuiltInMods(engine::Behaviour& runner, const Entries& mods);
    static void EndModeSession();

    // For a test drive: takes over what the author has saved meanwhile. True: the mode itself has changed, and must begin anew.
    bool ApplySaves(const Entries&);
    void ApplyValues(const IModEntry&);  // updates only the entry's settings, without a restart

    bool PropertiesReady() const { return mods->PropertiesReady(); }
    void RunTimers();
    void UpdateLevel(float dt);

    // Each calls the method of that name, with "On" for "Raise", in all scripts that have it.
    static void Broadcast(const std::string& eventName, const ScriptArguments& = {});
    static void RaiseModeStart() { Broadcast("OnModeStart"); }
    static void RaiseGo() { Broadcast("OnGo"); }
    static void RaiseTimerEnd() { Broadcast("OnTimerEnd"); }
    static void RaiseModeEnd() { Broadcast("OnModeEnd"); }
    static void RaiseTruckSpawned(Truck truck) { Raise("OnTruckSpawned", truck); }
    static void RaiseTruckDespawned(Truck truck) { Raise("OnTruckDespawned", truck); }
    static void RaiseTruckWrecked(Truck truck) { Raise("OnTruckWrecked", truck); }
    static void RaiseTruckEliminated(Truck truck) { Raise("OnTruckEliminated", truck); }
    static void RaiseTruckHit(Truck truck, Truck other, float impact) { Raise("OnTruckHit", truck, other, impact); }
    static void RaiseCheckpoint(Truck truck, int index) { Raise("OnCheckpoint", truck, index); }
    static void RaiseFinish(Truck truck, bool won) { Raise("OnFinish", truck, won); }
    static void RaiseRespawn(Truck truck) { Raise("OnRespawn", truck); }
    static void RaiseTrickStarted(Truck truck, const std::string& trickName, int multiplier) {
        Raise("OnTrickStarted", truck, trickName, multiplier);
    }
    static void RaiseComboLanded(Truck truck, int multiplier, int score) {
        Raise("OnComboLanded", truck, multiplier, score);
    }
    static void RaiseComboFailed(Truck truck) { Raise("OnComboFailed", truck); }
    static void RaiseOvertime(Truck truck) { Raise("OnOvertime", truck); }

    void OnAwake() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ModSystem>&);

    static inline bool arranging = false;  // what scripts show stays while the game stands still
    static inline bool isOver = false;  // the results of the run cover what scripts show. Stays true until the session ends
    static bool IsMenuOpen();           // whether the pause menu is open. An online match goes on below it

    engine::Ref<ModRuntime> mods;
    UiToolkitSurface& UiSurface() { return *uiSurface_; }  // the surface on which scripts show their documents
    ScriptUi& Ui() { return *scriptUi_; }

private:
    static void Raise(const char* eventName, const auto&... arguments) {
        Broadcast(eventName, {engine::Value(arguments)...});
    }
    void End();
    void UpdateBuiltInMods();

    static inline engine::Ref<ModSystem> instance_;
    engine::Ref<engine::ui::doc::PanelSettings> uiPanel_;
    std::optional<UiToolkitSurface> uiSurface_;
    std::optional<ScriptUi> scriptUi_;
    engine::Ref<engine::Behaviour> builtInRunner_;
    std::unique_ptr<BuiltInModeHost> builtIn_;
    bool builtInStarted_ = false, modeStarted_ = false;
};

}  // namespace game
