#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/cancel.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/delayed.h"

namespace game {

class TruckRoot;
class GameModeMachine;

// Whose setting decides whether trucks suffer mechanical failures.
enum class MechanicalFailureScope { SinglePlayer, Multiplayer, Championship, Leagues };

// Runs the routines of a mode.
class GameModeBaseCoroutine final : public engine::Behaviour {
public:
    static void Describe(engine::Type<GameModeBaseCoroutine>&);
};

// A mode of the game, such as a menu, the garage or a race. Exactly one is active at a time. The machine calls it in this
// order: Session, Open, Loaded, then ManualUpdate and ManualFixedUpdate until Close and Unload. An object is used only once.
class GameModeBase : public std::enable_shared_from_this<GameModeBase> {
public:
    explicit GameModeBase(std::string typeName);  // "GameModeGarage": others know modes by these names
    virtual ~GameModeBase();

    const std::string typeName;
    engine::CancelSource cancellation;  // fires when the mode is left
    engine::Cancel CancellationToken() const { return cancellation.Token(); }

    // counts visits to the garage, the livery designer and career modes, which increase it in Session
    static inline int sessionVisit = 0;

    virtual bool IsGameplayMode() const { return false; }
    virtual bool ShowsArena() const { return IsGameplayMode(); }  // the loading picture stays until it is seen
    virtual bool IsTimed() const { return false; }
    virtual bool UsesAiTextureMips() const { return IsGameplayMode(); }
    virtual MechanicalFailureScope FailureScope() const { return MechanicalFailureScope::SinglePlayer; }
    virtual std::optional<bool> FailureRule() const { return {}; }  // what a match or a league has decided for all who play

    virtual void Session() {}
    virtual void ManualUpdate(GameModeMachine&) {}
    virtual void ManualFixedUpdate(GameModeMachine&) {}
    virtual engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) { return {}; }
    virtual engine::Task<> Open(GameModeMachine&) { return {}; }
    virtual void Loaded(GameModeMachine&) {}  // called a few frames after Open
    virtual void Unload() {}
    virtual void OnApplicationPause(bool paused) {}
    virtual void Refresh() {}

    // All coroutines end with the mode. After that, no new ones start.
    engine::Routine StartCoroutine(engine::Task<>);
    void StopAllCoroutines();
    Delayed Delay(float seconds, std::function<void()>);
    Delayed Skip(float frames, std::function<void()>);
    void Clean();  // called by the machine

private:
    engine::Ref<GameModeBaseCoroutine> target_;
};

// Implemented by whatever controls the player's truck: a mode, or a runner inside a level.
class IRespawnMode {
public:
    virtual ~IRespawnMode() = default;
    virtual void Respawn() = 0;
    virtual bool CanReloadTruck() const { return false; }
    virtual void OnTruckWillReload(TruckRoot& old) {}
    virtual void OnTruckReloaded(TruckRoot& fresh) {}
    virtual bool CanRepairInPlace() const { return false; }
    virtual void RepairInPlace() {}
};

}  // namespace game
