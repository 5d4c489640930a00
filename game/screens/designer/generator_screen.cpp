#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/event_system.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/poster_board.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/generation/generation_config.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/customisation/ai_tyre_data.h"
#include "game/screens/designer/prompts.h"
#include "game/screens/designer/truck_designs.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/services/game_config.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

// ---- Opening and closing

Task<> Screen::Show(Ref<Screen> screen, Opening opening) {
    screen->readySignaled_ = false;
    screen->opening_ = std::move(opening);
    co_await GameConfig::Initialize();
    if (!screen) co_return;
    co_await AIGenericClient::PrefetchGenerationConfig();
    if (!screen) co_return;
    screen->GetObject().SetActive(true);
    const Opening& now = screen->opening_;
    if (!now.truck) co_return screen->SignalReady();
    screen->stage_.Load(*now.truck, now.targetPosition, now.targetRotation, [screen] {
        if (screen) screen->StartRoutine(screen->OnTruckLoaded());
    });
}

void Screen::SignalReady() {
    if (std::exchange(readySignaled_, true)) return;
    if (const auto ready = std::exchange(opening_.ready, {})) ready();
}

Task<> Screen::OnTruckLoaded() {
    co_await NextFrame();
    stage_.Seat();
    inputPanel_.SetDisabledToggleKeys({});
    StartRoutine(LoadFeatureToggles());
    for (int frames = 0; !IsWired() && frames < 30; frames++) co_await NextFrame();
    SignalReady();
    SetRenameBaseline("");
    inputPanel_.SetTruckName("");
    LoadPlacementOptions();
    if (ZOZizizaData* const livery = stage_.Livery()) {
        if (Database::GetTruckReward(stage_.Truck()->truckInfo->oid))
            co_await livery->WaitForDataLoaded();  // without a reward there is nothing to wait for
        SetRenameBaseline(livery->liveryTruckName);
        if (!livery->liveryTruckName.empty()) inputPanel_.SetTruckName(livery->liveryTruckName);
        if (!livery->liveryStyle.empty()) inputPanel_.SetStyle(StripNamePlacement(livery->liveryStyle));
        RefreshPosterBoardFromCurrentLivery();
    }
    before_.Remember(*stage_.Truck());
    uiMode_ = HasLivery() ? UIMode::Result : UIMode::Generate;
    liveryHistory_.Clear();
    if (HasLivery()) {
        currentSourceEventId_ = stage_.Livery()->eventObjectId;
        StartRoutine(PrimeBaselineHistory(currentSourceEventId_));
    }
    UpdateUIStates();
    const bool isWriting = ui::EventSystem::IsEditingText();  // if so, the tutorial waits for the next visit
    if (!Preferences::Int("tut_livery_designer_v1") && !isWriting) PlayTutorial();
    else if (UsesPad()) FocusNextStep();
}

void Screen::PersistCurrentTruckIfLoaded() {
    const TruckRoot* const truck = stage_.Truck();
    if (!truck || !truck->truckInfo) return;
    if (Database::IsOnlyLookedAt(truck->truckInfo->oid) && !HasLivery() && before_.IsStill(*truck)) return;
    tyreTrial_.SwapWithOwn();
    Database::SaveTruck(truck->GetObject(), truck->truckInfo->oid);
    tyreTrial_.SwapWithOwn();
}

void Screen::Close() {
    PersistCurrentTruckIfLoaded();
    stage_.Clear();
    GetObject().SetActive(false);
    if (const auto closed = std::exchange(opening_.closed, {})) closed();
}

void Screen::RequestClose() {
    if (tutorial_) return tutorial_->Finish();
    if (EndAiming()) return;
    if (preparing_ != Preparing::Nothing) return OnCancelDrawing();
    if (renameActive_) {
        SoundManager::Play("TAP");
        renameActive_ = false;
        return UpdateUIStates();
    }
    if (tyreMode_) {
        if (tyreStage_ == TyreStage::Confirm) return CancelTyreResult();
        SoundManager::Play("TAP");
        return ExitTyreMode();
    }
    if (!HasLivery() || uiMode_ == UIMode::Result) return void(StartRoutine(OnAcceptButtonClick()));
    SoundManager::Play("TAP");
    ForgetAction();
    stage_.Livery()->RestoreLivery();
    uiMode_ = UIMode::Result;
    UpdateUIStates();
}

