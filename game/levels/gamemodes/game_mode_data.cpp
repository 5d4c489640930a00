#include "game/levels/gamemodes/game_mode_data.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/editor/inspector/global_properties.h"
#include "game/editor/play_mode.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/levels/gamemodes/lacks_row.h"
#include "game/levels/racingline/obstacles.h"
#include "game/online/levels/published_level.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

LanguageKey GameModeData::NameOf(std::string_view gamemodeTag) {
    static const std::pair<std::string_view, LanguageKey> kNames[] = {
        {"FREEROAM", {"gamemode_freeroam", "Free Roam"}}, {"FREESTYLE", {"gamemode_freestyle", "Freestyle"}},
        {"DRAGRACE", {"gamemode_dragrace", "Drag Race"}}, {"FLOORISLAVA", {"gamemode_floorislava", "Floor Is Lava"}},
        {"RUMBLE", {"gamemode_rumble", "Rumble"}},        {"CHALLENGE", {"gamemode_challenge", "Challenge"}},
        {"SCRIPTED", {"gamemode_custom", "Custom"}},
    };
    for (const auto& [tag, name] : kNames)
        if (tag == gamemodeTag) return name;
    return LanguageKey::Raw(gamemodeTag);
}

// The mode's name in a level. If the level has several scripted modes, the first one is played.
LanguageKey GameModeData::NameIn(const PublishedLevel& level, std::string_view gamemodeTag) {
    const auto scripted = gamemodeTag == "SCRIPTED" ? level.ScriptedModeNames() : std::vector<std::string>();
    const bool isNamed = !scripted.empty() && !Trim(scripted.front()).empty();
    return isNamed ? LanguageKey::Raw(EscapeRichText(scripted.front())) : NameOf(gamemodeTag);
}

void GameModeData::OnAwake() { RuntimeEditorPlayMode::OnStateChanged.Add(this, &GameModeData::OnPlayStateChanged); }

// ---- Which objects stand

static Ref<const GameModeData> played;  // null while the level is edited

bool GameModeData::MayStand() const { return !played || played == this; }

// Whether the mode has this group of rows. Groups can be limited to some of four modes; any other mode has all groups.
static bool IsThere(const GroupInspectorControl& group, std::string_view gamemodeTag) {
    using enum GamemodeLayer;
    for (const auto& [tag, layer] :
         {std::pair("FREESTYLE", Freestyle), {"FREEROAM", Freeroam}, {"DRAGRACE", Drag}, {"FLOORISLAVA", FloorIsLava}})
        if (gamemodeTag == tag) return (group.Layers() & layer) != None;
    return true;
}

bool GameModeData::Has(const SceneObject& object) const {
    const auto hides = [this](const GroupInspectorControl* group) { return !IsThere(*group, GamemodeTag()); };
    if (std::ranges::any_of(object.GetAll<GroupInspectorControl>(Where::Above), hides)) return false;
    const auto groups = object.GetAll<RuntimeEditableEntity>(Where::Above);
    return std::ranges::none_of(Find::All<GameModeData>(), [&](const GameModeData* mode) {
        return mode != this && std::ranges::count(groups, mode->spawnGroup.Get()) > 0;
    });
}

void GameModeData::ShowOnlyItsObjects() const {
    played = this;
    // Some groups may have been hidden in the editor
    for (auto* group : Find::All<GroupInspectorControl>(Inactive::Include))
        group->GetObject().SetActive(IsThere(*group, GamemodeTag()));

    for (GameModeData* mode : Find::All<GameModeData>()) {
        mode->ShowSpawnGroup();
        mode->ShowExclusiveProps(mode == this);
    }
}

void GameModeData::ShowSpawnGroup() const {
    if (spawnGroup) spawnGroup->GetObject().SetActive(played ? played == this : GameModeEnabled());
}

void GameModeData::OnPlayStateChanged(bool playing) {
    if (playing) return;
    played = nullptr;
    ShowSpawnGroup();
}

