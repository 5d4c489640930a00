#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/designer/generating.h"
#include "game/screens/designer/generation_wait.h"
#include "game/screens/designer/prompts.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

Screen::Generating::Generating(Screen& screen) : screen_(&screen), wait([&screen] { screen.UpdateUIStates(); }) {
    screen.isGenerating_ = true;
    screen.UpdateUIStates();
}
Screen::Generating::~Generating() {
    if (!screen_) return;
    screen_->isGenerating_ = false;
    screen_->UpdateUIStates();
}

// ---- New paint

void Screen::OnGenerateButtonClick() {
    if (tyreMode_) return OnTyreGenerateClick();
    if (uiMode_ != UIMode::Generate) {
        SoundManager::Play("TAP");
        if (!HasLivery()) return EnterGenerateMode();
        return DialogUtil::ShowEitherDialog(
            {"livery_this_starts_a_brand_new_livery",
             "This starts a brand-new livery — it won't change the one you have now. To modify your current livery, use "
             "EDIT "
             "instead."},
            {"livery_new_livery", "NEW LIVERY"}, [this] { EnterGenerateMode(); }, {"EDIT", "EDIT"},
            [this] { OnEditButtonClick(); });
    }
    if (SayIfOffline(
            {"livery_internet_connection_required_to_generate", "Internet connection required to generate liveries."},
            {"livery_please_log_in_to_generate_liveries", "Please log in to generate liveries."}))
        return;
    const bool says = !Trim(inputPanel_.Style()).empty() || !Trim(inputPanel_.TruckName()).empty() || reference_.Attached();
    if (says) return void(StartRoutine(SubmitGeneration()));
    DialogUtil::ShowConfirmationDialog({"livery_no_description_or_name_entered_generate",
                                        "No description or name entered. Generate a random design anyway?"},
                                       [this] { StartRoutine(SubmitGeneration()); }, {"GENERATE", "GENERATE"},
                                       {"CANCEL", "CANCEL"});
}

void Screen::EnterGenerateMode() {
    uiMode_ = UIMode::Generate;
    if (ZOZizizaData* const livery = stage_.Livery()) livery->ResetToPrimer();
    if (!inputPanel_.GetDisabledToggleKeys().empty()) ShowFeatureToggles();
    UpdateUIStates();
    if (UsesPad()) FocusNextStep();
}

Task<> Screen::SubmitGeneration() {
    stage_.ResetView();
    co_await Generate();
    ClearReferenceImage();
}

Task<bool> Screen::ValidatePrerequisites(bool isEdit) {
    if (isGenerating_) co_return false;
    if (!tyreMode_ && !stage_.Livery()) {
        DialogUtil::ShowInfoDialog(
            {"livery_this_truck_body_does_not_support",
             "This truck body does not support AI livery generation.\n\nPlease select a different truck "
             "body that has livery support."});
        co_return false;
    }
    if (!tyreMode_ && isEdit && !HasLivery()) {
        DialogUtil::ShowInfoDialog(
            {"livery_no_livery_to_edit", "No livery to edit.\n\nGenerate a livery first, then use Edit to modify it."});
        co_return false;
    }
    using enum UserValidationOptions;
    if (co_await ParseAccountAPI::ValidateUserSessionAsync(ErrorPopup | DisplaySpinner | PromptLogin)) co_return true;
    DialogUtil::ShowInfoDialog(
        isEdit ? LanguageKey("livery_please_log_in_to_edit_ai", "Please log in to edit AI liveries.")
               : LanguageKey("livery_please_log_in_to_generate_ai", "Please log in to generate AI liveries."));
    co_return false;
}

// If the player stops waiting or closes the screen, this ends where it waits, and the truck stays as it is.
Task<> Screen::Generate() {
    if (!co_await ValidatePrerequisites(false)) co_return UpdateUIStates();
    const Ref<ZOZizizaData> livery = stage_.Livery();
    std::string prompt = inputPanel_.Style();
    if (const std::string place(Trim(inputPanel_.CustomPlacementText())); !place.empty())
        prompt = std::string(Trim(prompt + " <name-placement>" + place + "</name-placement>"));

    const Generating generating(*this);
    const auto response = co_await ZOZizizaClient::CreateLivery({.userPrompt = prompt,
                                                                 .truckName = inputPanel_.TruckName(),
                                                                 .truckModelName = livery->truckModelName,
                                                                 .zoZizizaId = livery->zoZizizaId,
                                                                 .maskId = livery->maskId,
                                                                 .placementKey = inputPanel_.PlacementKey(),
                                                                 .disabledToggles = inputPanel_.GetDisabledToggleKeys(),
                                                                 .temperatureOverride = temperature_,
                                                                 .referenceImage = reference_.Jpeg(),
                                                                 .referenceIsUvComposite = reference_.IsUvComposite()},
                                                                generating.wait.Token());
    if (generating.wait.Skipped() || !livery) co_return;
    if (!response.Success()) co_return HandleServerError(response.Exception());
    const EventRef made = response.Value();
    try {
        co_await livery->SetEvent(made);
    } catch (const Cancelled&) {
        co_return;
    } catch (const std::exception& error) {
        Log::Error("Generation failed: " + std::string(error.what()), this);
        co_return SayPictureIsLost(std::current_exception());
    }
    Adopt(made, made->Id());
    PushLiveryHistory(made);
    SayUnknownWords(*made);
}