void Screen::OnEnable() {
    UXMLController::OnEnable();
    posterBoard_ = Find::First<ZOZizizaPosterBoard>(Inactive::Include);
}

void Screen::OnDisable() {
    pointer_.reset();
    tutorial_.reset();
    CleanupPaintMode();
    isGenerating_ = isNavigatingHistory_ = tyreMode_ = false;
    uiMode_ = UIMode::Generate;
    currentSourceEventId_.clear();
    currentResultFileUrl_.clear();
    before_.Forget();
    tyreTrial_ = {};
    liveryHistory_.Clear();
    UXMLController::OnDisable();
}

void Screen::OnDestroy() {
    paintController_.reset();
    SignalReady();
    UXMLController::OnDestroy();
}

// ---- The document

doc::PanelSettings* Screen::CreatePanelSettings() { return &FrontEndPanel(200); }
void Screen::ConfigureDocument(doc::Document& document) { document.markup = Assets::Load<doc::Markup>("UI/LiveryDesigner"); }

bool Screen::WireUI(doc::Element& root) {
    if (!root.Find("panel") || !root.Find("bar")) return false;
    HookPanel();
    inputPanel_.Attach(root);
    WireButtons(root);
    if (const auto slider = root.Find<doc::Slider>("temperature-slider")) {
        slider->SetQuietly(temperature_);
        WireValueChanged<float>(slider, [this](doc::Changed<float>& e) { OnTemperatureChanged(e.now); });
    }
    OnTemperatureChanged(temperature_);
    inputPanel_.SetBrushSizeValue(paintBrushSize_);
    ShowReference();
    UpdateUIStates();
    return true;
}

void Screen::WireButtons(doc::Element& root) {
    const std::pair<const char*, std::function<void()>> calls[] = {
        {"generate-button", [this] { OnGenerateButtonClick(); }},
        {"edit-button", [this] { OnEditButtonClick(); }},
        {"accept-button", [this] { StartRoutine(OnAcceptButtonClick()); }},
        {"customize-button", [this] { OnCustomizeButtonClick(); }},
        {"close-button", [this] { RequestClose(); }},
        {"liveries-btn", [this] { OnOpenLiveryButtonClick(); }},
        {"posters-btn", [this] { DesignPoster(*this); }},
        {"flags-btn", [this] { DesignFlag(*this); }},
        {"tyres-btn", [this] { OnTyresButtonClick(); }},
        {"help-btn", [this] { PlayTutorial(); }},
        {"help-box",
         [this] {
             SoundManager::Play("TAP");
             if (actionHelp_) dismissedActionHelp_.insert(*actionHelp_);
             DestroyActionHelpBox();
         }},
    };
    for (const auto& [name, call] : calls) WireClick(root.Find<doc::Button>(name), call);
}

void Screen::HookPanel() {
    inputPanel_.hooks = {
        .truckNameChanged = [this](const std::string& name) { OnTruckNameChanged(name); },
        .styleChanged =
            [this](const std::string& style) {
                if (uiMode_ != UIMode::Edit && posterBoard_) posterBoard_->SetStyle(style);
            },
        .editPromptChanged = {},
        .actionPressed =
            [this](EditAction action) {
                OnEditActionClick(action == EditAction::Edit     ? EditActionType::Edit
                                  : action == EditAction::Remove ? EditActionType::Remove
                                                                 : EditActionType::Regen);
            },
        .renamePressed =
            [this] {
                SoundManager::Play("TAP");
                renameActive_ = !renameActive_;
                UpdateUIStates();
            },
        .renameSaved = [this] { OnRenameSaveClick(); },
        .undo =
            [this] {
                SoundManager::Play("TAP");
                if (paintController_) paintController_->Undo();
                UpdateUIStates();
            },
        .resultUndo = [this] { StartRoutine(NavigateHistory(liveryHistory_.Index() - 1)); },
        .resultRedo = [this] { StartRoutine(NavigateHistory(liveryHistory_.Index() + 1)); },
        .brushSizeChanged =
            [this](float size) {
                paintBrushSize_ = size;
                if (paintController_) paintController_->SetBrushRadius(size / 1000);
            },
        .paintToolChanged =
            [this](ZOZizizaInputPanel::PaintTool tool) {
                BeginAiming();
                using Tool = ZOZizizaInputPanel::PaintTool;
                using Brush = UVPaintController::BrushType;
                if (!paintController_) return;
                paintController_->SetBrushType(tool == Tool::Brush  ? Brush::Draw
                                               : tool == Tool::Line ? Brush::Line
                                                                    : Brush::Erase);
            },
        .mirrorToggled =
            [this](bool on) {
                if (paintController_) paintController_->SetMirrorEnabled(on);
            },
        .squareToggled = [this](bool) { ApplyBrushShape(); },
        .upload = [this] { StartRoutine(OpenMediaReferencePicker()); },
        .camera = [this] { StartRoutine(OpenCameraReferencePicker()); },
        .clearReference = [this] { ClearReferenceImage(); },
        .panelPictures = [this] { StartRoutine(OpenReferenceBuilder()); },
        .featureToggleChanged = [this] { ShowFeatureToggles(); },
        .tyreRegionChanged =
            [this] {
                if (!tyreTrial_.Tyres()) return;
                SoundManager::Play("TAP");
                tyreTrial_.Tyres()->SetRegionGraphics(inputPanel_.TyreInnerEnabled(), inputPanel_.TyreOuterEnabled());
            },
    };
}

