#include "game/modes/levels/scripted/scripted_mode_data.h"

#include <algorithm>
#include <chrono>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/saving/level_cost.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/run/scripts/template_store.h"
#include "game/scripting/ide/mods/workspace_paths.h"

using namespace engine;

namespace game {

using ScriptEnvironment::EntryContext;

static constexpr double ValidateIntervalSeconds = 0.5;

// Gives scripts the paths under which the editor shows them, and which errors name.
static void AssignPaths(const ScriptEntries& modes, const ScriptEntries& mods) {
    ModWorkspacePaths::Assign(modes, ModWorkspacePaths::ModesFolder);
    ModWorkspacePaths::Assign(mods, ModWorkspacePaths::ModsFolder);
}

// ---- The lists

ScriptedModeData::Lists& ScriptedModeData::Parsed() const {
    // so long that comparing them in each frame would be slow
    if (!Budgets::kScriptText.Allows(modes_.size() + mods_.size())) {
        lists_ = {{}, {}, "", "", true};
        return lists_;
    }
    if (lists_.modesText == modes_ && lists_.modsText == mods_) return lists_;
    const auto modes = EntryList::Parse(modes_);
    const auto mods = EntryList::Parse(mods_);
    lists_ = {modes.value_or(ScriptEntries()), mods.value_or(ScriptEntries()), modes_, mods_, !modes || !mods};
    for (const ScriptEntryPtr& mode : lists_.modes) mode->aiTrucks = std::clamp(mode->aiTrucks, 0, MaxAiTrucks);
    AssignPaths(lists_.modes, lists_.mods);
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

std::vector<const IModEntry*> ScriptedModeData::Entries() const {
    std::vector<const IModEntry*> entries;
    for (const ScriptEntryPtr& each : All()) entries.push_back(each.get());
    return entries;
}

int ScriptedModeData::PlayerCount() const {
    int computers = 0;
    for (const ScriptEntryPtr& mode : Modes())
        if (mode->enabled) computers = std::max(computers, mode->aiTrucks);
    return 1 + computers;
}

// ---- Changes

void ScriptedModeData::Change(const std::function<void(Lists&)>& change) {
    if (IsDamaged()) return;
    change(lists_);
    AssignPaths(lists_.modes, lists_.mods);
    std::string modes = EntryList::Format(lists_.modes), mods = EntryList::Format(lists_.mods);
    if (!Budgets::kScriptText.Allows(modes.size() + mods.size())) {
        lists_ = {};  // drops the change: the lists will be read from the level again
        return LevelCost::TellThatAllIsFull();
    }
    lists_.modesText = modes_ = std::move(modes), lists_.modsText = mods_ = std::move(mods);
    SetGameModeEnabled(std::ranges::any_of(lists_.modes, [](const ScriptEntryPtr& mode) { return mode->enabled; }));
    nextValidate_ = 0;
}

void ScriptedModeData::Record(const std::function<void(Lists&)>& change) {
    Edit([&] { Change(change); });
    // the panel's rows must be built anew, since they only notice undo steps and changes by other rows
    if (builtSignature_) builtSignature_->clear();
    Validate();
}

ScriptedModeData::Id ScriptedModeData::AddEntry(bool mod, ScriptEntry entry) {
    entry.id = EntryList::NewId();
    if (mod) modId_ = entry.id, modMore_ = false;
    selectedProperty_ = 0;
    Record([&](Lists& lists) { (mod ? lists.mods : lists.modes).push_back(std::make_shared<ScriptEntry>(entry)); });
    return entry.id;
}

std::optional<ScriptedModeData::Id> ScriptedModeData::CreateEntry(std::string_view kind, std::string name,
                                                                  std::string_view templateId, bool enabled) {
    const ScriptTemplate* const from = ScriptTemplateStore::Catalog().Find(kind, templateId);
    if (!from || IsDamaged()) return std::nullopt;
    ScriptEntry entry;
    entry.name = name.empty() ? from->label : std::move(name);
    entry.source = from->source;
    entry.enabled = enabled;
    entry.aiTrucks = from->MetadataInt("aiTrucks");
    entry.files = from->files;
    entry.templateName = from->resource;
    return AddEntry(kind == ModKind, std::move(entry));
}

bool ScriptedModeData::RemoveEntry(const Id& id) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return false;
    Record([&](Lists& lists) {
        std::erase(lists.modes, entry);
        std::erase(lists.mods, entry);
        for (const ScriptEntryPtr& mod : lists.mods)
            if (mod->scope == ModScopes::Custom(entry->id)) mod->scope = ModScopes::Global;
    });
    return true;
}

void ScriptedModeData::PickMode(const Id& id) {
    const ScriptEntryPtr mode = ModCatalog::Find(Modes(), id);
    if (!mode) return;
    modeId_ = id;
    Record([&](Lists& lists) {
        mode->enabled = true;
        std::erase(lists.modes, mode);
        lists.modes.insert(lists.modes.begin(), mode);
    });
    if (auto* const modes = engine::Find::First<GameModesData>(Inactive::Include)) modes->Show(*this);
}

bool ScriptedModeData::SetProperty(const Id& id, const std::string& field, const std::string& value) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return false;
    const auto& settings = entry->Properties(EntryContext());
    const auto setting = std::ranges::find(settings, field, &Setting::field);
    if (setting == settings.end() || !setting->Accepts(value)) return false;
    if (setting->ValueOrDefault(entry->values) == value) return true;
    Record([&](Lists&) { entry->values[field] = value; });
    if (ModSystem* const mods = RuntimeEditorPlayMode::IsPlayModeActive() ? ModSystem::InstanceOrNull() : nullptr)
        mods->ApplyValues(*entry);  // a running test drive uses the new value
    return true;
}

