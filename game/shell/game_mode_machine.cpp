#include "game/shell/game_mode_machine.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/names.h"
#include "game/levels/career/game_mode_freestyle.h"
#include "game/shell/factory/generator.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/pausable.h"

using namespace engine;

namespace game {

static constexpr int kFirstTruck = 7;

GameModeMachine* GameModeMachine::Instance() {
    static Ref<GameModeMachine> known;
    if (!known) known = Find::First<GameModeMachine>();
    return known.Get();
}

float GameModeMachine::GameplaySessionTime() {
    const GameModeMachine* machine = Instance();
    return machine ? machine->sessionGameplayTime : 0;
}

void GameModeMachine::OnAwake() {
    Loading = true;
    Loaded = isPaused = false;
}

void GameModeMachine::OnStart() { StartGame().Forget(); }

Task<> GameModeMachine::StartGame() {
    if (startsGame) co_await Database::OpenAsync();
    started = true;
    if (startsGame) {
        // Until there is a main menu where a new player buys his first truck, he gets one, and drives at once.
        if (!Database::Truck(Database::profile->truck)) Database::profile->truck = kFirstTruck;
        SetMode(std::make_shared<GameModeFreestyle>(1, false, true, false));
    }
    Loaded = true;
}

void GameModeMachine::OnUpdate() {
    if (!started || !mode) return;
    Generator::Global::ManualUpdate();
    if (!Loading) mode->ManualUpdate(*this);
}

void GameModeMachine::OnPhysics() {
    if (mode && !Loading) mode->ManualFixedUpdate(*this);
}

void GameModeMachine::OnDestroy() {
    if (mode) mode->Cancellation.Request();
}

void GameModeMachine::OnApplicationPause(bool paused) {
    if (mode) mode->OnApplicationPause(paused);
}

void GameModeMachine::OnApplicationQuit() {}

void GameModeMachine::Pause(bool pause) {
    static auto& standstill = *new Timescale::TimescaleSource;  // never destroyed: what it cancels would be gone by then
    isPaused = pause;
    standstill = pause ? Timescale::Set(0) : Timescale::TimescaleSource();
    for (Pausable* component : Find::All<Pausable>()) {
        if (pause) component->OnPause();
        else component->OnUnpause();
    }
}

void GameModeMachine::Describe(Type<GameModeMachine>& t) {
    t.Name("GameModeMachine").Base<Behaviour>();
    t.Field("startsGame", &GameModeMachine::startsGame);
}

// expect mode GameModeMainMenu: waits until the game has settled in it
static Task<> ExpectMode(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say the name of a mode");
    const auto name = [] {
        const GameModeMachine* machine = GameModeMachine::Instance();
        return machine && machine->mode && !GameModeMachine::Loading ? machine->mode->typeName : "none";
    };
    for (const double latest = Time::Real() + 60; name() != words[0]; co_await NextFrame())
        if (Time::Real() > latest) throw Error("The game is in " + name());
}
static const TourStep expectMode{"expect mode", &ExpectMode};

}  // namespace game