// ---- What can be seen follows from the state alone

bool Screen::HasLivery() const {
    const ZOZizizaData* const livery = stage_.Livery();
    return livery && !livery->eventObjectId.empty();
}

ZOZizizaInputPanel::Sections Screen::PanelSections() const {
    const bool marking = preparing_ == Preparing::Marks, describing = preparing_ == Preparing::Description;
    const bool busy = marking || describing || isGenerating_;
    const bool hasPrompt = editActionType_ && editActionType_ != EditActionType::Remove;
    if (isGenerating_) return {};
    if (uiMode_ == UIMode::Generate) return {.fields = !marking};
    const bool back = liveryHistory_.CanStep(-1), forward = liveryHistory_.CanStep(1);
    const bool history = !busy && !tyreMode_ && (back || forward);
    if (uiMode_ == UIMode::Result) return {.resultHistory = history};
    return {.editActions = !busy && !renameActive_ && !tyreMode_,
            .editName = renameActive_ && !busy,
            .editPrompt = hasPrompt && (marking || describing),
            .editUpload = hasPrompt && (marking || describing || HasCompleteEditAction()),
            .floatingUndo = marking,
            .brushSize = marking && editActionType_ != EditActionType::Regen,
            .tyreRegions = tyreMode_ && tyreTrial_.HavePicture(),
            .resultHistory = history};
}

void Screen::ShowButton(std::string_view name, bool shown, bool enabled) const {
    const auto button = Root()->Find(name);
    if (!button) return;
    button->Class("hidden", !shown);
    button->Enable(enabled);
}
void Screen::SetButtonLabel(std::string_view name, const LanguageKey& text) const {
    if (const auto label = Root() ? Root()->Find<doc::Text>(name) : nullptr) label->Set(Language::GetTranslation(text));
}

