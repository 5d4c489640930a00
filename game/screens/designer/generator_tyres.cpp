#include <algorithm>

#include "engine/core/log.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/customisation/ai_tyre_data.h"
#include "game/screens/customisation/tyres.h"
#include "game/screens/designer/browsing/generation_browser.h"
#include "game/screens/designer/generating.h"
#include "game/screens/designer/prompts.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

static const LanguageKey kNoTyres{"livery_this_truck_doesn_t_support_custom",
                                  "This truck doesn't support custom tyres yet."};
static const LanguageKey kOffline{"livery_internet_connection_required_to_design_ty",
                                  "Internet connection required to design tyres."};
static const LanguageKey kSignedOut{"livery_please_log_in_to_design_tyres", "Please log in to design tyres."};

template <class T> static T* PartOf(const TruckRoot* truck) {
    return truck ? truck->Get<T>(Where::Below, Inactive::Include) : nullptr;
}

// ---- Starting and ending the design of tyres

void Screen::OnTyresButtonClick() {
    if (tyreMode_) return OpenTyreCollection();
    SoundManager::Play("TAP");
    if (SayIfOffline(kOffline, kSignedOut)) return;
    if (!stage_.Truck())
        return DialogUtil::ShowInfoDialog(
            {"livery_load_a_truck_before_designing_tyres", "Load a truck before designing tyres."});
    auto* data = PartOf<AITyreData>(stage_.Truck());
    auto* const part = PartOf<Reward_Tyres>(stage_.Truck());
    if (!data && part) data = &part->GetObject().Add<AITyreData>();
    if (data) EnterTyreMode(*data);
    else DialogUtil::ShowInfoDialog(kNoTyres);
}

// The tyre that the camera shows first.
static MeshRenderer* FrontRightTyre(const TruckRoot& truck, const Reward_Tyres& tyres) {
    const Transform& place = truck.GetTransform();
    const Vec3 corner = place.Position() + place.Right() + place.Forward();
    MeshRenderer* nearest = nullptr;
    float shortest = kInfinity;
    for (const Ref<MeshRenderer>& target : tyres.Targets()) {
        if (!target) continue;
        const float distance = Distance(target->WorldBounds().centre, corner);
        if (distance < shortest) shortest = distance, nearest = target.Get();
    }
    return nearest;
}

void Screen::EnterTyreMode(AITyreData& data) {
    auto* const part = PartOf<Reward_Tyres>(stage_.Truck());
    MeshRenderer* const tyre = part ? FrontRightTyre(*stage_.Truck(), *part) : nullptr;
    if (!tyre) return DialogUtil::ShowInfoDialog(kNoTyres);
    tyreTrial_.Begin(data, part);
    tyreMode_ = true;
    preTyreUiMode_ = uiMode_;
    uiMode_ = UIMode::Edit;

    CleanupPaintMode();
    data.LayOutTyres();
    try {
        paintController_ = std::make_unique<UVPaintController>(*tyre, tyre->OwnMaterial(AITyreData::kTyreSlot), 1024);
    } catch (const std::exception& error) {
        Log::Error("Paint mode failed: " + std::string(error.what()), this);
    }
    stage_.ShowWheel(*tyre);
    inputPanel_.SetEditPromptType(true, false);
    inputPanel_.SetTyreRegions(data.innerGraphics, data.outerGraphics);
    if (data.eventObjectId.empty()) return EnterTyreGenerateStage();
    tyreStage_ = TyreStage::Picker;
    UpdateUIStates();
}

void Screen::ExitTyreMode() {
    tyreTrial_.End();
    tyreMode_ = false;
    inputPanel_.SetEditPromptType(true, true);
    CleanupPaintMode();
    stage_.ShowTruck();
    uiMode_ = preTyreUiMode_;
    UpdateUIStates();
}

// ---- A new design begins on the plain tread

void Screen::EnterTyreGenerateStage() {
    tyreStage_ = TyreStage::Generate;
    inputPanel_.SetEditPromptType(false, false);
    if (paintController_) paintController_->ClearMask();
    editActionType_ = EditActionType::Edit;
    preparing_ = Preparing::Description;
    tyreTrial_.ShowPlainTread();
    UpdateUIStates();
    inputPanel_.FocusEditPrompt();
}

void Screen::OnTyreGenerateClick() {
    SoundManager::Play("TAP");
    if (tyreStage_ != TyreStage::Generate) {
        if (!tyreTrial_.HavePicture()) return EnterTyreGenerateStage();
        return DialogUtil::ShowEitherDialog(
            {"livery_this_starts_a_brand_new_tyre",
             "This starts a brand-new tyre design — it won't change the one you have now. To modify your current tyres, use "
             "EDIT instead."},
            {"livery_new_tyres", "NEW TYRES"}, [this] { EnterTyreGenerateStage(); }, {"EDIT", "EDIT"},
            [this] { OnEditButtonClick(); });
    }
    if (SayIfOffline(kOffline, kSignedOut)) return;
    if (!Trim(inputPanel_.EditPrompt()).empty()) return void(StartRoutine(EditCurrentTyre()));
    DialogUtil::ShowInfoDialog({"livery_describe_the_tyre_design_you_want", "Describe the tyre design you want."});
    inputPanel_.FocusEditPrompt();
}

// ---- The request

