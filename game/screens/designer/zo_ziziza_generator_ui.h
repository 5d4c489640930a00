#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "game/framework/core/response.h"
#include "game/framework/ui/input/stick_pointer.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/online/generation/records.h"
#include "game/screens/designer/livery_designer_tutorial.h"
#include "game/screens/designer/livery_history.h"
#include "game/screens/designer/livery_input_panel.h"
#include "game/screens/designer/livery_stage.h"
#include "game/screens/designer/paint/uv_paint_controller.h"
#include "game/screens/designer/reference_image.h"
#include "game/screens/designer/truck_before.h"
#include "game/screens/designer/tyre_trial.h"

namespace game {

class AIReferenceBuilderOverlay;
class AITyreData;
class GenerationWait;
class ZOZizizaPosterBoard;
struct TruckAsset;

// The designer of paint and tyres: the player's truck on a stage, what they write about it, what comes back. Its buttons also open
// the designers of flags and posters, see truck_designs.h.
// Source files: generator_screen.cpp (opening, closing, what can be seen), generator_generation.cpp (new paint),
// generator_edits.cpp (changes of it), generator_history.cpp, generator_references.cpp (pictures to follow), generator_tyres.cpp.
class ZOZizizaGeneratorUI final : public UXMLController {
public:
    enum class UIMode { Generate, Result, Edit };
    enum class TyreStage { Picker, Generate, Edit, Confirm };
    enum class EditActionType { Remove, Edit, Regen };
    using EventRef = std::shared_ptr<ZOZizizaEvent>;

    struct Opening {
        engine::Vec3 targetPosition;
        engine::Quat targetRotation;
        const TruckAsset* truck = nullptr;  // nullptr: an empty stage
        std::function<void()> closed, ready;
        std::function<void(const TruckAsset&)> customize;  // opens the garage, which leads back here
    };
    static engine::Task<> Show(engine::Ref<ZOZizizaGeneratorUI>, Opening);
    void RequestClose();  // does the same as the close button
    bool IsGenerating() const { return isGenerating_; }
    void PersistCurrentTruckIfLoaded();

    UIMode Mode() const { return uiMode_; }
    LiveryStage& Stage() { return stage_; }
    bool HasLivery() const;
    std::string TruckName() const;  // the name that the player has given the truck, or its model
    void StepAside(bool);           // hides the screen while another designer is open
    bool SayIfOffline(const LanguageKey& offline,
                      const LanguageKey& signedOut) const;  // true: the player is offline, or not signed in

    void OnEnable() override;
    void OnUpdate() override;
    void OnDisable() override;
    void OnDestroy() override;
    static void Describe(engine::Type<ZOZizizaGeneratorUI>&);

private:
    using EditAction = ZOZizizaInputPanel::EditAction;
    class Generating;  // a request runs while one exists

    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;

    // generator_screen.cpp
    void UpdateUIStates();
    ZOZizizaInputPanel::Sections PanelSections() const;
    void ShowButton(std::string_view name, bool shown, bool enabled = true) const;
    void SetButtonLabel(std::string_view name, const LanguageKey&) const;
    void HookPanel();
    void WireButtons(doc::Element& root);
    void SignalReady();
    engine::Task<> OnTruckLoaded();
    void Close();
    void OnTemperatureChanged(float);
    void LoadPlacementOptions();
    engine::Task<> LoadFeatureToggles();
    bool BoardHidesTruck() const;
    void ShowFeatureToggles();
    void OnTruckNameChanged(const std::string&);
    void OnRenameSaveClick();
    void SetRenameBaseline(std::string);
    void ShowActionHelpBox(EditActionType);
    void DestroyActionHelpBox();
    void PlayTutorial();
    void FocusNextStep() const;

    // generator_generation.cpp
    void OnGenerateButtonClick();
    void EnterGenerateMode();
    engine::Task<> SubmitGeneration();
    engine::Task<> Generate();
    engine::Task<bool> ValidatePrerequisites(bool isEdit);
    void SayPictureIsLost(const std::exception_ptr&) const;
    void HandleServerError(const std::exception_ptr&) const;
    engine::Task<> OnAcceptButtonClick();
    void OnCustomizeButtonClick();

