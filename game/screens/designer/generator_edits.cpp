#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/ui/event_system.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/util/trim.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/designer/generating.h"
#include "game/screens/designer/prompts.h"
#include "game/screens/designer/references/reference_builder.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

// ---- What shall change: an action is chosen, marked on the truck, and described

void Screen::OnEditActionClick(EditActionType type) {
    SoundManager::Play("TAP");
    using enum Preparing;
    if (preparing_ == Marks && type == editActionType_) return OnDoneDrawing();
    if (preparing_ == Description && type == EditActionType::Edit && editActionType_ == type) return OnConfirmDescription();
    if (preparing_ != Nothing) return OnCancelDrawing();
    StartDrawingAction(type);
}

void Screen::EnsurePaintController() {
    ZOZizizaData* const livery = stage_.Livery();
    if (paintController_ || !livery || !livery->targetRenderer) return;
    try {
        const Texture* const shown = livery->CachedTexture();
        paintController_ =
            std::make_unique<UVPaintController>(*livery->targetRenderer, livery->InstancedMaterial(*livery->targetRenderer),
                                                std::min(shown ? shown->Width() : 512, 1024));
        paintController_->SetPanelLabelSource(livery->panelLabels.Get());
        paintController_->SetMirrorEnabled(inputPanel_.MirrorEnabled());
    } catch (const std::exception& error) {
        Log::Error("Paint mode failed: " + std::string(error.what()), this);
    }
}

void Screen::ApplyBrushShape() {
    using enum UVPaintController::BrushShape;
    if (paintController_) paintController_->SetBrushShape(inputPanel_.SquareEnabled() ? Square : Round);
}

void Screen::StartDrawingAction(EditActionType type) {
    if (!tyreMode_) EnsurePaintController();
    if (!paintController_) return;
    paintController_->camera = stage_.Camera() ? stage_.Camera()->selectedCamera : nullptr;
    paintController_->SetBrushRadius(paintBrushSize_ / 1000);
    ApplyBrushShape();
    paintController_->SetBrushType(UVPaintController::BrushType::Draw);
    paintController_->ClearMask();
    inputPanel_.SetPaintTool(ZOZizizaInputPanel::PaintTool::Brush);
    renameActive_ = false;
    editActionType_ = type;
    preparing_ = Preparing::Marks;

    // Panels that will be painted anew show the primer.
    ZOZizizaData* const livery = stage_.Livery();
    const bool regen = type == EditActionType::Regen;
    paintController_->SetOverlayTexture(regen && livery ? livery->OriginalTexture() : nullptr);
    ShowActionHelpBox(type);
    if (regen) BeginAiming();  // a panel is taken by one press, so there are no tools to choose from
    if (type != EditActionType::Remove) inputPanel_.SetEditPrompt("");
    UpdateUIStates();
}

void Screen::EndMarking() {
    preparing_ = Preparing::Nothing;
    stage_.BlockRotation(false);
}

// Called when a change has failed or was stopped. The player's marks and text are still there, so that they can try again.
void Screen::ResumeMarking() {
    preparing_ = Preparing::Marks;
    UpdateUIStates();
}

void Screen::OnDoneDrawing() {
    if (preparing_ != Preparing::Marks || !editActionType_) return;
    if (paintController_ && !paintController_->HasPaint())
        return DialogUtil::ShowInfoDialog(
            {"livery_draw_on_the_truck_first_to", "Draw on the truck first to mark the area."});
    EndMarking();
    const bool needsWords = editActionType_ == EditActionType::Edit;
    if (needsWords) preparing_ = Preparing::Description;
    UpdateUIStates();
    if (needsWords) inputPanel_.FocusEditPrompt();
}

void Screen::OnConfirmDescription() {
    if (Trim(inputPanel_.EditPrompt()).empty()) {
        DialogUtil::ShowInfoDialog(
            {"livery_please_describe_what_to_put_in", "Please describe what to put in the marked area."});
        return inputPanel_.FocusEditPrompt();
    }
    preparing_ = Preparing::Nothing;
    UpdateUIStates();
}

void Screen::ForgetAction() {
    if (paintController_) paintController_->ClearMask(), paintController_->HidePreview();
    EndMarking();
    editActionType_.reset();
    inputPanel_.SetEditPrompt("");
    DestroyActionHelpBox();
}
void Screen::OnCancelDrawing() {
    ForgetAction();
    if (tyreMode_) return CancelTyreResult();  // blank tyres were shown for a new design, so this goes back to the old one
    SoundManager::Play("TAP");
    UpdateUIStates();
}
void Screen::CleanupPaintMode() {
    ForgetAction();
    paintController_.reset();
}