Task<> Screen::EditCurrentTyre() {
    const std::string prompt(Trim(inputPanel_.EditPrompt()));
    if (prompt.empty() && !(paintController_ && paintController_->CanUndo()))
        co_return ResumeTyreDesign(),
            DialogUtil::ShowInfoDialog({"livery_paint_an_area_or_describe_a", "Paint an area or describe a change first."});
    if (!co_await ValidatePrerequisites(true)) co_return ResumeTyreDesign();
    DestroyActionHelpBox();
    bool applied = false;
    const Ref<AITyreData> tyres = tyreTrial_.Tyres();
    {
        const Generating generating(*this);
        try {
            const auto made = co_await DispatchTyreEdit(prompt, generating.wait.Token());
            made.Throw();
            if (made.Success() && tyres && !generating.wait.Skipped()) {
                co_await tyres->ApplyEvent(made.Value());
                tyreTrial_.sourceEventId = made.Value()->Id();
                applied = true;
            }
            if (!applied && !generating.wait.Skipped()) ShowTyreGenError("");
        } catch (const std::exception& failure) {
            if (!generating.wait.Skipped()) ShowTyreGenError(failure.what());
        }
    }
    ClearReferenceImage();
    if (!applied) co_return ResumeTyreDesign();
    ForgetAction();
    uiMode_ = UIMode::Edit;
    tyreStage_ = TyreStage::Confirm;
    UpdateUIStates();
}

// After a failure the player may try again, as in ResumeMarking. A new design needs no marks, only its description.
void Screen::ResumeTyreDesign() {
    if (!tyreMode_) return UpdateUIStates();
    if (tyreStage_ != TyreStage::Generate) return ResumeMarking();
    preparing_ = Preparing::Description;
    UpdateUIStates();
}

Task<Response<std::shared_ptr<AIGenericEvent>>> Screen::DispatchTyreEdit(std::string prompt, Cancel cancel) {
    struct Ambient {  // clears these details at the end, so that the client's next request doesn't get them
        ~Ambient() {
            AIGenericClient::Context = {};
            AIGenericClient::SelectedPills = {};
            AIGenericClient::BaseKey.clear();
        }
    } ambient;
    Parse::Map context;
    if (const std::string name = TruckName(); !name.empty()) context.Set("truckName", name);
    if (reference_.Attached())
        if (const auto file = co_await ZOZizizaClient::SaveFileResilientAsync(
                "tyre_ref_" + std::to_string(DateTime::Now().ticks) + ".png", reference_.Jpeg(), "image/png"))
            context.Set("referenceImageUrl", file->url);
    if (tyreTrial_.sourceEventId.empty() && tyreTrial_.Tyres()) AIGenericClient::BaseKey = tyreTrial_.Tyres()->baseTextureId;
    AIGenericClient::SelectedPills = {};
    AIGenericClient::Context = std::move(context);

    GenericOrder order{
        .targetKey = "tyres", .promptTemplate = "tyres_generate", .userPrompt = std::move(prompt), .maskKey = "none"};
    order.previousEventId = tyreTrial_.sourceEventId;
    if (paintController_) order.editStrokes = paintController_->GetStrokesJson();
    const auto id = co_await AIGenericClient::EditOrSeed(std::move(order), cancel);
    if (!id.Success()) co_return id.Typeless();
    auto made = co_await AIGenericClient::WaitForResult(id.Value(), cancel);
    if (made.Success()) SayUnknownWords(*made.Value());
    co_return made;
}

void Screen::ShowTyreGenError(const std::string& error) const {
    std::string lower = error;
    std::ranges::transform(lower, lower.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    for (const char* sign : {"moderation", "safety", "blocked", "rejected"})
        if (lower.contains(sign))
            return DialogUtil::ShowInfoDialog(
                {"livery_that_description_was_blocked_by_the",
                 "That description was blocked by the content filter.\n\nPlease describe the tyre "
                 "a different way."});
    DialogUtil::ShowReportableError(error.empty() ? LanguageKey("livery_tyre_generation_failed_please_try_again",
                                                                "Tyre generation failed. Please try again.")
                                                  : LanguageKey::Raw(error),
                                    std::exception_ptr(), "Tyre edit failed; prev event " + tyreTrial_.sourceEventId);
}

// ---- Accepting the new tyres, or going back

void Screen::AcceptTyreResult() {
    SoundManager::Play("TAP");
    tyreTrial_.Accept();
    PersistCurrentTruckIfLoaded();  // the machine may go off long before the player leaves
    tyreStage_ = TyreStage::Picker;
    UpdateUIStates();
}

void Screen::CancelTyreResult() {
    SoundManager::Play("TAP");
    tyreTrial_.PutOwnBack();
    tyreStage_ = TyreStage::Picker;
    UpdateUIStates();
}

// ---- Earlier designs

void Screen::OpenTyreCollection() {
    SoundManager::Play("TAP");
    AIContentBrowserController::Create({.targetKey = "tyres", .title = {"TYRES", "TYRES"}},
                                       [screen = Ref(this)](std::shared_ptr<AIGenericEvent> chosen) {
                                           if (screen && screen->ActiveAndEnabled())
                                               screen->StartRoutine(screen->ApplyTyreFromCollection(std::move(chosen)));
                                       });
}

Task<> Screen::ApplyTyreFromCollection(std::shared_ptr<AIGenericEvent> event) {
    const Ref<AITyreData> tyres = tyreTrial_.Tyres();
    if (!event || !tyres) co_return;
    try {
        co_await tyres->ApplyEvent(event);
    } catch (const std::exception& error) {
        co_return ShowTyreGenError(error.what());
    }
    if (tyres.Get() != tyreTrial_.Tyres()) co_return;
    tyreTrial_.sourceEventId = event->Id();
    ForgetAction();
    AcceptTyreResult();
}

}  // namespace game
