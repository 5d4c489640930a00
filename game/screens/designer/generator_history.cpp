#include <algorithm>

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/poster_board.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/connection.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/designer/browsing/generation_browser.h"
#include "game/screens/designer/prompts.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

void Screen::PushLiveryHistory(EventRef event) {
    if (isNavigatingHistory_) return;
    liveryHistory_.Push(std::move(event));
    UpdateUIStates();
}

Task<> Screen::PrimeBaselineHistory(std::string eventId) {
    const auto found = co_await ZOZizizaClient::GetEvent(std::move(eventId), Life());
    if (!found.Success() || !liveryHistory_.Empty()) co_return;
    inputPanel_.SetDisabledToggleKeys(found.Value()->disabledToggles());
    liveryHistory_.Push(found.Value());
    UpdateUIStates();
}

// Called when the truck has got this paint: the names, the board and the next change go by it.
void Screen::Adopt(const EventRef& event, std::string sourceEventId) {
    currentSourceEventId_ = std::move(sourceEventId);
    currentResultFileUrl_ = event->resultFilePng().url.empty() ? event->resultFileJpg().url : event->resultFilePng().url;
    if (!event->truckName().empty()) inputPanel_.SetTruckName(event->truckName());
    SetRenameBaseline(event->truckName());
    // panels that were switched off stay so, or the next change would paint them again
    inputPanel_.SetDisabledToggleKeys(event->disabledToggles());
    RefreshPosterBoardFromCurrentLivery();
    uiMode_ = UIMode::Result;
    UpdateUIStates();
}

Task<> Screen::NavigateHistory(int target) {
    if (isNavigatingHistory_ || !liveryHistory_.CanStep(target - liveryHistory_.Index())) co_return;
    SoundManager::Play("TAP");
    const EventRef entry = liveryHistory_.At(target);
    isNavigatingHistory_ = true;
    const bool loaded = co_await LoadWatched(entry, fmt::format("history index {}", target));
    isNavigatingHistory_ = false;
    if (!loaded) co_return;
    liveryHistory_.GoTo(target);
    Adopt(entry, entry->Id());
}

// ---- Loading one that was made before. The player sees how it goes, and may stop it

static Task<> WatchLiveryLoadConnection(DialogUtil::Spinner spinner, CancelSource load) {
    constexpr double kStep = 0.5, kSlow = 6, kLongest = 30;
    for (double elapsed = kStep;; elapsed += kStep) {
        if (co_await Quiet(RealSeconds(kStep, load.Token()))) co_return;
        if (elapsed == kSlow)
            spinner->SetMessage({"livery_slow_connection_you_can_cancel", "Slow connection... you can cancel."});
        if (ParseUtil::IsInitialized() && elapsed < kLongest) continue;
        load.Request();
        co_return DialogUtil::ShowInfoDialog({"livery_connection_problem_please_check_your_inte",
                                              "Connection problem. Please check your internet and try again."});
    }
}

Task<bool> Screen::LoadWatched(EventRef event, std::string details) {
    struct Load {
        CancelSource source;
        DialogUtil::Spinner spinner;
        ~Load() {
            source.Request();
            spinner->Dispose();
        }
    } load;
    load.spinner = DialogUtil::ShowCancelableSpinner({"livery_loading_livery", "Loading livery..."},
                                                     [source = load.source]() mutable { source.Request(); });
    WatchLiveryLoadConnection(load.spinner, load.source).Forget();
    const Ref<ZOZizizaData> livery = stage_.Livery();
    if (!livery) co_return false;
    try {
        co_await livery->SetEvent(event, load.source.Token());
        co_return !load.source.Token().Requested() && livery.Get() == stage_.Livery();
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        if (load.source.Token().Requested()) co_return false;
        Log::Error("Failed to load a livery: " + std::string(error.what()), this);
        DialogUtil::ShowReportableError(
            {"livery_couldn_t_load_that_livery_please", "Couldn't load that livery. Please try again."},
            std::current_exception(), fmt::format("SetEvent({}) for {}", event->Id(), details));
    }
    co_return false;
}

void Screen::OnOpenLiveryButtonClick() {
    const ZOZizizaData* const livery = stage_.Livery();
    if (!livery || livery->truckModelName.empty()) return;
    if (SayIfOffline(
            {"livery_internet_connection_required_to_browse_li", "Internet connection required to browse livery history."},
            {"livery_please_log_in_to_browse_livery", "Please log in to browse livery history."}))
        return;
    SoundManager::Play("TAP");
    LiveryBrowserController::Create(livery->truckModelName, livery->eventObjectId, [screen = Ref(this)](EventRef chosen) {
        if (screen && screen->ActiveAndEnabled()) screen->StartRoutine(screen->OnBrowserEventSelected(std::move(chosen)));
    });
}

// If the chosen one was an edit, further changes start from the design that it was based on, but with its own picture.
Task<> Screen::OnBrowserEventSelected(EventRef event) {
    if (!event || !co_await LoadWatched(event, "livery browser")) co_return;
    Adopt(event, event->IsEdit() ? event->parentEvent() : event->Id());
    PushLiveryHistory(event);
}

// ---- The board beside the truck

void Screen::RefreshPosterBoardFromCurrentLivery() const {
    const ZOZizizaData* const livery = stage_.Livery();
    if (!livery || !posterBoard_) return;
    posterBoard_->SetTruckName(livery->liveryTruckName);
    posterBoard_->SetStyle(StripNamePlacement(livery->liveryStyle));
}

}  // namespace game