// The picture was made, but it can't be fetched or read.
void Screen::SayPictureIsLost(const std::exception_ptr& failure) const {
    if (ParseUtil::IsTransientParseFault(failure)) return DialogUtil::ShowErrorDialog(failure);
    DialogUtil::ShowReportableError(
        {"livery_picture_is_lost", "The picture did not arrive whole. Your truck stays as it was; please try again."},
        failure, "A livery could not be loaded");
}

// Shows an error of the server, like "[TIMEOUT] Try again.\n[RAW]...": a code, a text for the player, and details for
// reports only.
void Screen::HandleServerError(const std::exception_ptr& failure) const {
    if (ParseUtil::IsTransientParseFault(failure)) return DialogUtil::ShowErrorDialog(failure);
    std::string whole;
    try {
        if (failure) std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        whole = error.what();
    }
    if (whole.empty())
        return DialogUtil::ShowReportableError({"livery_an_unknown_error_occurred", "An unknown error occurred."}, failure,
                                               "Generate/edit response failed with no exception message");
    std::string text = whole.substr(0, whole.find("\n[RAW]")), code = "none";
    if (const std::size_t end = text.find("] "); text.starts_with('[') && end != text.npos) {
        code = text.substr(1, end - 1);
        text.erase(0, end + 2);
    }
    for (const char* told : {"OFFLINE", "TIMEOUT", "COOLDOWN", "GENERATION_FAILED"})
        if (code == told)
            return DialogUtil::ShowInfoDialog(code == "OFFLINE" ? LanguageKey("painter_offline", text)
                                                                : LanguageKey::Raw(text));
    DialogUtil::ShowReportableError(LanguageKey::Raw(text), failure,
                                    "Generate/edit failed; code " + code + ", raw: " + whole);
}

// ---- Accepting or discarding the new paint

Task<> Screen::OnAcceptButtonClick() {
    if (tyreMode_) co_return AcceptTyreResult();
    TruckRoot* const truck = stage_.Truck();
    if (!truck || !truck->truckInfo) co_return Close();
    const int oid = truck->truckInfo->oid;
    if (HasLivery()) {
        Database::SaveTruckNameOverride(oid, stage_.Livery()->liveryTruckName, false);
        PersistCurrentTruckIfLoaded();
        // The truck is kept on this machine, and sent when the server answers. So nobody is stopped by a missing connection
        // or account.
        using enum UserValidationOptions;
        if (!ParseAccountAPI::User() &&
            !co_await ParseAccountAPI::ValidateUserSessionAsync(ErrorPopup | DisplaySpinner | PromptLogin))
            DialogUtil::ShowInfoDialog(
                {"livery_please_log_in_to_purchase_livery", "Please log in to purchase livery trucks."});
        if (renameDirty_ && HasLivery())
            ZOZizizaClient::RenameLivery(stage_.Livery()->eventObjectId, stage_.Livery()->liveryTruckName).Forget();
        renameDirty_ = false;
    }
    Close();
}

void Screen::OnCustomizeButtonClick() {
    if (tyreMode_) return CancelTyreResult();
    SoundManager::Play("TAP");
    const TruckRoot* const truck = stage_.Truck();
    const TruckAsset* const asset = truck && truck->truckInfo ? truck->truckInfo : opening_.truck;
    if (!asset || !opening_.customize) return;
    const auto leave = [this, asset] { opening_.customize(*asset); };
    if (!truck || before_.IsStill(*truck)) return leave();
    DialogUtil::ShowEitherDialog(
        {"livery_you_have_unsaved_changes_would_you", "You have unsaved changes. Would you like to keep them?"},
        {"livery_keep", "KEEP"}, [this, leave] { PersistCurrentTruckIfLoaded(), leave(); }, {"DISCARD", "DISCARD"},
        [this, leave, oid = asset->oid] {
            stage_.Clear();  // else the discarded truck would be saved when the mode ends
            before_.Restore(oid);
            leave();
        });
}

}  // namespace game
