// From one mode to the next.
#include <fmt/format.h>

#include "engine/audio/audio.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/qa/core/snagwire.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

// Black, as long as no other camera draws. On the way into a game, a picture too.
struct GameModeMachine::Cover {
    Ref<SceneObject> camera;
    DialogUtil::Spinner spinner;

    explicit Cover(bool showsPicture) {
        if (showsPicture) {
            LoadingBackground::Show(nullptr, kSpinnerOrder);
            spinner = DialogUtil::ShowSpinner(
                {"LOADING...", "LOADING..."},
                {.opacity = SpinnerDialogOpacityOption::Invisible, .canvasSortingOrder = kSpinnerOrder});
        }
        SceneObject& object = SceneObject::Create("LoadingCamera");
        auto& black = object.Add<Camera>();
        black.SetClearing(ClearWith::Colour);
        black.SetBackground({0, 0, 0, 1});
        black.SetOrder(-1000);
        black.SetMask(0);
        object.KeepAcrossLoads();
        camera = &object;
    }
    Cover(const Cover&) = delete;
    ~Cover() {
        Destroy(camera.Get());
        if (!spinner) return;
        spinner->Dispose();
        LoadingBackground::Hide();
    }

    static constexpr int kSpinnerOrder = 1000;
};

void GameModeMachine::SetMode(std::shared_ptr<GameModeBase> next) { ChangeModeAsync(std::move(next)).Forget(); }

Task<> GameModeMachine::ChangeModeAsync(std::shared_ptr<GameModeBase> next) {
    const int request = ++modeChangeRequest;
    while (changingMode) {
        co_await NextFrame(Life());
        if (modeChangeRequest == request) continue;
        if (next) next->Clean();
        co_return;
    }
    changingMode = true;
    const std::string name = next ? next->typeName : "";
    std::exception_ptr failure;
    {
        const Cover cover(next && next->IsGameplayMode());
        try {
            OnLoading.Raise(name);
            co_await Switch(next);
        } catch (...) {
            failure = std::current_exception();
        }
        OnLoadingComplete.Raise(name);
        co_await NextFrame(Life());
    }
    changingMode = false;
    if (failure) std::rethrow_exception(failure);
}

Task<> GameModeMachine::Switch(std::shared_ptr<GameModeBase> next) {
    Loading = true;
    const std::shared_ptr<GameModeBase> previous = std::exchange(mode, next);
    if (previous) co_await Leave(previous, next);
    if (next) co_await Enter(next);
    Loading = false;
}

Task<> GameModeMachine::Leave(std::shared_ptr<GameModeBase> previous, std::shared_ptr<GameModeBase> next) {
    if (previous->IsGameplayMode()) sessionGameplayTime += float(Time::Now() - currentModeStartTime);
    Snagwire::MemoryMark("mode: exit " + previous->typeName);
    previous->Cancellation.Request();
    co_await previous->Close(*this, next);
    previous->Unload();
    previous->Clean();
}

Task<> GameModeMachine::Enter(std::shared_ptr<GameModeBase> next) {
    next->Session();
    if (next->IsGameplayMode()) currentModeStartTime = Time::Now();
    Snagwire::MemoryMark("mode: enter " + next->typeName);
    co_await next->Open(*this);
    co_await Frames(5, Life());
    Audio::SetPaused(false);
    next->Loaded(*this);
}

}  // namespace game
