#include <fmt/format.h>

#include <algorithm>

#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/controls.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/inspector/global_properties.h"
#include "game/editor/inspector/inspector_dock.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/modes/editor/describe/describe_host.h"
#include "game/modes/levels/scripted/new_script_entry_dialog.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/scripts/ide_bridge.h"
#include "game/screens/scripts/ide_dialog.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/host/stored_number.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;
using Language::GetTranslation;
using Language::Joined;
using ScriptEnvironment::EntryContext;

static constexpr Colour kTrouble{1, 0.45f, 0.35f, 1}, kFaint{1, 1, 1, 0.7f};

// ---- What is selected

ScriptEntryPtr ScriptedModeData::ShownEntry() const {
    if (const ScriptEntryPtr mode = ModCatalog::Find(Modes(), modeId_)) return mode;
    return Modes().empty() ? nullptr : Modes().front();
}

LanguageKey ScriptedModeData::ShownName() const {
    const ScriptEntryPtr mode = ShownEntry();
    return mode && !mode->name.empty() ? LanguageKey::Raw(EscapeRichText(mode->name)) : DisplayName();
}

ScriptEntryPtr ScriptedModeData::Selected() const { return editingMod_ ? ModCatalog::Find(Mods(), modId_) : ShownEntry(); }

std::optional<ScriptPropertyInfo> ScriptedModeData::SelectedProperty() const {
    const ScriptEntryPtr entry = Selected();
    if (!entry || entry->Properties(EntryContext()).empty()) return std::nullopt;
    const ScriptProperties& settings = entry->Properties(EntryContext());
    return settings[std::min(std::size_t(selectedProperty_), settings.size() - 1)];
}

std::string ScriptedModeData::SelectedValue() const {
    const auto setting = SelectedProperty();
    return setting ? setting->ValueOrDefault(Selected()->values) : "";
}

std::string ScriptedModeData::OtherSettings() const {
    const auto setting = SelectedProperty();
    if (!setting) return "";
    std::string all;
    for (const Setting& each : Selected()->Properties(EntryContext())) {
        using enum ScriptPropertyKind;
        if (each.field == setting->field) continue;
        const bool isObject = each.kind == Object || each.kind == ObjectList || each.kind == Prefab;
        const std::string value = each.ValueOrDefault(Selected()->values);
        all = Joined({all, all.empty() ? "" : "\n", GetTranslation(LanguageKey::FromData(each.label)), ": ",
                      value.empty()       ? "—"
                      : isObject          ? Selected()->IsFilled(each, EntryContext()) ? "✓" : "✗"
                      : each.kind == Bool ? value == "1" ? "✓" : "✗"
                                          : EscapeRichText(value)});
    }
    return all;
}

void ScriptedModeData::SetSelectedValue(const std::string& value) {
    if (const auto setting = SelectedProperty(); setting && setting->Accepts(value) && value != SelectedValue())
        Change([&](Lists&) { Selected()->values[setting->field] = value; });
}

std::vector<std::pair<std::string, std::string>> ScriptedModeData::ScopeChoices() const {
    std::vector<std::pair<std::string, std::string>> choices;
    choices.emplace_back(ModScopes::Global, GetTranslation({"Global", "Global"}));
    for (const GameModeData* mode : engine::Find::First<GameModesData>(Inactive::Include)->AvailableModes())
        if (mode != this) choices.emplace_back(mode->GamemodeTag(), GetTranslation(mode->DisplayName()));
    for (const ScriptEntryPtr& mode : Modes()) choices.emplace_back(ModScopes::Custom(mode->id), mode->name);
    return choices;
}