LanguageKey GameModeData::Lacks() const {
    const auto hasScripts = [](const GameModeData* mode) { return mode->HasScripts(); };
    // Starts aren't checked if the level has scripts, since these may open a closed room
    if (!spawnGroup || std::ranges::any_of(Find::All<GameModeData>(), hasScripts)) return {};
    const auto counts = [this](const SceneObject& part) {
        const auto* const thing = part.Get<RuntimeEditableEntity>(Where::Above);
        return thing && !thing->IsPredefinedObject() && Has(part);
    };
    for (const SpawnData* start : spawnGroup->GetAll<SpawnData>(Where::Below))
        if (IsWalledIn(start->GetTransform().Position(), counts))
            return {"mode_start_closed", "Walls stand so close round a start that no truck gets out. Open a way."};
    return {};
}

void GameModeData::Edit(const std::function<void()>& change) {
    const PropertyMaps before = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    change();
    auto step = PropertyModificationCommand::TryCreateCommand(GetObject(), before,
                                                              SerializationHelper::SaveDataToPropertyMaps(GetObject()));
    if (!step) return;
    Apply(ApplyChangeReason::Inspector);
    UndoManager::PushAction(std::move(step));
}

void GameModeData::CreateControlsUI(SceneObject& parent) {
    if (allowDisabling)
        ToggleProperty(*this, "Enabled", "GameModeEnabled", parent, {.onValueChange = [this] { OnUndoRedo(); }});
    else
        StringLabelProperty(*this, LanguageKey("This Game Mode is always enabled!", "This Game Mode is always enabled!"),
                            "GameModeEnabled", parent);
    subContentGroup_ = &SubContent(&parent);
    LacksRow::Create(*this, subContentGroup_->GetObject());
    CreateGameModeControlsUI(subContentGroup_->GetObject());
    CreateControlsUI_Cameras(subContentGroup_->GetObject());
    OnUndoRedo();
}

void GameModeData::OnUndoRedo() {
    if (subContentGroup_) ToggleSubContent(*subContentGroup_, GameModeEnabled());
}

void GameModeData::NumberedButtons(std::string_view label, std::string_view countMember, SceneObject& parent,
                                   std::string_view method, const char* text, const char* picture) {
    const auto dress = [text, picture](InspectorImageButton& button, int index) {
        button.LocalizeButtonText(LanguageKey(std::string_view(text), std::string_view(text)).With(index + 1));
        button.SetImageSprite(Assets::Load<Sprite>(picture));
    };
    ButtonGrid(*this, label, countMember, parent, method, {.onCreateButton = dress});
}

void GameModeData::Describe(Type<GameModeData>& t) {
    using T = GameModeData;
    t.Name("KRB.RuntimeEditor.GameModeData").Base<BaseInspectableData>();
    t.Field("m_available", &T::available);
    t.Field("m_allowDisabling", &T::allowDisabling);
    t.Field("m_spawnGroup", &T::spawnGroup);
    t.Property("GameModeEnabled", &T::GameModeEnabled, &T::SetGameModeEnabled).With(Saveable{"gameModeEnabled"});
    t.Property("PlayerCount", &T::PlayerCount);
    t.Field("m_tvCameraCount", &T::tvCameraCount).With(Saveable{"tvCameraCount"});
    t.Field("m_tvCameraPositions", &T::tvCameraPositions).With(Saveable{"tvCameras"});
    t.Field("m_panCount", &T::panCount).With(Saveable{"cameraPanCount"});
    t.Field("m_cameraPans", &T::cameraPans).With(Saveable{"cameraPans"});
    t.Field("m_panSpeed", &T::panSpeed).With(Saveable{"panSpeed"});
    t.Method("EditTvCameras", [](T& mode, int index) { mode.EditTvCameras(index).Forget(); });
    t.Method("EditCameraPans", [](T& mode, int index) { mode.EditCameraPans(index).Forget(); });
    t.Method("Preview", &T::Preview);
}

// ---- The list

void GameModesData::OnAwake() {
    UndoManager::OnUndoRedo.Add(this, &GameModesData::OnUndoRedo);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &GameModesData::OnPlayStateChanged);
}

