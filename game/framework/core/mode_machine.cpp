#include "game/framework/core/mode_machine.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/diagnostics/bug.h"

using namespace engine;

namespace game::Modes {

static std::string NameOf(const IGameMode* mode) { return mode ? mode->Name() : "null"; }

void GameModeMachine::OnAwake() {
    if (instance_) return Destroy(&GetObject());
    instance_ = this;
    GetObject().KeepAcrossLoads();
}

Task<> GameModeMachine::Begin() {
    if (!bootstrap || instance_.Get() != this) co_return;
    const Tracker start = ProgressEvent::CreateTracker("Start");
    const Tracker setup = start->RegisterEvent("", 20), load = start->RegisterEvent("", 80);
    co_await bootstrap->Setup(*setup);
    if (!IsDestroyed()) Load(bootstrap->GetStartupGameMode(), load);
}

GameModeMachine::Tracker GameModeMachine::Load(std::shared_ptr<IGameMode> value, Tracker tracker) {
    if (!value) throw Error("GameMode being switched to cannot be null");
    if (isLoading_)
        throw Error("You cannot load a new mode during " + NameOf(mode.get()) +
                    ".Load(IProgressEvent progress), please move your load to Open instead.");
    Switch(mode, std::move(value), tracker).Forget();
    return tracker;
}

Task<> GameModeMachine::Switch(std::shared_ptr<IGameMode> current, std::shared_ptr<IGameMode> next, Tracker tracker) {
    isLoading_ = true;
    opened_ = false;
    try {
        if (bootstrap) bootstrap->OnLoadStarted(current.get(), *next, *tracker);
        Bug::Breadcrumb("GameMode Switch", {{"previous", NameOf(current.get())}, {"next", NameOf(next.get())}});
        if (current) {
            current->cancellation.Request();
            current->Close();
        }
        next->cancellation = CancelSource();
        if (current) co_await current->Unload();
        co_await next->Load(*tracker);
    } catch (...) {
        isLoading_ = false;
        mode = nullptr;  // it is closed, and must not be closed again
        throw;
    }
    isLoading_ = false;
    mode = next;
    next->Open();
    opened_ = !isLoading_;  // false: the mode has already asked for another one
    if (bootstrap) bootstrap->OnLoadedCompleted(current.get(), *next);
}

void GameModeMachine::Bootstrap::Describe(Type<Bootstrap>& t) {
    t.Name("VYRFramework.GameModeMachine+Bootstrap").Base<DataAsset>();
}

void GameModeMachine::Describe(Type<GameModeMachine>& t) {
    t.Name("VYRFramework.GameModeMachine").Base<Behaviour>();
    t.Field("bootstrap", &GameModeMachine::bootstrap);
}

}  // namespace game::Modes