// Differs whenever the panel needs other rows or texts, which is when it is built anew.
std::string ScriptedModeData::PanelSignature() const {
    const ScriptEntryPtr mode = ShownEntry();
    std::string signature = fmt::format("{}/{}/{}/{}/{}/{}/{}", Language::ISOCode(), IsDamaged(), mode ? mode->id : "",
                                        modId_, modMore_, editingMod_, selectedProperty_);
    for (const ScriptEntryPtr& entry : All())
        signature += fmt::format("/{}:{}:{}", entry->id, entry->name, UpdateAvailable(*entry));
    for (const ScriptEntryPtr& mod : Mods()) signature += "/" + ModStatus(*mod);
    if (const auto setting = SelectedProperty()) {
        signature += "/" + OtherSettings();
        if (setting->kind == ScriptPropertyKind::Object || setting->kind == ScriptPropertyKind::ObjectList)
            signature += ShownObjects();
    }
    if (const ScriptEntryPtr entry = Selected()) signature += "/" + entry->Problem(EntryContext()).value_or("");
    return signature;
}

void ScriptedModeData::RebuildPanel() {
    builtSignature_.reset();
    naming_ = false;
    auto* const modes = engine::Find::First<GameModesData>(Inactive::Include);
    if (modes && modes->ShownMode() == this) modes->RebuildControls();
    GlobalProperties::Unregister(*this, GlobalSettingsTag());
    GlobalProperties::Register(*this, GlobalSettingsTag());
}

// ---- What state an entry is in

std::string ScriptedModeData::StatusText(const ScriptEntry& entry) {
    if (entry.CompileError(EntryContext())) return GetTranslation({"Error", "Error"});
    return entry.Problem(EntryContext()) ? GetTranslation({"Missing", "Missing"}) : GetTranslation({"Ready", "Ready"});
}

std::optional<std::string> ScriptedModeData::NotUsedIn(const ScriptEntry& mod) const {
    const ScriptEntryPtr played = ModeToPlay();
    if (played && ModScopes::RunsIn(mod.scope, Tag, played->id)) return std::nullopt;
    std::string playing = played ? played->name : "";
    for (const GameModeData* mode : engine::Find::First<GameModesData>(Inactive::Include)->AvailableModes()) {
        if (mode == this || !mode->GameModeEnabled()) continue;
        if (ModScopes::RunsIn(mod.scope, mode->GamemodeTag(), {})) return std::nullopt;
        playing = Joined({playing, playing.empty() ? "" : ", ", GetTranslation(mode->DisplayName())});
    }
    return playing;
}

std::string ScriptedModeData::ModStatus(const ScriptEntry& mod) const {
    std::string state;
    const auto add = [&](const LanguageKey& text) {
        state = Joined({state, state.empty() ? "" : "  ·  ", GetTranslation(text)});
    };
    if (!mod.enabled) add({"OFF", "OFF"});
    else if (mod.Problem(EntryContext())) {
        const auto missing = std::ranges::count_if(
            mod.Properties(EntryContext()), [&](const Setting& setting) { return !mod.IsFilled(setting, EntryContext()); });
        add(LanguageKey("gamemode_state_blocked", "BLOCKED ({0})")
                .With(mod.CompileError(EntryContext()) ? 1 : int(missing)));
    } else if (const auto playing = NotUsedIn(mod)) {
        add(LanguageKey("gamemode_state_not_used", "NOT USED IN {0}").With(*playing));
    }
    if (UpdateAvailable(mod)) add({"gamemode_update_available", "UPDATE AVAILABLE"});
    return state;
}

// ---- Rows

bool ScriptedModeData::CreateNotice(SceneObject& parent) {
    if (!ModSystem::Unlocked())
        return StringLabelProperty(*this, LanguageKey("gamemode_scripts_locked", "Scripts are switched off for now."),
                                   "ModeHint", parent, kFaint);
    if (!IsDamaged()) return false;
    StringLabelProperty(*this, LanguageKey("gamemode_scripts_damaged", "This level's scripts are damaged."), "ModeHint",
                        parent, kTrouble);
    Button(*this, "DiscardDamaged", {"gamemode_scripts_discard", "Discard them"}, parent);
    return true;
}

void ScriptedModeData::CreateSettingsUI(SceneObject& parent) {
    RefreshLatestVersions();
    if (!CreateNotice(parent)) {
        if (const ScriptEntryPtr mode = ShownEntry()) CreateEntryEditor(mode, parent);
        else
            StringLabelProperty(*this,
                                LanguageKey("gamemode_picker_hint", "Tap Game Mode above to pick or create a Custom mode."),
                                "ModeHint", parent, kFaint);
        CreateControlsUI_Cameras(parent);
        CreateAdvanced(parent);
    }
    builtSignature_ = PanelSignature();
}

