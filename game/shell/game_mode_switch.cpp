// How the game gets from one mode to the next.
#include <fmt/format.h>

#include <algorithm>

#include "engine/audio/audio.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/warm_up.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/kit.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/player.h"
#include "game/framework/core/error_display.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/loading_background.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

constexpr std::string_view kInputLock = "default";
constexpr int kSpinnerOrder = 1000;
constexpr int kSettlingFrames = 5;  // between Open and Loaded
constexpr int kMostUnseenFrames = 30;

// Covers the change of modes: black as long as no other camera draws, with a picture on the way into a game. Sprite menus
// take no input meanwhile.
class Cover {
public:
    explicit Cover(bool showsPicture) {
        if (showsPicture) {
            LoadingBackground::Show(nullptr, kSpinnerOrder);
            spinner_ = DialogUtil::ShowSpinner(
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
        camera_ = &object;
        ui::sprite::Kit::Lock(kInputLock);
    }
    Cover(const Cover&) = delete;
    ~Cover() {
        ui::sprite::Kit::Unlock(kInputLock);
        Destroy(camera_.Get());
        if (!spinner_) return;
        spinner_->Dispose();
        LoadingBackground::Hide();
    }

private:
    Ref<SceneObject> camera_;
    DialogUtil::Spinner spinner_;
};

// Waits until a camera shows something. Modes that begin with a race of their own have none before it.
Task<> UntilSomethingIsSeen(Cancel life) {
    const auto shows = [](const Camera* camera) {
        const bool isBackdrop = camera->Clearing() == ClearWith::Sky || camera->Clearing() == ClearWith::Colour;
        return isBackdrop && !camera->Target() && camera->Mask() != 0;
    };
    for (int frames = 0; frames < kMostUnseenFrames && std::ranges::none_of(Camera::All(), shows); frames++)
        co_await NextFrame(life);
}

std::string CurrentLevelName() { return LevelAsset::current ? LevelAsset::current->levelName : ""; }

}  // namespace

void GameModeMachine::SetMode(std::shared_ptr<GameModeBase> next) { ChangeModeAsync(std::move(next)).Forget(); }

Task<> GameModeMachine::ChangeModeAsync(std::shared_ptr<GameModeBase> next) {
    if (!Lifecycle::Playing()) {  // a mode that closes at the program's end may ask for another one
        if (next) next->Clean();
        co_return;
    }
    const int request = ++modeChangeRequest_;
    while (changingMode_) {
        co_await NextFrame(Life());
        if (modeChangeRequest_ == request) continue;
        if (next) next->Clean();
        co_return;
    }
    changingMode_ = true;
    const std::string name = next ? next->typeName : "";
    std::exception_ptr failure;
    {
        const Cover cover(next && next->IsGameplayMode());
        try {
            FirebaseAnalyticsUtility::LogCurrentScreen("exiting_gamemode");
            loading = true;
            onLoading.Raise(name);
            co_await Switch(next);
            loading = false;
        } catch (...) {
            failure = std::current_exception();
        }
        onLoadingComplete.Raise(name);
        co_await NextFrame(Life());
        if (next && next->ShowsArena() && !failure) co_await UntilSomethingIsSeen(Life());
        if (!failure) co_await WarmUp(Life());
        FirebaseAnalyticsUtility::LogCurrentScreen("entering_gamemode");
    }
    changingMode_ = false;
    if (!failure) {
        CloudSaveController::AutoSaveToCloud();  // saves what was won in the last mode
        co_return;
    }
    if (ShouldDisplay(ErrorDisplayOptions::AllOthers, failure)) DialogUtil::ShowErrorDialog(failure);
    if (modeChangeRequest_ == request) FallBack(name);
    std::rethrow_exception(failure);
}

// Goes back to the home mode: a mode that did not open gets no updates, so nothing in it would lead the player on.
void GameModeMachine::FallBack(const std::string& failedMode) {
    if (!homeMode) return;
    if (std::shared_ptr<GameModeBase> home = homeMode(); home->typeName != failedMode) SetMode(std::move(home));
}

Task<> GameModeMachine::Switch(std::shared_ptr<GameModeBase> next) {
    const std::shared_ptr<GameModeBase> previous = std::exchange(mode, next);
    FirebaseAnalyticsUtility::currentMode = next ? next->typeName : "None";
    AITextureMipPolicy::GenerateMips = next && next->UsesAiTextureMips();
    if (previous) co_await Leave(previous, next);
    Snagwire::HintIdle();
    Database::Save();
    if (!Lifecycle::Playing()) {  // the program has ended meanwhile
        mode = nullptr;
        co_return;
    }
    if (next) co_await Enter(next, previous ? previous->typeName : "");
}

Task<> GameModeMachine::Leave(std::shared_ptr<GameModeBase> previous, std::shared_ptr<GameModeBase> next) {
    if (previous->IsGameplayMode()) {
        sessionGameplayTime_ += float(Time::Now() - currentModeStartTime_);
        Log::Info(fmt::format("[POPUP_TIMING] Exiting gameplay mode. Session gameplay time: {}s", sessionGameplayTime_));
        KrbAnalytics::LevelComplete(previous->typeName, CurrentLevelName());
    }
    KrbAnalytics::ExitMode();
    Snagwire::MemoryMark("mode: exit " + previous->typeName);
    previous->cancellation.Request();
    co_await previous->Close(*this, next);
    previous->Unload();
    previous->Clean();
}

Task<> GameModeMachine::Enter(std::shared_ptr<GameModeBase> next, std::string previousName) {
    next->Session();
    KrbAnalytics::Screen(next->typeName, previousName);
    KrbAnalytics::EnterMode(next->typeName);
    if (next->IsGameplayMode()) {
        currentModeStartTime_ = Time::Now();
        Log::Info(fmt::format("[POPUP_TIMING] Entering gameplay mode. Session gameplay time: {}s", sessionGameplayTime_));
        KrbAnalytics::LevelStart(next->typeName, CurrentLevelName());
    }
    Snagwire::MemoryMark("mode: enter " + next->typeName);
    co_await next->Open(*this);
    co_await Frames(kSettlingFrames, Life());
    Audio::SetPaused(false);
    next->Loaded(*this);
}

}  // namespace game
