#include "game/modes/levels/scripted/scripted_mode_data.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/modes/levels/scripted/script_templates.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/run/scripts/environment.h"

using namespace engine;

namespace KRB::RuntimeEditor {

using KRB::Scripting::Modding::IModEntry;
using KRB::Scripting::Modding::ModCatalog;
using KRB::Scripting::Modding::ModScopes;
using KRB::Scripting::ScriptEnvironment::EntryContext;

static constexpr double ValidateIntervalSeconds = 0.5;
static constexpr const char *kModesFolder = "Level/Modes/", *kModsFolder = "Level/Mods/";

// ---- The lists

ScriptedModeData::Lists& ScriptedModeData::Parsed() const {
    if (lists_.modesText == m_modes && lists_.modsText == m_mods) return lists_;
    const auto modes = EntryList::Parse(m_modes), mods = EntryList::Parse(m_mods);
    lists_ = {modes.value_or(ScriptEntries()), mods.value_or(ScriptEntries()), m_modes, m_mods, !modes || !mods};
    for (const ScriptEntryPtr& mode : lists_.modes) mode->AiTrucks = std::clamp(mode->AiTrucks, 0, MaxAiTrucks);
    EntryList::AssignPaths(lists_.modes, kModesFolder);
    EntryList::AssignPaths(lists_.mods, kModsFolder);
    return lists_;
}

ScriptEntries ScriptedModeData::All() const {
    ScriptEntries all = Modes();
    all.insert(all.end(), Mods().begin(), Mods().end());
    return all;
}

ScriptEntryPtr ScriptedModeData::Find(const Id& id) const { return ModCatalog::Find(All(), id); }
bool ScriptedModeData::IsMod(const ScriptEntryPtr& entry) const { return std::ranges::count(Mods(), entry); }

ScriptEntryPtr ScriptedModeData::ModeToPlay(const std::optional<Id>& id) const {
    return ModCatalog::ModeToPlay(Modes(), id, [](const ScriptEntry& mode) { return mode.IsValid(EntryContext()); });
}

std::vector<const IModEntry*> ScriptedModeData::ModsFor(std::string_view gamemodeTag,
                                                        const std::optional<Id>& customModeId) const {
    std::vector<const IModEntry*> mods;
    for (const ScriptEntryPtr& mod : ModCatalog::ModsFor(Mods(), gamemodeTag, customModeId)) mods.push_back(mod.get());
    return mods;
}

int ScriptedModeData::PlayerCount() const {
    int computers = 0;
    for (const ScriptEntryPtr& mode : Modes())
        if (mode->Enabled) computers = std::max(computers, mode->AiTrucks);
    return 1 + computers;
}

// ---- Changes

void ScriptedModeData::Change(const std::function<void(Lists&)>& change) {
    if (IsDamaged()) return;
    change(lists_);
    EntryList::AssignPaths(lists_.modes, kModesFolder);
    EntryList::AssignPaths(lists_.mods, kModsFolder);
    lists_.modesText = m_modes = EntryList::Format(lists_.modes);
    lists_.modsText = m_mods = EntryList::Format(lists_.mods);
    SetGameModeEnabled(std::ranges::any_of(lists_.modes, [](const ScriptEntryPtr& mode) { return mode->Enabled; }));
    _nextValidate = 0;
}

void ScriptedModeData::Record(const std::function<void(Lists&)>& change) {
    Edit([&] { Change(change); });
    Validate();
}

ScriptedModeData::Id ScriptedModeData::AddEntry(bool mod, ScriptEntry entry) {
    _selectedId = entry.Id = EntryList::NewId();
    m_selectedProperty = 0;
    Record([&](Lists& lists) { (mod ? lists.mods : lists.modes).push_back(std::make_shared<ScriptEntry>(entry)); });
    return entry.Id;
}

std::optional<ScriptedModeData::Id> ScriptedModeData::CreateEntry(std::string_view kind, std::string name,
                                                                  std::string_view templateId, bool enabled) {
    const ScriptTemplate* const from = ScriptTemplateStore::Find(kind, templateId);
    if (!from || IsDamaged()) return std::nullopt;
    ScriptEntry entry;
    entry.Name = name.empty() ? from->Label : std::move(name);
    entry.Source = from->Source;
    entry.Enabled = enabled;
    entry.AiTrucks = from->AiTrucks;
    entry.Template = from->Resource;
    return AddEntry(kind == ModKind, std::move(entry));
}

bool ScriptedModeData::RemoveEntry(const Id& id) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return false;
    Record([&](Lists& lists) {
        std::erase(lists.modes, entry);
        std::erase(lists.mods, entry);
        for (const ScriptEntryPtr& mod : lists.mods)
            if (mod->Scope == ModScopes::Custom(entry->Id)) mod->Scope = ModScopes::Global;
    });
    return true;
}

void ScriptedModeData::PickMode(const Id& id) {
    const ScriptEntryPtr mode = ModCatalog::Find(Modes(), id);
    if (!mode) return;
    _selectedId = id;
    Record([&](Lists& lists) {
        mode->Enabled = true;
        std::erase(lists.modes, mode);
        lists.modes.insert(lists.modes.begin(), mode);
    });
}