bool Screen::HasCompleteEditAction() const {
    if (!editActionType_ || preparing_ != Preparing::Nothing) return false;
    return editActionType_ != EditActionType::Edit || !Trim(inputPanel_.EditPrompt()).empty() || reference_.Attached();
}

// ---- Each frame while the truck takes paint

void Screen::PaintStep() {
    const bool taps = referenceBuilder_ || (editActionType_ == EditActionType::Regen && preparing_ == Preparing::Marks);
    const bool changed = taps ? HandlePanelTap() : paintController_->ProcessInput();
    if (!taps) stage_.BlockRotation(paintController_->IsPaintingGesture());
    if (changed) UpdateUIStates();
}

void Screen::BeginAiming() {
    if (UsesPad() && preparing_ == Preparing::Marks)
        pointer_.emplace(Root()->Find("stick-cursor"), Root(), Hands::Sticks::Pad);
}
bool Screen::EndAiming() {
    const bool wasAiming = pointer_.has_value();
    pointer_.reset();
    return wasAiming;
}

// A moving finger turns the truck. A short tap selects a panel.
bool Screen::HandlePanelTap() {
    constexpr float RegenTapMaxDrag = 10;  // pixels
    const auto touches = Input::Touches();
    if (touches.empty()) return false;
    const Touch& touch = touches.front();
    if (touch.phase == TouchPhase::Began)
        tapStart_ = ui::EventSystem::IsOverAny(touch.position) ? std::nullopt : std::optional(touch.position);
    if (touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Cancelled) return false;
    const auto start = std::exchange(tapStart_, std::nullopt);
    if (!start || Length(touch.position - *start) > RegenTapMaxDrag) return false;
    if (referenceBuilder_) paintController_->ClearMask();
    if (!paintController_->TryPaintPanelAtScreen(touch.position)) return false;
    if (referenceBuilder_) {  // the panel shows the player's pictures instead of the painter's marks
        referenceBuilder_->SetActivePanel(paintController_->LastPaintedPanelId());
        paintController_->ClearMask();
        paintController_->HidePreview();
    }
    return true;
}

// ---- Sending it

void Screen::OnEditButtonClick() {
    if (tyreMode_ && tyreStage_ == TyreStage::Picker) {
        SoundManager::Play("TAP");
        tyreStage_ = TyreStage::Edit;
        return StartDrawingAction(EditActionType::Edit);
    }
    if (uiMode_ != UIMode::Edit) {
        SoundManager::Play("TAP");
        uiMode_ = UIMode::Edit;
        return UpdateUIStates();
    }
    if (preparing_ != Preparing::Nothing) {
        if (editActionType_ == EditActionType::Edit && Trim(inputPanel_.EditPrompt()).empty() && !reference_.Attached()) {
            DialogUtil::ShowInfoDialog(
                {"livery_enter_a_description_or_attach_a", "Enter a description or attach a reference image."});
            return inputPanel_.FocusEditPrompt();
        }
        if (editActionType_ == EditActionType::Regen && (!paintController_ || paintController_->GetPanelSeedsJson().empty()))
            return DialogUtil::ShowInfoDialog({"livery_tap_at_least_one_panel_to", "Tap at least one panel to regenerate."});
        if (editActionType_ == EditActionType::Remove && (!paintController_ || !paintController_->CanUndo()))
            return DialogUtil::ShowInfoDialog(
                {"livery_paint_over_the_area_you_want", "Paint over the area you want to remove first."});
        EndMarking();
        UpdateUIStates();
    }
    if (SayIfOffline({"livery_internet_connection_required_to_edit_live", "Internet connection required to edit liveries."},
                     {"livery_please_log_in_to_edit_liveries", "Please log in to edit liveries."}))
        return;
    StartRoutine(tyreMode_ ? EditCurrentTyre() : EditCurrentLivery());
}

static Task<bool> ConfirmLettering(std::string prompt) {
    constexpr int kManyWords = 4, kShown = 40;
    if (CountWords(prompt) < kManyWords) co_return true;
    co_return co_await AlertDialogUtility::Show(
        "",
        Language::GetTranslation(
            LanguageKey("livery_edit_text_mode_confirm", "Are you sure you want to use \"{0}\" with text mode?")
                .With(TruncatePrompt(prompt, kShown))),
        Language::GetTranslation(LanguageKey("livery_yes", "YES")), Said("NO"));
}