void ScriptedModeData::CreateEntryEditor(const ScriptEntryPtr& entry, SceneObject& parent) {
    ToggleProperty(*this, "Enabled", "SelectedEnabled", parent);
    StringProperty(*this, "Name", "SelectedName", parent,
                   {.onInputFieldSelectionChange = [this](bool editing) { naming_ = editing; }});
    const auto problem = entry->Problem(EntryContext());
    StringLabelProperty(*this, problem.value_or(StatusText(*entry)), "ModeHint", parent, problem ? kTrouble : kFaint);
    if (problem) CreateMendRows(*entry, parent);
    RangeProperty(*this, "AI Trucks", "SelectedAiTrucks", 0, MaxAiTrucks, parent);
    StringLabelProperty(
        *this, LanguageKey("gamemode_ai_trucks_hint", "They ram everybody, whatever your mode is about. 0 leaves them out."),
        "AiTrucksHint", parent, kFaint);
    CreatePropertyEditors(*entry, parent);
    CreateUpdateButton(*entry, parent);
    Button(*this, "ChangeWithAi", {"gamemode_change_with_ai", "Change with AI"}, parent);
    Button(*this, "TestMode", {"Test Mode", "Test Mode"}, parent);
    Button(*this, "UploadMode", {"Upload Mode", "Upload Mode"}, parent);
    Button(*this, "RemoveSelected", {"Remove", "Remove"}, parent);
}

// Keeps only those objects of a list that still exist in the level.
static std::vector<std::string> Standing(const std::string& list) {
    std::vector<std::string> items = ScriptPropertyInfo::ListItems(list);
    std::erase_if(items, [](const std::string& each) { return !ScriptEntityId::Resolve(each); });
    return items;
}

void ScriptedModeData::CreateMendRows(const ScriptEntry& entry, SceneObject& parent) {
    if (entry.CompileError(EntryContext())) return;  // nothing more to say: the compiler's message tells what is wrong
    const bool listsDeleted = std::ranges::any_of(entry.Properties(EntryContext()), [&](const Setting& each) {
        return each.kind == ScriptPropertyKind::ObjectList && !entry.IsFilled(each, EntryContext());
    });
    StringLabelProperty(
        *this,
        listsDeleted
            ? LanguageKey("gamemode_mend_list", "Objects that it needs were deleted. Undo brings them back.")
            : LanguageKey("gamemode_mend_setting", "Choose that setting under Property, and pick an object in the level."),
        "MendHint", parent, kFaint);
    if (listsDeleted) Button(*this, "ForgetDeleted", {"gamemode_forget_deleted", "Go on without them"}, parent);
}

void ScriptedModeData::ForgetDeleted() {
    const ScriptEntryPtr entry = Selected();
    if (!entry) return;
    Record([&](Lists&) {
        for (const Setting& each : entry->Properties(EntryContext()))
            if (each.kind == ScriptPropertyKind::ObjectList)
                entry->values[each.field] = ScriptPropertyInfo::FormatList(Standing(each.ValueOrDefault(entry->values)));
    });
}

void ScriptedModeData::CreateAdvanced(SceneObject& parent) {
    Button(*this, "ToggleAdvanced",
           advanced_ ? LanguageKey("gamemode_hide_advanced", "Hide advanced")
                     : LanguageKey("gamemode_show_advanced", "Advanced (code)..."),
           parent);
    if (!advanced_) return;
    Button(*this, "OpenScriptEditor", {"gamemode_open_script_editor", "Open script editor"}, parent);
    Button(*this, "AddBlankMode", {"gamemode_new_blank_script", "New blank script"}, parent);
    if (ShownEntry()) Button(*this, "EditScript", {"gamemode_edit_code", "Edit the code"}, parent);
}

