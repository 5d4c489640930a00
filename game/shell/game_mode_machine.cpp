#include "game/shell/game_mode_machine.h"

#include "engine/app/machine.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/kit.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/framework/core/keeps_program.h"
#include "game/framework/core/pausable.h"
#include "game/framework/core/time_scale.h"
#include "game/online/backend/account_platform.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/generator.h"
#include "game/shell/playtime_tracker.h"

using namespace engine;

namespace game {

static constexpr int LowMemoryMB = 3072;
static constexpr int kStartScene = 0;

GameModeMachine* GameModeMachine::Instance() {
    static Ref<GameModeMachine> known;
    if (!known) known = Find::First<GameModeMachine>();
    return known.Get();
}

bool GameModeMachine::IsIn(std::string_view typeName) {
    const GameModeMachine* machine = Instance();
    return machine && machine->mode && !loading && machine->mode->typeName == typeName;
}

float GameModeMachine::GameplaySessionTime() {
    const GameModeMachine* machine = Instance();
    return machine ? machine->sessionGameplayTime_ : 0;
}

bool GameModeMachine::LowMemoryDevice() { return Machine::Facts().memory <= LowMemoryMB; }

void GameModeMachine::OnAwake() {
    loading = true;
    loaded = isPaused_ = false;
    nativePlatform = NativePlatform(std::make_shared<AccountPlatform>());
    NativePlatform::ofGame = &nativePlatform;
    CloudSaveController::mayAutoSave = [](bool forced) { return !loading && (forced || IsIn("GameModeMainMenu")); };
    sceneLoaded_ = Scenes::Loaded.Add([this](Scene scene) {
        if (scene.Index() == kStartScene) Destroy(&GetObject());  // the game begins anew, with another machine
    });
}

void GameModeMachine::OnStart() {
    if (startsGame) StartGame().Forget();
    else started_ = loaded = true;
}

void GameModeMachine::OnUpdate() {
    if (!started_) return;
    if (startsGame) PlaytimeTracker::UpdatePlaytime();
    if (!mode) return;
    Generator::Global::ManualUpdate();
    // A copy keeps the mode alive, since it may switch to the next one meanwhile
    if (!loading) std::shared_ptr(mode)->ManualUpdate(*this);
}

void GameModeMachine::OnPhysics() {
    if (mode && !loading) std::shared_ptr(mode)->ManualFixedUpdate(*this);
}

void GameModeMachine::OnDestroy() {
    if (NativePlatform::ofGame == &nativePlatform) {
        NativePlatform::ofGame = nullptr;
        CloudSaveController::mayAutoSave = {};
    }
    if (mode) mode->cancellation.Request();
}

void GameModeMachine::SaveAll() const {
    if (!startsGame || !started_) return;
    PlaytimeTracker::ForceSave();
    Database::SaveProfile();
}

void GameModeMachine::OnApplicationPause(bool paused) {
    if (paused) SaveAll();
    else Database::RevalidateOnResume();
    if (mode) mode->OnApplicationPause(paused);
}

// However the program ends, the mode is left as it is by the menu: it saves what the player made, and ends their session.
void GameModeMachine::OnApplicationQuit() {
    SaveAll();
    if (mode) LeaveForGood().Forget();
}

Task<> GameModeMachine::LeaveForGood() {
    const KeepsProgram keeps;
    co_await NextFrame();  // until then, all others have heard that the program ends
    co_await Until([this] { return !changingMode_; });
    loading = true;
    if (mode) co_await Leave(mode, nullptr);
    if (Database::Opened()) Database::Save();
}

// Ending a pause is never refused: a mode that closes while the game is paused would leave time standing for the next.
void GameModeMachine::Pause(bool pause) {
    if (!pause || !ui::sprite::Kit::Blocked()) Pause(pause, false);
}

void GameModeMachine::Pause(bool pause, bool) {
    static auto& standstill = *new Timescale::TimescaleSource;  // never destroyed: what it cancels would be gone by then
    isPaused_ = pause;
    standstill = pause ? Timescale::Set(0) : Timescale::TimescaleSource();
    for (Pausable* component : Find::All<Pausable>()) {
        if (pause) component->OnPause();
        else component->OnUnpause();
    }
}

void GameModeMachine::Describe(Type<GameModeMachine>& t) {
    t.Name("GameModeMachine").Base<Behaviour>();
    t.Field("startsGame", &GameModeMachine::startsGame);
    t.Property("Instance", &GameModeMachine::Instance);
}

// expect mode GameModeMainMenu: waits until the game has settled in it
static Task<> ExpectMode(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say the name of a mode");
    const auto name = [] {
        const GameModeMachine* machine = GameModeMachine::Instance();
        return machine && machine->mode && !GameModeMachine::loading ? machine->mode->typeName : "none";
    };
    for (const double latest = Time::Real() + 60; name() != words[0]; co_await NextFrame())
        if (Time::Real() > latest) throw Error("The game is in " + name());
}
static const TourStep expectMode{"expect mode", &ExpectMode};

}  // namespace game