void Screen::UpdateUIStates() {
    if (!ActiveAndEnabled() || !Root() || !Root()->Find("panel")) return;
    isOnline_ = ParseUtil::IsInitialized();
    isLoggedIn_ = ParseAccountAPI::User() != nullptr;
    const bool ready = isOnline_ && isLoggedIn_ && !isGenerating_, generates = uiMode_ == UIMode::Generate;
    const bool marks = preparing_ == Preparing::Marks, isHalfway = preparing_ != Preparing::Nothing;
    if (uiMode_ != UIMode::Edit) renameActive_ = false;

    inputPanel_.SetActiveAction(isHalfway ? std::optional(editActionType_ == EditActionType::Edit     ? EditAction::Edit
                                                          : editActionType_ == EditActionType::Remove ? EditAction::Remove
                                                                                                      : EditAction::Regen)
                                          : std::nullopt);
    inputPanel_.Show(PanelSections());
    inputPanel_.SetEnabled("floating-undo-btn", paintController_ && paintController_->CanUndo());
    inputPanel_.SetEnabled("result-undo-btn", liveryHistory_.CanStep(-1));
    inputPanel_.SetEnabled("result-redo-btn", liveryHistory_.CanStep(1));

    const bool canEdit = uiMode_ == UIMode::Edit ? editActionType_.has_value() && ready : !isGenerating_ && !marks;
    if (tyreMode_) {
        using enum TyreStage;
        const bool hasTyre = tyreTrial_.HavePicture();
        ShowButton("generate-button", tyreStage_ == Picker || tyreStage_ == TyreStage::Generate, !isGenerating_);
        ShowButton("edit-button", tyreStage_ == TyreStage::Edit || (tyreStage_ == Picker && hasTyre), canEdit || hasTyre);
        ShowButton("accept-button", tyreStage_ == Confirm, !isGenerating_);
        ShowButton("customize-button", tyreStage_ == Confirm, !isGenerating_);
    } else {
        ShowButton("generate-button", uiMode_ != UIMode::Edit, generates ? ready : !isGenerating_);
        ShowButton("edit-button", !generates && HasLivery(), canEdit);
        ShowButton("accept-button", false);
        ShowButton("customize-button", uiMode_ == UIMode::Result && HasLivery(), !isGenerating_);
    }
    for (const char* name : {"liveries-btn", "posters-btn", "flags-btn"}) ShowButton(name, !tyreMode_, !isGenerating_);
    ShowButton("liveries-btn", !tyreMode_, stage_.Livery() && ready && !marks);
    ShowButton("posters-btn", !tyreMode_, ready);
    SetButtonLabel("customize-button", tyreMode_ ? LanguageKey("CANCEL", "CANCEL") : LanguageKey("CUSTOMIZE", "CUSTOMIZE"));
    Root()->Find("customize-button")->Class("to-garage", !tyreMode_);
    const auto explain = [&](const char* button, const char* text) {
        Root()->Find(button)->tooltip = tyreMode_ ? "" : text;
    };
    explain("customize-button", "To the garage, for parts and details");
    explain("edit-button", "Changes this paint where you mark it");
    SetButtonLabel("tyres-label", tyreMode_ ? LanguageKey("COLLECTION", "COLLECTION") : LanguageKey("TYRES", "TYRES"));
    ShowButton("creativity", (generates || isHalfway) && !tyreMode_, !isGenerating_);
    SetButtonLabel("close-label", isHalfway ? LanguageKey("CANCEL", "CANCEL") : LanguageKey("BACK", "BACK"));
}

// Seen from the front, the board stands beside the truck. From elsewhere it may hide the truck.
bool Screen::BoardHidesTruck() const {
    if (!stage_.Camera() || !stage_.Camera()->selectedCamera || !stage_.Truck()) return false;
    const Vec3 truck = stage_.Truck()->GetTransform().Position();
    const auto wayTo = [&](const Transform& there) {
        const Vec3 way = there.Position() - truck;
        return Normalise(Vec3{way.x, 0, way.z});
    };
    return Dot(wayTo(stage_.Camera()->selectedCamera->GetTransform()), wayTo(posterBoard_->GetTransform())) > 0.75f;
}

void Screen::OnUpdate() {
    if (!IsWired()) return;
    if (isOnline_ != ParseUtil::IsInitialized() || isLoggedIn_ != (ParseAccountAPI::User() != nullptr)) UpdateUIStates();
    float left = 1;
    inputPanel_.TryGetPanelLeftNorm(left);
    stage_.Update(left);
    if (posterBoard_) posterBoard_->GetObject().SetActive(!BoardHidesTruck());
    const bool marks = preparing_ == Preparing::Marks;
    if ((marks || referenceBuilder_) && paintController_) PaintStep();
    static constexpr PadHint kHints[] = {kPadNavigates, kPadSelects, kPadGoesBack},
                             kAims[] = {{"STICK", "Aim"},
                                        {"A", "Mark it"},
                                        {"RIGHT STICK", "Turn the truck"},
                                        {"B", "To the buttons"}};
    if (!marks) EndAiming();
    ShowPadHints(*Root(), pointer_ ? std::span<const PadHint>(kAims) : kHints);
    if (ScreenIsFree() && !isGenerating_ && !pointer_) MoveFocusByKeys(tutorial_ ? *Root()->Find("tour") : *Root());
}

// ---- Small things

void Screen::OnTemperatureChanged(float value) {
    temperature_ = value;
    SetButtonLabel("temperature-label", CreativityText(value));
}