void ScriptedModeData::CreateUpdateButton(const ScriptEntry& entry, SceneObject& parent) {
    if (const int version = UpdateAvailable(entry))
        Button(*this, "PullUpdate", LanguageKey("gamemode_update_to_version", "Update to v{0}").With(version), parent);
}

void ScriptedModeData::CreateControlsUI(SceneObject& parent) {
    modsRoot_ = &SubContent(&parent).GetObject();
    RefreshLatestVersions();
    if (!CreateNotice(*modsRoot_)) {
        if (Mods().empty())
            StringLabelProperty(*this,
                                LanguageKey("gamemode_mods_empty", "No mods yet. Mods add extra rules to this level."),
                                "ModsHint", *modsRoot_, kFaint);
        if (Mods().size() > 1)
            StringLabelProperty(*this, LanguageKey("gamemode_mods_run_order", "Runs top → bottom"), "RunOrderHint",
                                *modsRoot_, kFaint);
        for (const ScriptEntryPtr& mod : Mods()) {
            LargeButton(*this, "SelectMod", LanguageKey::Raw(EscapeRichText(mod->name)), *modsRoot_,
                        {.args = {Value(mod->id)}});
            if (const std::string status = ModStatus(*mod); !status.empty())
                StringLabelProperty(*this, status, "ModStatus", *modsRoot_, mod->enabled ? kTrouble : kFaint);
            if (mod->id == modId_) CreateModEditor(mod, *modsRoot_);
            else
                Button(*this, "SwitchMod",
                       mod->enabled ? LanguageKey("gamemode_switch_off", "Switch off")
                                    : LanguageKey("gamemode_switch_on", "Switch on"),
                       *modsRoot_, {.args = {Value(mod->id)}});
        }
        Button(*this, "AddMod", {"gamemode_add_mod", "+ Add Mod"}, *modsRoot_);
    }
    builtSignature_ = PanelSignature();
}

void ScriptedModeData::CreateModEditor(const ScriptEntryPtr& mod, SceneObject& parent) {
    std::vector<std::string> scopes;
    for (const auto& [value, label] : ScopeChoices()) scopes.push_back(EscapeRichText(label));
    const auto pressable = [](bool is) {
        return ButtonOptions{.onGetButton = [is](InspectorButton& row) { row.button->interactable = is; }};
    };

    ToggleProperty(*this, "Enabled", "SelectedEnabled", parent);
    if (const auto problem = mod->Problem(EntryContext()))
        StringLabelProperty(*this, *problem, "ModeHint", parent, kTrouble), CreateMendRows(*mod, parent);
    CreateUpdateButton(*mod, parent);
    Button(*this, "ChangeWithAi", {"gamemode_change_with_ai", "Change with AI"}, parent);
    DropdownIndexProperty(*this, "Runs in", "SelectedScope", scopes, parent);
    CreatePropertyEditors(*mod, parent);
    Button(*this, "TestMode", {"Test Mode", "Test Mode"}, parent);
    if (Mods().size() > 1) {
        Button(*this, "MoveModUp", {"gamemode_move_up", "Run Earlier"}, parent, pressable(mod != Mods().front()));
        Button(*this, "MoveModDown", {"gamemode_move_down", "Run Later"}, parent, pressable(mod != Mods().back()));
    }
    Button(*this, "ToggleModMore", modMore_ ? LanguageKey("gamemode_less", "Less") : LanguageKey("gamemode_more", "More..."),
           parent);
    if (!modMore_) return;
    StringProperty(*this, "Name", "SelectedName", parent,
                   {.onInputFieldSelectionChange = [this](bool editing) { naming_ = editing; }});
    Button(*this, "EditScript", {"gamemode_edit_code", "Edit the code"}, parent);
    Button(*this, "UploadMode", {"gamemode_upload_mod", "Upload Mod"}, parent);
    if (const auto isPublic = IsPublic(*mod))
        Button(*this, "ToggleModVisibility",
               *isPublic ? LanguageKey("MAKE PRIVATE", "MAKE PRIVATE") : LanguageKey("MAKE PUBLIC", "MAKE PUBLIC"), parent);
    Button(*this, "RemoveSelected", {"Remove", "Remove"}, parent);
}