void ScriptedModeData::DiscardDamaged() {
    Edit([this] {
        const Lists read = Parsed();  // what could be read of the damaged lists
        modes_ = EntryList::Format(read.modes), mods_ = EntryList::Format(read.mods);
        Change([](Lists&) {});
    });
}

void ScriptedModeData::OnDataLoaded() {
    if (!source_.empty() && modes_.empty()) MigrateOlderForm();
    source_ = legacyValues_ = modeRef_ = modeName_ = "";
    aiTrucks_ = DefaultAiTrucks;
    nextValidate_ = 0;
    GameModeData::OnDataLoaded();
}

void ScriptedModeData::MigrateOlderForm() {
    const auto mode = std::make_shared<ScriptEntry>();
    mode->id = EntryList::NewId();
    mode->enabled = GameModeEnabled();
    mode->name = Language::GetTranslation(DisplayName());
    if (const ScriptTemplate* const from = ScriptTemplateStore::Catalog().FindBySource(source_, ModeKind))
        mode->name = from->label;
    if (!modeName_.empty()) mode->name = modeName_;
    mode->source = source_;
    mode->values = EntryList::ParseValues(legacyValues_);
    mode->modeRef = modeRef_;
    mode->aiTrucks = std::clamp(aiTrucks_, 0, MaxAiTrucks);
    modes_ = EntryList::Format({mode});
}

// ---- Checks and tests

void ScriptedModeData::OnAwake() {
    GameModeData::OnAwake();
    GetObject().Add<InvalidModeBlocker>();
}

// Compiles a level's scripts for 10 ms, since there may be many; the next frame goes on. True when all are compiled.
static bool AreCompiled(const ScriptEntries& entries) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(10);
    return std::ranges::all_of(entries, [&](const ScriptEntryPtr& entry) {
        entry->CompileError(EntryContext());
        return std::chrono::steady_clock::now() < end;
    });
}

void ScriptedModeData::OnUpdate() {
    if (!IsEditing()) return;
    const bool editsMods = modsRoot_ && modsRoot_->ActiveInHierarchy();
    if (std::exchange(editingMod_, editsMods) != editsMods) selectedProperty_ = 0, nextValidate_ = 0;
    if (Time::Unscaled() < nextValidate_ || !AreCompiled(All())) return;
    nextValidate_ = Time::Unscaled() + ValidateIntervalSeconds;
    Validate();
    // The press that ends a name may be on a button, which would be gone before it is let go.
    const bool pressing = Input::Held(Key::MouseLeft) || !Input::Touches().empty();
    if (!naming_ && !pressing && builtSignature_ && *builtSignature_ != PanelSignature()) RebuildPanel();
}

void ScriptedModeData::Validate() {
    std::optional<std::string> message;
    for (const ScriptEntryPtr& entry : All())
        if (const auto problem = entry->enabled && !message ? entry->Problem(EntryContext()) : std::nullopt)
            message = entry->name + ": " + *problem;
    Get<InvalidModeBlocker>()->Set(std::move(message));
}

std::optional<std::string> ScriptedModeData::StartTest(const Id& id) {
    ScriptEntryPtr entry = Find(id);
    if (!entry || RuntimeEditorPlayMode::IsPlayModeActive()) return std::nullopt;
    auto& button = *engine::Find::First<PlayModeButtonHelper>(Inactive::Include);
    if (IsMod(entry)) {
        if (!entry->enabled) return Language::Joined({entry->name, ": ", Language::GetTranslation({"OFF", "OFF"})});
        const ScriptEntryPtr mod = entry;
        const auto modeId = ModScopes::CustomModeId(mod->scope);
        entry = modeId ? ModCatalog::Find(Modes(), *modeId) : nullptr;
        // if no mode uses the mod: the modes that could be driven without it
        const auto others = entry ? std::nullopt : NotUsedIn(*mod);
        if (others && !others->empty())
            return Language::Joined(
                {mod->name, ": ",
                 Language::GetTranslation(LanguageKey("gamemode_state_not_used", "NOT USED IN {0}").With(*others))});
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
    t.Field("m_modes", &T::modes_).With(Saveable{"modes"});
    t.Field("m_mods", &T::mods_).With(Saveable{"mods"});
    t.Field("m_source", &T::source_).With(Saveable{"source"});
    t.Field("m_aiTrucks", &T::aiTrucks_).With(Saveable{"aiTrucks"});
    t.Field("m_legacyValues", &T::legacyValues_).With(Saveable{"slots"});
    t.Field("m_modeRef", &T::modeRef_).With(Saveable{"modeRef"});
    t.Field("m_modeName", &T::modeName_).With(Saveable{"modeName"});
    DescribePanel(t);
}

void InvalidModeBlocker::Set(std::optional<std::string> message) {
    message_ = message.value_or("");
    SetValid(!message);
}

void InvalidModeBlocker::Describe(Type<InvalidModeBlocker>& t) {
    t.Name("KRB.RuntimeEditor.ScriptedModeData+InvalidModeBlocker").Base<SaveBlocker>();
}

}  // namespace game