void Screen::LoadPlacementOptions() {
    std::vector<ZOZizizaInputPanel::Option> options{{"", Language::GetTranslation(LanguageKey("livery_auto", "Auto"))}};
    if (const ZOZizizaData* const livery = stage_.Livery())
        if (const auto known = AIGenericClient::GetCachedPlacements(livery->fbxHash, livery->truckModelName))
            for (const auto& [key, label] : *known) options.emplace_back(key, Said(label));
    options.emplace_back(ZOZizizaInputPanel::CustomPlacementKey, Said("Custom"));
    inputPanel_.SetPlacementOptions(std::move(options));
}

Task<> Screen::LoadFeatureToggles() {
    inputPanel_.SetToggleGroups({});
    const Ref<ZOZizizaData> livery = stage_.Livery();
    if (!livery) co_return;
    co_await livery->FindToggleGroups();
    if (!livery || livery.Get() != stage_.Livery()) co_return;
    std::vector<ZOZizizaInputPanel::Option> groups;
    for (const ToggleGroupInfo& group : livery->toggleGroups)
        if (!group.key.empty()) groups.emplace_back(group.key, group.displayName);
    inputPanel_.SetToggleGroups(std::move(groups));
}

void Screen::ShowFeatureToggles() {
    ZOZizizaData* const livery = stage_.Livery();
    if (!livery) return;
    const std::vector<std::string> off = inputPanel_.GetDisabledToggleKeys();
    if (livery->IsShowingPrimer() || !HasLivery()) livery->ApplyTogglePreview(off);
    else livery->RefreshGeneratedToggleOverlays(off);
}

void Screen::SetRenameBaseline(std::string name) {
    renameBaseline_ = std::move(name);
    renameDirty_ = false;
    inputPanel_.SetRenameDirty(false);
}

void Screen::OnTruckNameChanged(const std::string& name) {
    if (posterBoard_) posterBoard_->SetTruckName(name);
    if (uiMode_ != UIMode::Edit || !HasLivery()) return;
    stage_.Livery()->liveryTruckName = name;
    renameDirty_ = name != renameBaseline_;
    inputPanel_.SetRenameDirty(renameDirty_);
}

void Screen::OnRenameSaveClick() {
    ZOZizizaData* const livery = stage_.Livery();
    if (!livery) return;
    SoundManager::Play("TAP");
    const std::string name = inputPanel_.TruckName();
    livery->liveryTruckName = name;
    // who steps back through the history, and forward again, keeps the new name
    if (!liveryHistory_.Empty()) liveryHistory_.At(liveryHistory_.Index())->SetAsServer("truckName", name);
    if (const TruckAsset* asset = stage_.Truck()->truckInfo) Database::SaveTruckNameOverride(asset->oid, name, true);
    if (HasLivery()) ZOZizizaClient::RenameLivery(livery->eventObjectId, name).Forget();
    SetRenameBaseline(name);
    renameActive_ = false;
    UpdateUIStates();
}

std::string Screen::TruckName() const {
    const ZOZizizaData* const livery = stage_.Livery();
    const TruckRoot* const truck = stage_.Truck();
    for (const std::string_view name :
         {livery ? std::string_view(livery->liveryTruckName) : "", std::string_view(inputPanel_.TruckName()),
          truck && truck->truckInfo ? std::string_view(truck->truckInfo->displayName) : ""})
        if (!Trim(name).empty()) return std::string(Trim(name));
    return "";
}

void Screen::StepAside(bool aside) {
    if (Root()) Root()->Find("designer")->Class("hidden", aside);
}

bool Screen::SayIfOffline(const LanguageKey& offline, const LanguageKey& signedOut) const {
    if (isOnline_ && isLoggedIn_) return false;
    DialogUtil::ShowInfoDialog(isOnline_ ? signedOut : offline);
    return true;
}

// ---- Help

void Screen::ShowActionHelpBox(EditActionType type) {
    static const LanguageKey kTexts[] = {
        {"livery_draw_on_the_truck_to_mark", "Draw on the truck to mark the area to remove."},
        {"livery_draw_on_the_truck_to_mark_2", "Draw on the truck to mark the area to edit, then describe the change."},
        {"livery_tap_a_panel_to_prepare_it", "Tap a panel to prepare it for regeneration"},
    };
    if (dismissedActionHelp_.contains(type)) return;
    actionHelp_ = type;
    SetButtonLabel("help-text", kTexts[int(type)]);
    Root()->Find("help-box")->Class("hidden", false);
}
void Screen::DestroyActionHelpBox() {
    actionHelp_.reset();
    if (const auto box = Root() ? Root()->Find("help-box") : nullptr) box->Class("hidden", true);
}