void ScriptedModeData::SwitchMod(const Id& id) {
    if (const ScriptEntryPtr mod = ModCatalog::Find(Mods(), id)) SetEnabled(id, !mod->enabled);
    RebuildPanel();
}

void ScriptedModeData::SelectMod(const Id& id) {
    modId_ = modId_ == id ? "" : id;
    modMore_ = false;
    selectedProperty_ = 0;
    RebuildPanel();
}

void ScriptedModeData::MoveMod(int by) {
    const ScriptEntryPtr mod = ModCatalog::Find(Mods(), modId_);
    const auto from = std::ranges::find(Mods(), mod) - Mods().begin(), to = from + by;
    if (!mod || to < 0 || to >= std::ssize(Mods())) return;
    Record([&](Lists& lists) { std::swap(lists.mods[std::size_t(from)], lists.mods[std::size_t(to)]); });
    RebuildPanel();
}

// Shows one setting at a time, since a row is bound to one member of this class.
void ScriptedModeData::CreatePropertyEditors(const ScriptEntry& entry, SceneObject& parent) {
    using enum ScriptPropertyKind;
    const auto setting = SelectedProperty();
    if (!setting) return;
    std::vector<std::string> labels;
    for (const Setting& each : entry.Properties(EntryContext())) labels.push_back(GetTranslation({each.label, each.label}));
    if (labels.size() > 1)
        DropdownIndexProperty(*this, "Property", "m_selectedProperty", labels, parent,
                              {.onValueChange = [this] { nextValidate_ = 0; }});
    if (labels.size() > 1) StringLabelProperty(*this, OtherSettings(), "PropertyList", parent, kFaint);

    const ScriptPropertyKind kind = setting->kind;
    if (setting->ranged && (kind == Int || kind == Float))
        RangeProperty(*this, setting->label, kind == Int ? "PropertyInt" : "PropertyFloat", setting->min, setting->max,
                      parent);
    else if (kind == Object || kind == ObjectList) {
        StringLabelProperty(*this, Joined({GetTranslation(LanguageKey::FromData(setting->label)), ": ", ShownObjects()}),
                            "PropertyObjectName", parent);
        Button(*this, "PickInLevel", {"Pick In Level", "Pick In Level"}, parent);
        Button(*this, "ClearProperty", {"Clear", "Clear"}, parent);
    } else if (kind == Prefab) {
        if (!props_) props_ = &PropCatalogPresetOptions::Create();
        PresetProperty(*this, setting->label, "PropertyText", props_.Get(), parent);
        Button(*this, "ClearProperty", {"Clear", "Clear"}, parent);
    } else if (kind == Bool) ToggleProperty(*this, setting->label, "PropertyBool", parent);
    else if (kind == Color) ColorProperty(*this, setting->label, "PropertyColor", parent);
    else StringProperty(*this, setting->label, "PropertyText", parent);
    if (!setting->help.empty()) StringLabelProperty(*this, setting->help, "PropertyHelp", parent, kFaint);
}

// ---- Objects of the level as settings

std::string ScriptedModeData::ShownObjects() const {
    const auto setting = SelectedProperty();
    if (!setting) return "";
    if (!picking_.empty() && picking_ == setting->field)
        return Joined({GetTranslation({"Pick In Level", "Pick In Level"}), "..."});
    const std::string stored = SelectedValue();
    const bool isList = setting->kind == ScriptPropertyKind::ObjectList;
    std::string names;
    for (const std::string& each : isList ? ScriptPropertyInfo::ListItems(stored) : std::vector{stored}) {
        if (each.empty()) continue;
        const SceneObject* const object = ScriptEntityId::Resolve(each);
        names = Joined({names, names.empty() ? "" : ", ",
                        object ? EscapeRichText(object->Name()) : GetTranslation({"gamemode_object_deleted", "(deleted)"})});
    }
    return names.empty() ? "-" : names;
}