std::vector<GameModeData*> GameModesData::AvailableModes() const {
    std::vector<GameModeData*> modes;
    for (const auto& mode : gamemodes)
        if (mode && mode->available) modes.push_back(mode.Get());
    return modes;
}

GameModeData* GameModesData::ShownMode() const {
    if (shown_) return shown_.Get();
    const auto modes = AvailableModes();
    for (GameModeData* mode : modes)
        if (mode->allowDisabling && mode->GameModeEnabled()) return mode;
    return modes.empty() ? nullptr : modes.front();
}

// Deselects what is hidden now, or the handles of another mode's zone would stay.
static void DeselectHidden() {
    std::vector<Ref<SceneObject>> shown;
    for (const Ref<SceneObject>& object : Selection::Selected())
        if (object && object->ActiveInHierarchy()) shown.push_back(object);
    Selection::SelectObjects(shown);
}

void GameModesData::Show(GameModeData& mode) {
    if (!mode.available) return;
    shown_ = &mode;
    if (mode.IsEnabledByShowing()) mode.Edit([&] { mode.SetGameModeEnabled(true); });
    ShowExclusiveProps();
    DeselectHidden();
    RebuildControls();
}

void GameModesData::OpenPicker() {
    if (openPicker_) openPicker_(*this);
}

void GameModesData::CreateControlsUI(SceneObject& parent) {
    shown_ = ShownMode();
    if (!shown_) return;
    rows_ = &SubContent(&parent).GetObject();
    LargeButton(*this, "OpenPicker", LanguageKey("gamemode_picker_button", "Game Mode: {0}").With(shown_->ShownName()),
                *rows_);
    shown_->CreateSettingsUI(*rows_);
}

void GameModesData::RebuildControls() {
    DestroyNow(rows_.Get());  // removed at once: most rows belong to the mode that was shown, and would stay
    GlobalProperties::Unregister(*this, GlobalSettingsTag());
    GlobalProperties::Register(*this, GlobalSettingsTag());
}

// The mode that is shown changes only when a level comes into a new scene, not after undo steps.
void GameModesData::OnDataLoadCompleted(bool) {
    if (!UndoManager::CanUndo() && !UndoManager::IsOperationInProgress() && !RuntimeEditorPlayMode::IsPlayModeActive()) {
        shown_ = nullptr;
        RebuildControls();
    }
    ShowExclusiveProps();
}

void GameModesData::ShowExclusiveProps() const {
    for (GameModeData* mode : AvailableModes()) mode->ShowExclusiveProps(mode == (played ? played.Get() : ShownMode()));
}

void GameModesData::OnUndoRedo() {
    for (GameModeData* mode : AvailableModes()) mode->OnUndoRedo();
}

void GameModesData::OnPlayStateChanged(bool playing) {
    if (playing) return;
    played = nullptr;
    ShowExclusiveProps();
}

void GameModesData::Describe(Type<GameModesData>& t) {
    t.Name("KRB.RuntimeEditor.GameModesData").Base<BaseInspectableData>();
    t.Field("Gamemodes", &GameModesData::gamemodes);
    t.Method("OpenPicker", &GameModesData::OpenPicker);
}

// ---- Spawns

void SpawnData::OnDataLoadCompleted(bool wasDataLoaded) {
    if (std::exchange(dataLoadCompletedRan_, true) || wasDataLoaded || RuntimeEditorPlayMode::IsPlayModeActive()) return;
    if (legacySpawnTransform) GetTransform().SetPose(legacySpawnTransform->Position(), legacySpawnTransform->Rotation());
}

void SpawnData::Describe(Type<SpawnData>& t) {
    t.Name("VYRGames.RuntimeEditor.SpawnData").Base<BaseInspectableData>();
    t.Field("m_legacySpawnTransform", &SpawnData::legacySpawnTransform);
    t.Field("m_unused", &SpawnData::unused_).With(Saveable{"unused"});
}

}  // namespace game