void Screen::PlayTutorial() {
    if (!IsWired() || isGenerating_ || preparing_ == Preparing::Marks || tutorial_) return;
    struct Told {
        const char *key, *english, *target;
        int reveals = 0;  // how much of the panel this step shows: 1: the fields for new paint; 2: those for changes, too
    };
    static constexpr Told kSteps[] = {
        {"livery_tour_liveries", "LIVERIES — browse and re-apply any design you've made or unlocked.", "liveries-btn"},
        {"livery_tour_posters", "POSTERS — generate AI poster art to show off your truck.", "posters-btn"},
        {"livery_tour_flags", "FLAGS — design a team flag to fly on your truck.", "flags-btn"},
        {"livery_tour_tyres", "TYRES — AI-design the tread on your wheels.", "tyres-btn"},
        {"livery_tour_generate", "GENERATE builds a brand-new livery from a text prompt you write.", "generate-button"},
        {"livery_tour_edit_button", "EDIT changes the livery you already have — paint an area, then describe the change.",
         "edit-button"},
        {"livery_tour_customize", "CUSTOMIZE opens the garage to swap parts, wheels and upgrades.", "customize-button"},
        {"livery_tour_back", "BACK saves your truck and returns to the menu.", "close-button"},
        {"livery_tour_truck_name_input", "Give your truck a name — it gets painted right onto the livery.",
         "truck-name-input", 1},
        {"livery_tour_style_input", "Describe the look you want — colours, theme, mood. The more vivid, the better.",
         "style-input", 1},
        {"livery_tour_advanced", "ADVANCED places the name/text and toggles features like headlights or grilles.",
         "advanced-btn", 1},
        {"livery_tour_upload", "Upload or snap a reference photo to steer the AI toward a look you have in mind.",
         "upload-btn", 1},
        {"livery_tour_edit_tools",
         "EDIT — paint over an area, then describe the change. Brush, line, eraser and a size slider appear while you "
         "paint.",
         "edit-btn", 2},
        {"livery_tour_remove", "REMOVE — paint over anything you want gone from the design.", "remove-btn", 2},
        {"livery_tour_regen", "REGEN — paint a panel to re-roll just that part of the livery.", "regen-btn", 2},
        {"livery_tour_truck_name_button", "TRUCK NAME — rename your truck without regenerating it.", "truck-name-btn", 2},
        {"livery_tour_history", "Step back and forward through every livery you've tried this session.",
         "result-history-actions", 2},
    };
    std::vector<LiveryDesignerTutorial::Step> steps;
    for (const Told& told : kSteps) {
        std::function<void()> reveal;
        if (told.reveals)
            reveal = [this, fields = told.reveals == 1] {
                const bool history = liveryHistory_.CanStep(-1) || liveryHistory_.CanStep(1);
                inputPanel_.Show({.fields = fields, .editActions = !fields, .resultHistory = !fields && history});
            };
        steps.push_back({Language::GetTranslation(LanguageKey(told.key, told.english)), told.target, std::move(reveal)});
    }
    tutorial_ = std::make_unique<LiveryDesignerTutorial>(*Root(), std::move(steps), [this] {
        Preferences::Set("tut_livery_designer_v1", 1);
        const auto over = std::exchange(tutorial_, nullptr);
        UpdateUIStates();
        FocusNextStep();
    });
}

// Focuses the next thing to fill in, or else the button that paints.
void Screen::FocusNextStep() const {
    const char* const next = uiMode_ != UIMode::Generate       ? "edit-button"
                             : inputPanel_.TruckName().empty() ? "truck-name-input"
                             : inputPanel_.Style().empty()     ? "style-input"
                                                               : "generate-button";
    if (const auto element = Root()->Find(next)) element->Focus();
}

void Screen::Describe(Type<Screen>& t) { t.Name("ZOZizizaGeneratorUI").Base<UXMLController>(); }

}  // namespace game