void ScriptedModeData::PickInLevel() {
    const auto setting = SelectedProperty();
    if (!setting) return;
    PickObject([this, id = Selected()->id, setting = *setting](SceneObject* object) {
        const ScriptEntryPtr entry = object ? Find(id) : nullptr;
        if (!entry) return;
        std::string value = ScriptEntityId::Reference(*object);
        if (setting.kind == ScriptPropertyKind::ObjectList) {
            std::vector<std::string> items = ScriptPropertyInfo::ListItems(setting.ValueOrDefault(entry->values));
            if (!std::ranges::count(items, value)) items.push_back(value);
            value = ScriptPropertyInfo::FormatList(items);
        }
        SetProperty(id, setting.field, value);
    });
    picking_ = setting->field;
}

// Keeps the mode's settings open while objects are selected, so that the next object of a list is one click away.
static void TurnToSelection(bool on) {
    if (auto* const dock = engine::Find::First<InspectorDock>()) dock->turnsToSelection = on;
}

void ScriptedModeData::PickObject(std::function<void(SceneObject*)> picked) {
    CancelPick();
    Selection::ClearSelection();
    onPicked_ = std::move(picked);
    TurnToSelection(false);
    selection_ = Selection::OnSelectionChanged.Add([this] {
        SceneObject* const object = Selection::FirstSelected();
        if (!object || !onPicked_) return;
        picking_.clear();
        TurnToSelection(true);
        std::exchange(onPicked_, {})(object);
    });
}

void ScriptedModeData::CancelPick() {
    selection_.End();
    if (onPicked_) TurnToSelection(true);
    picking_.clear();
    if (const auto picked = std::exchange(onPicked_, {})) picked(nullptr);
}

void ScriptedModeData::OnDisable() {
    CancelPick();
    GameModeData::OnDisable();
}

void ScriptedModeData::OnDestroy() {
    Destroy(props_.Get());
    GameModeData::OnDestroy();
}

// ---- Buttons

// Scrolls to a row that was just opened at the end of a panel, below its edge.
static void Reveal(const char* row) {
    if (auto* const dock = engine::Find::First<InspectorDock>()) dock->Reveal(row);
}

void ScriptedModeData::TestMode() {
    if (const auto message = Selected() ? StartTest(Selected()->id) : std::nullopt)
        DialogUtil::ShowInfoDialog(LanguageKey::Raw(*message));
}

void ScriptedModeData::RemoveSelected() {
    const ScriptEntryPtr entry = Selected();
    if (!entry) return;
    const auto remove = [self = Ref<ScriptedModeData>(this), id = entry->id] {
        const ScriptEntryPtr leaving = self ? self->Find(id) : nullptr;
        if (!leaving) return;
        ScriptIdeBridge::KeepAsDraft(*leaving);
        self->RemoveEntry(id);
    };
    const LanguageKey question =
        ScriptIdeBridge::Running()
            ? LanguageKey("gamemode_delete_confirm_device",
                          "Remove {0} from this level? Its script stays in the script editor's drafts on this device.")
            : LanguageKey("gamemode_delete_confirm", "Remove {0} from this level?");
    DialogUtil::ShowConfirmationDialog(question.With(entry->name), remove, {"Remove", "Remove"});
}