Task<> Screen::EditCurrentLivery() {
    if (!HasCompleteEditAction())
        co_return DialogUtil::ShowInfoDialog(
            {"livery_choose_remove_change_or_add_draw",
             "Choose REMOVE, CHANGE, or ADD. Draw on the truck to target a specific area, or "
             "submit without drawing to edit the whole truck."});
    static constexpr const char* kTypes[] = {"remove", "edit", "regen"};
    const EditActionType type = *editActionType_;
    const std::string prompt(Trim(inputPanel_.EditPrompt())), promptType = inputPanel_.EditPromptTypeKey();
    Parse::Map action{{"type", kTypes[int(type)]}};
    if (type == EditActionType::Regen) action.Set("panelSeeds", paintController_->GetPanelSeedsJson());
    else {
        std::vector<Parse::Data> strokes;
        for (Parse::Map& stroke : paintController_->GetStrokesJson()) strokes.emplace_back(std::move(stroke));
        action.Set("editStrokes", std::move(strokes));
    }
    if (type != EditActionType::Remove) {
        action.Set("description", prompt);
        action.Set("promptType", promptType);
        if (promptType == "text" && !co_await ConfirmLettering(prompt)) co_return ResumeMarking();
    }
    if (!co_await ValidatePrerequisites(true)) co_return ResumeMarking();

    DestroyActionHelpBox();
    EventRef made;
    const Ref<ZOZizizaData> livery = stage_.Livery();
    {
        const Generating generating(*this);
        made = co_await CallEditAPI(std::move(action), generating.wait.Token());
        ClearReferenceImage();
        if (generating.wait.Skipped() || !livery) made = nullptr;
        if (made) try {
                co_await livery->SetEvent(made);
            } catch (const Cancelled&) {
                made = nullptr;
            } catch (const std::exception& error) {
                Log::Error("Edit failed: " + std::string(error.what()), this);
                SayPictureIsLost(std::current_exception());
                made = nullptr;
            }
    }
    if (!made && livery) co_return ResumeMarking();
    ForgetAction();
    if (made) {
        Adopt(made, made->Id());
        PushLiveryHistory(made);
    }
    uiMode_ = UIMode::Edit;  // ready for the next change
    UpdateUIStates();
}

Task<std::string> Screen::SourceAddress(std::string eventId) {
    const auto found = co_await ZOZizizaClient::GetEvent(eventId);
    if (found.Success()) {
        const ZOZizizaEvent& event = *found.Value();
        const std::string address =
            event.resultFilePng().url.empty() ? event.resultFileJpg().url : event.resultFilePng().url;
        if (!address.empty()) co_return address;
    }
    DialogUtil::ShowReportableError({"livery_failed_to_retrieve_current_livery_for",
                                     "Failed to retrieve current livery for editing.\n\nPlease try again."},
                                    found.Exception(), "GetEvent(" + eventId + ") gave no picture");
    co_return "";
}

Task<Screen::EventRef> Screen::CallEditAPI(Parse::Map action, Cancel cancel) {
    const Ref<ZOZizizaData> livery = stage_.Livery();
    const std::string source = currentSourceEventId_.empty() ? livery->eventObjectId : currentSourceEventId_;
    std::string address = currentResultFileUrl_;
    if (address.empty()) address = co_await SourceAddress(source);
    if (address.empty() || !livery) co_return nullptr;
    LiveryEdit edit{.liveryFileUrl = address,
                    .zoZizizaId = livery->zoZizizaId,
                    .sourceEventId = source,
                    .actions = {std::move(action)},
                    .truckName = inputPanel_.TruckName(),
                    .maskId = livery->maskId};
    edit.disabledToggles = inputPanel_.GetDisabledToggleKeys();
    edit.temperatureOverride = temperature_;
    edit.referenceImage = reference_.Jpeg();
    edit.referenceIsUvComposite = reference_.IsUvComposite();
    const auto response = co_await ZOZizizaClient::EditLivery(std::move(edit), cancel);
    if (response.Success()) {
        SayUnknownWords(*response.Value());
        co_return response.Value();
    }
    if (!cancel.Requested()) HandleServerError(response.Exception());
    co_return nullptr;
}

}  // namespace game