bool ScriptedModeData::SetProperty(const Id& id, const std::string& field, const std::string& value) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return false;
    const auto& settings = entry->Properties(EntryContext());
    const auto setting = std::ranges::find(settings, field, &Setting::Field);
    if (setting == settings.end() || !setting->Accepts(value)) return false;
    if (setting->ValueOrDefault(entry->Values) != value) Record([&](Lists&) { entry->Values[field] = value; });
    return true;
}

void ScriptedModeData::DiscardDamaged() {
    Edit([this] {
        Parsed().damaged = false;
        Change([](Lists&) {});  // writes what could be read
    });
}

void ScriptedModeData::OnDataLoaded() {
    if (!m_source.empty() && m_modes.empty()) MigrateOlderForm();
    m_source = m_legacyValues = m_modeRef = m_modeName = "";
    m_aiTrucks = DefaultAiTrucks;
    _nextValidate = 0;
    GameModeData::OnDataLoaded();
}

void ScriptedModeData::MigrateOlderForm() {
    const auto mode = std::make_shared<ScriptEntry>();
    mode->Id = EntryList::NewId();
    mode->Enabled = GameModeEnabled();
    mode->Name = Language::GetTranslation(DisplayName());
    for (const ScriptTemplate& each : ScriptTemplateStore::Catalog())
        if (each.Kind == ModeKind && each.Source == m_source) mode->Name = each.Label;
    if (!m_modeName.empty()) mode->Name = m_modeName;
    mode->Source = m_source;
    mode->Values = EntryList::ParseValues(m_legacyValues);
    mode->ModeRef = m_modeRef;
    mode->AiTrucks = std::clamp(m_aiTrucks, 0, MaxAiTrucks);
    m_modes = EntryList::Format({mode});
}

// ---- Checks and tests

void ScriptedModeData::OnAwake() {
    GameModeData::OnAwake();
    GetObject().Add<InvalidModeBlocker>();
}

void ScriptedModeData::OnUpdate() {
    if (!IsEditing() || Time::Unscaled() < _nextValidate) return;
    _nextValidate = Time::Unscaled() + ValidateIntervalSeconds;
    Validate();
    auto* const modes = engine::Find::First<GameModesData>(Inactive::Include);
    if (_naming || !_builtSignature || *_builtSignature == PanelSignature() || !modes) return;
    _builtSignature.reset();
    if (modes->ShownMode() == this) modes->RebuildControls();
}

void ScriptedModeData::Validate() {
    std::optional<std::string> message;
    for (const ScriptEntryPtr& entry : All())
        if (const auto problem = entry->Enabled && !message ? entry->Problem(EntryContext()) : std::nullopt)
            message = entry->Name + ": " + *problem;
    Get<InvalidModeBlocker>()->Set(std::move(message));
}

std::optional<std::string> ScriptedModeData::StartTest(const Id& id) {
    ScriptEntryPtr entry = Find(id);
    if (!entry || RuntimeEditorPlayMode::IsPlayModeActive()) return std::nullopt;
    auto& button = *engine::Find::First<PlayModeButtonHelper>(Inactive::Include);
    if (IsMod(entry)) {
        if (!entry->Enabled) return entry->Name + ": " + Language::GetTranslation({"OFF", "OFF"});
        const auto modeId = ModScopes::CustomModeId(entry->Scope);
        entry = modeId ? ModCatalog::Find(Modes(), *modeId) : nullptr;
        if (!entry) return button.OpenGameModePopup(), std::nullopt;
    }
    if (auto problem = entry->Problem(EntryContext())) return problem;
    auto& runner = *Get<ScriptedGameModeRunner>();
    button.Play(runner, runner.PlayModeFor(*entry));
    return std::nullopt;
}

void ScriptedModeData::Describe(Type<ScriptedModeData>& t) {
    using T = ScriptedModeData;
    t.Name("KRB.RuntimeEditor.ScriptedModeData").Base<GameModeData>();
    t.Field("spawn", &T::spawn);
    t.Field("m_modes", &T::m_modes).With(Saveable{"modes"});
    t.Field("m_mods", &T::m_mods).With(Saveable{"mods"});
    t.Field("m_source", &T::m_source).With(Saveable{"source"});
    t.Field("m_aiTrucks", &T::m_aiTrucks).With(Saveable{"aiTrucks"});
    t.Field("m_legacyValues", &T::m_legacyValues).With(Saveable{"slots"});
    t.Field("m_modeRef", &T::m_modeRef).With(Saveable{"modeRef"});
    t.Field("m_modeName", &T::m_modeName).With(Saveable{"modeName"});
    DescribePanel(t);
}

void InvalidModeBlocker::Set(std::optional<std::string> message) {
    _message = message.value_or("");
    SetValid(!message);
}

void InvalidModeBlocker::Describe(Type<InvalidModeBlocker>& t) {
    t.Name("KRB.RuntimeEditor.ScriptedModeData+InvalidModeBlocker").Base<SaveBlocker>();
}

}  // namespace KRB::RuntimeEditor
