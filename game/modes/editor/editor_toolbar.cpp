#include "game/modes/editor/editor_toolbar.h"

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/selection_operations.h"
#include "game/editor/inspector/controls/popup_control.h"
#include "game/editor/placement/asset_drag_activator.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/group_selection_helper.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/modes/editor/saving/export_import_objects_helper.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/screens/levels/screenshot_ui.h"

using namespace engine;

namespace game {
namespace {

constexpr int kSortingOrder = 120;
constexpr double kSavedNoticeSeconds = 2.5;

SceneEditorSaveDataHelper& Files() { return *SceneEditorSaveDataHelper::Instance(); }
SceneEditorCameras& Cameras() { return *RuntimeSceneEditor::Instance()->Camera(); }

void TestDrive() { RuntimeSceneEditor::Instance()->Get<PlayModeButtonHelper>()->OpenGameModePopup(); }

bool Always() { return true; }
bool IsLinkSelected() {
    const SceneObject* const first = Selection::FirstSelected();
    return first && first->Get<DeletedObjectLink>();
}

struct Tool {
    std::string_view button;
    void (*run)();
    bool (*available)() = &Always;
};
const Tool kTools[] = {
    {"editor_exit", [] { Files().OnExitButtonPressed(); }},
    {"editor_new", [] { Files().PromptOpenNewLevel(); }},
    {"editor_open", [] { Files().PromptOpenLevel(); }},
    {"editor_save", [] { Files().OnSaveButtonPressed(); }},
    {"editor_publish", [] { Files().OnPublishButtonPressed(); }},
    {"editor_export", &ExportImportObjectsHelper::ExportSelectionToFile},
    {"editor_import", &ExportImportObjectsHelper::ImportObjectsFromFile},
    {"editor_undo", &UndoManager::Undo, &UndoManager::CanUndo},
    {"editor_redo", &UndoManager::Redo, &UndoManager::CanRedo},
    {"editor_duplicate", &SelectionOperations::DuplicateSelectedObjects, &Selection::AnyObjectsSelected},
    {"editor_group", &SelectionOperations::CreateEntityGroup},
    {"editor_delete", &SelectionOperations::DestroySelectedObjects, &SelectionOperations::CanAnySelectedObjectBeDeleted},
    {"editor_restore", &SelectionOperations::RestoreSelectedDeletedObjects, &IsLinkSelected},
    {"editor_focus", [] { Cameras().FocusOnSelectedGameObjects(); }, &Selection::AnyObjectsSelected},
    {"editor_view", [] { Cameras().ToggleCameraPerspectiveMode(true); }, [] { return !Cameras().IsDroneActive(); }},
    {"editor_drone", [] { Cameras().ToggleCameraMode(); }},
    {"editor_play", &TestDrive},
    {"editor_home", [] { Cameras().ResetToDefaultPosition(); }},
};

}  // namespace

doc::PanelSettings* EditorToolbar::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateWorkbench(kSortingOrder); }

bool EditorToolbar::WireUI(doc::Element& root) {
    bar_ = root.Find("editor-toolbar");
    if (!bar_ || !SceneEditorSaveDataHelper::Instance()) return false;
    LocalizeTree(root);
    title_ = root.Find<doc::Label>("level-title");
    title_->SetMarkup(false);
    shownTitle_ = {};
    buttons_.clear();
    for (const Tool& tool : kTools) {
        buttons_.push_back(root.Find<doc::Button>(tool.button));
        WireClick(buttons_.back(), tool.run);
    }
    saved_ = Files().onSaved.Add([this] { savedUntil_ = Time::Real() + kSavedNoticeSeconds; });
    return true;
}

void EditorToolbar::OnUpdate() {
    if (!IsWired() || !RuntimeSceneEditor::IsRunning() || !SceneEditorSaveDataHelper::Instance()) return;
    for (std::size_t i = 0; i < buttons_.size(); i++) buttons_[i]->Enable(kTools[i].available());
    // a session of several players, in which all is saved by itself
    const bool isSession = bool(SceneEditorSaveDataHelper::exitOverride);
    bar_->Class("in-session", isSession);
    bar_->Class("nothing-to-save", isSession && !SceneEditorSaveDataHelper::saveOverride);
    const bool flies = Cameras().IsDroneActive();
    bar_->Class("drone", flies);
    ShowKeyHints(*Root());
    if (ScreenshotUI::IsOpen()) pointer_.reset();  // while a screenshot is taken, A belongs to that screen
    else if (!pointer_) pointer_.emplace(Root()->Find("editor-cursor"), Root());
    if (pointer_) pointer_->MoveBy(flies ? Hands::Sticks::Cross : Hands::Sticks::Pad);
    bar_->Class("link-selected", IsLinkSelected());
    bar_->Class("unsaved", Files().IsDirty() && !isSession);
    bar_->Class("just-saved", (isSession || !Files().IsDirty()) && Time::Real() < savedUntil_);
    ShowTitle();

    const bool hasKeys = !isSession && !ScreenshotUI::IsOpen();
    const bool closesOther = hasKeys && (AssetDragActivatorBase::TakeBack() || InspectorPopup::CloseOpenList());
    if (hasKeys && back_.Tapped({Key::Escape, Key::PadB}, closesOther)) return GoBack();
    if (hasKeys && ScreenIsFree() && Input::Pressed(Key::PadStart)) {
        Input::Consume(Key::PadStart);  // else the same press would pause the drive that begins
        return TestDrive();
    }
    if (ui::EventSystem::IsEditingText()) return;
    if (PressedWithControl(Key::S)) Files().OnSaveButtonPressed();
    if (PressedWithControl(Key::D)) SelectionOperations::DuplicateSelectedObjects();
    if (PressedWithControl(Key::G)) GroupSelectionHelper::GroupSelectedObjects();
}

// Leaves what was opened last: picking an object, the drone, the selection, or the editor.
void EditorToolbar::GoBack() const {
    auto* const scripts = Find::First<ScriptedModeData>();
    if (scripts && scripts->IsPicking()) scripts->CancelPick();
    else if (Cameras().IsDroneActive()) Cameras().ToggleCameraMode();
    else if (Selection::AnyObjectsSelected()) Selection::ClearSelection();
    else Files().OnExitButtonPressed();
}

void EditorToolbar::OnDisable() {
    pointer_.reset();
    back_ = {};
    UXMLController::OnDisable();
}

void EditorToolbar::ShowTitle() {
    if (Files().Title() != shownTitle_) {
        shownTitle_ = Files().Title();
        titleWidth_ = 0;
        title_->Class("long", false);
        title_->Set(Language::GetTranslation(shownTitle_));
        title_->After(1, [this] { titleWidth_ = title_->Measured().x; });  // when it has its style
    }
    // Units for "NOT SAVED", even while that isn't shown, so that the letters keep their size
    constexpr float kBeside = 100;
    title_->Class("long", titleWidth_ > title_->Parent()->ContentRect().width - kBeside);
}

void EditorToolbar::Describe(Type<EditorToolbar>& t) { t.Name("KRB.RuntimeEditor.EditorToolbar").Base<UXMLController>(); }

}  // namespace game