void ScriptedModeData::DescribePanel(Type<ScriptedModeData>& t) {
    using T = ScriptedModeData;
    const auto ofSelected = [&]<auto field, class V>(Literal name) {
        t.Property(
            name, [](const T& data) { return data.Selected() ? (*data.Selected()).*field : V(); },
            [](T& data, V value) {
                if (data.Selected()) data.Change([&](Lists&) { (*data.Selected()).*field = value; });
            });
    };
    ofSelected.operator()<&ScriptEntry::enabled, bool>("SelectedEnabled");
    ofSelected.operator()<&ScriptEntry::name, std::string>("SelectedName");
    ofSelected.operator()<&ScriptEntry::aiTrucks, int>("SelectedAiTrucks");
    t.Property(
        "SelectedScope",
        [](const T& data) {
            const auto choices = data.ScopeChoices();
            for (int i = 0; data.Selected() && i < std::ssize(choices); i++)
                if (choices[std::size_t(i)].first == data.Selected()->scope) return i;
            return 0;
        },
        [](T& data, int index) {
            if (const auto choices = data.ScopeChoices(); data.Selected() && std::size_t(index) < choices.size())
                data.Change([&](Lists&) { data.Selected()->scope = choices[std::size_t(index)].first; });
        });

    t.Field("m_selectedProperty", &T::selectedProperty_).Passing();
    t.Property("PropertyText", &T::SelectedValue, &T::SetSelectedValue);
    t.Property(
        "PropertyInt", [](const T& data) { return StoredNumber<int>(data.SelectedValue()).value_or(0); },
        [](T& data, int value) { data.SetSelectedValue(ScriptPropertyReader::Format(value)); });
    t.Property(
        "PropertyFloat", [](const T& data) { return StoredNumber<float>(data.SelectedValue()).value_or(0); },
        [](T& data, float value) { data.SetSelectedValue(ScriptPropertyReader::Format(value)); });
    t.Property(
        "PropertyBool", [](const T& data) { return data.SelectedValue() == "1"; },
        [](T& data, bool value) { data.SetSelectedValue(value ? "1" : "0"); });
    t.Property(
        "PropertyColor",
        [](const T& data) { return ScriptColor::TryParseHtml(data.SelectedValue()).value_or(Colour::White()); },
        [](T& data, Colour value) { data.SetSelectedValue("#" + ScriptColor::ToHtmlRGBA(value)); });
    t.Method("PickInLevel", &T::PickInLevel);
    t.Method("ClearProperty", [](T& data) {
        if (const auto setting = data.SelectedProperty()) data.SetProperty(data.Selected()->id, setting->field, "");
    });
    for (const Literal label :
         {Literal("PropertyObjectName"), Literal("ModeHint"), Literal("PropertyHelp"), Literal("PropertyList"),
          Literal("MendHint"), Literal("AiTrucksHint"), Literal("ModsHint"), Literal("RunOrderHint"),
          Literal("ModStatus")})  // each row of text needs a member to be bound to
        t.Property(label, [](const T&) { return true; });

    t.Method("SelectMod", [](T& data, std::string id) { data.SelectMod(id); });
    t.Method("SwitchMod", [](T& data, std::string id) { data.SwitchMod(id); });
    t.Method("MoveModUp", [](T& data) { data.MoveMod(-1); });
    t.Method("MoveModDown", [](T& data) { data.MoveMod(1); });
    t.Method("ToggleModMore", [](T& data) {
        data.ToggleModMore();
        if (data.modMore_) Reveal("RemoveSelected");
    });
    t.Method("ToggleModVisibility", &T::ToggleModVisibility);
    t.Method("AddMod", [](T& data) { NewScriptEntryDialog::Open(data, ModKind); });
    t.Method("ToggleAdvanced", [](T& data) {
        data.advanced_ = !data.advanced_;
        data.RebuildPanel();
        if (data.advanced_) Reveal(data.ShownEntry() ? "EditScript" : "AddBlankMode");
    });
    t.Method("AddBlankMode", [](T& data) {
        const auto oneStep = UndoManager::BeginAggregationScope();
        if (const auto id = data.CreateEntry(ModeKind, "", "Blank")) data.PickMode(*id);
    });
    t.Method("OpenScriptEditor", [](T&) { ScriptIdeDialog::Open(); });
    t.Method("EditScript", [](T& data) {
        if (const ScriptEntryPtr entry = data.Selected()) ScriptIdeDialog::OpenForEntry(entry->id);
    });
    t.Method("ChangeWithAi", [](T& data) {
        if (const ScriptEntryPtr entry = data.Selected())
            KrbAiDescribe::Open(data, data.IsMod(entry) ? ModKind : ModeKind, entry->id);
    });
    t.Method("ForgetDeleted", &T::ForgetDeleted);
    t.Method("TestMode", &T::TestMode);
    t.Method("PullUpdate", [](T& data) { data.PullUpdate(); });
    t.Method("UploadMode", &T::UploadSelected);
    t.Method("RemoveSelected", &T::RemoveSelected);
    t.Method("DiscardDamaged", &T::DiscardDamaged);
}

}  // namespace game