    // generator_edits.cpp
    void OnEditActionClick(EditActionType);
    void StartDrawingAction(EditActionType);
    void EnsurePaintController();
    void ApplyBrushShape();
    void OnDoneDrawing();
    void OnConfirmDescription();
    void OnCancelDrawing();
    bool HasCompleteEditAction() const;
    void EndMarking();
    void ResumeMarking();
    void ForgetAction();
    void CleanupPaintMode();
    void PaintStep();
    void BeginAiming();
    bool EndAiming();  // removes the pointer for marking. False: there was none
    bool HandlePanelTap();
    void OnEditButtonClick();
    engine::Task<> EditCurrentLivery();
    engine::Task<EventRef> CallEditAPI(engine::Parse::Map action, engine::Cancel);
    engine::Task<std::string> SourceAddress(std::string eventId);

    // generator_history.cpp
    void PushLiveryHistory(EventRef);
    engine::Task<> PrimeBaselineHistory(std::string eventId);
    engine::Task<> NavigateHistory(int target);
    void OnOpenLiveryButtonClick();
    engine::Task<> OnBrowserEventSelected(EventRef);
    engine::Task<bool> LoadWatched(EventRef, std::string details);
    void Adopt(const EventRef&, std::string sourceEventId);
    void RefreshPosterBoardFromCurrentLivery() const;

    // generator_references.cpp
    engine::Task<> OpenMediaReferencePicker();
    engine::Task<> OpenCameraReferencePicker();
    engine::Task<> ProcessReferenceTexture(engine::Texture&);
    void ShowReference();
    void ClearReferenceImage();
    engine::Task<> OpenReferenceBuilder();

    // generator_tyres.cpp
    void OnTyresButtonClick();
    void EnterTyreMode(AITyreData&);
    void ExitTyreMode();
    void EnterTyreGenerateStage();
    void OnTyreGenerateClick();
    engine::Task<> EditCurrentTyre();
    void ResumeTyreDesign();
    engine::Task<Response<std::shared_ptr<AIGenericEvent>>> DispatchTyreEdit(std::string prompt, engine::Cancel);
    void ShowTyreGenError(const std::string& error) const;
    void AcceptTyreResult();
    void CancelTyreResult();
    void OpenTyreCollection();
    engine::Task<> ApplyTyreFromCollection(std::shared_ptr<AIGenericEvent>);

    Opening opening_;
    bool readySignaled_ = false;
    LiveryStage stage_;
    std::optional<StickPointer> pointer_;  // for marking the truck with a controller
    ZOZizizaInputPanel inputPanel_;
    engine::Ref<ZOZizizaPosterBoard> posterBoard_;

    UIMode uiMode_ = UIMode::Generate;
    bool isGenerating_ = false, isOnline_ = false, isLoggedIn_ = false;
    float temperature_ = 1;
    TruckBefore before_;
    bool renameActive_ = false, renameDirty_ = false;
    std::string renameBaseline_;
    std::set<EditActionType> dismissedActionHelp_;
    std::optional<EditActionType> actionHelp_;          // the action whose help is shown
    std::unique_ptr<LiveryDesignerTutorial> tutorial_;  // only set while the tutorial runs

    // A change is first marked on the truck, then described, and then waits to be sent.
    std::unique_ptr<UVPaintController> paintController_;
    enum class Preparing { Nothing, Marks, Description } preparing_ = Preparing::Nothing;
    std::optional<EditActionType> editActionType_;
    float paintBrushSize_ = 20;
    std::optional<engine::Vec2> tapStart_;

    ResultHistory<ZOZizizaEvent> liveryHistory_;
    bool isNavigatingHistory_ = false;
    std::string currentSourceEventId_, currentResultFileUrl_;  // the result that the next change starts from

    ReferenceImage reference_;
    engine::Ref<AIReferenceBuilderOverlay> referenceBuilder_;

    bool tyreMode_ = false;
    TyreStage tyreStage_ = TyreStage::Picker;
    UIMode preTyreUiMode_ = UIMode::Generate;
    TyreTrial tyreTrial_;
};

}  // namespace game
