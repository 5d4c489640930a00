#include "game/modes/levels/scripted/script_commands.h"

#include "engine/core/threads.h"
#include "engine/scene/find.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/play_mode.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/online/levels/community_game_mode.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/scripts/arrange.h"
#include "game/screens/scripts/community_library.h"
#include "game/screens/scripts/ide_bridge.h"
#include "game/screens/scripts/ide_dialog.h"
#include "game/shell/pause_menu.h"

namespace game {
namespace {

using engine::Inactive;
using engine::SceneObject;
using engine::Find::All;
using engine::Find::First;

constexpr const char *kNoLevel = "Open a level in the editor first.", *kNoAnswer = "The game did not respond.";

ScriptedModeData* Data() { return First<ScriptedModeData>(Inactive::Include); }

const engine::StartupHook hook{engine::Startup::BeforeFirstScene, [] {
                                   ScriptIdeBridge::makeLevel = [] { return std::make_unique<KrbScriptCommands>(); };
                                   UiArrange::save = [](const std::string& entryId, const std::string& file,
                                                        std::string text) {
                                       if (Data()) Data()->SetFile(entryId, file, std::move(text));
                                   };
                               }};

ScriptEntryPtr EntryOf(const std::string& id) { return Data() ? Data()->Find(id) : nullptr; }

// The ids of the scripts that run in the test drive.
std::vector<std::string> Running() {
    std::vector<std::string> ids;
    const ModSystem* const mods = ModSystem::InstanceOrNull();
    const auto session = mods && RuntimeEditorPlayMode::IsPlayModeActive() ? mods->mods->Session() : nullptr;
    if (session)
        for (const ModScriptPtr& script : session->Scripts())
            if (!script->entryId.empty()) ids.push_back(script->entryId);
    return ids;
}

// The runner of the mode that is being driven.
GameModeRunnerBase* Runner() {
    for (GameModeRunnerBase* each : GameModeRunnerBase::All())
        if (each->CurrentPhase() != Run::Phase::Idle) return each;
    return nullptr;
}

// Changes the open level, if there is one.
ModFailure InLevel(const std::function<ModFailure(ScriptedModeData&)>& change) {
    return Data() ? change(*Data()) : kNoLevel;
}

// ---- How the page names objects: by references, which the level stores. An object gets its reference when a setting first names it.
// Until then it is offered as "i:" and its number, so that merely looking at the list changes nothing.

std::string ChoiceValue(const SceneObject& object) {
    const std::string key = ScriptEntityId::SharedKey(object);
    return key.starts_with("n:") ? "i:" + std::to_string(object.InstanceId()) : key;
}

SceneObject* Resolved(const std::string& reference) {
    if (!reference.starts_with("i:")) return ScriptEntityId::Resolve(reference);
    for (const RuntimeEditableEntity* each : All<RuntimeEditableEntity>(Inactive::Include))
        if (ChoiceValue(each->GetObject()) == reference) return &each->GetObject();
    return nullptr;
}

// The reference that the level stores.
std::string ToStored(const std::string& reference) {
    if (!reference.starts_with("i:")) return reference;
    SceneObject* const object = Resolved(reference);
    return object ? ScriptEntityId::Reference(*object) : "";
}

}  // namespace

// ---- The scripts of the level

std::optional<std::string> KrbScriptCommands::CreateEntry(const std::string& kind, const std::string& name,
                                                          const std::string& templateId) {
    return Data() ? Data()->CreateEntry(kind, name, templateId) : std::nullopt;
}

bool KrbScriptCommands::RenameEntry(const std::string& id, const std::string& name) {
    return Data() && Data()->RenameEntry(id, name);
}

bool KrbScriptCommands::DeleteEntry(const std::string& id) {
    const ScriptEntryPtr entry = EntryOf(id);
    if (!entry) return false;
    if (leaving) leaving(*entry);
    return Data()->RemoveEntry(id);
}

ModLevel KrbScriptCommands::Level() { return Data() ? Data()->LevelSetup(Running()) : ModLevel(); }

std::string KrbScriptCommands::Signature() const {
    std::string signature = RuntimeEditorPlayMode::IsPlayModeActive() ? "playing" : "";
    for (const std::string& id : Running()) signature += "|" + id;
    return Data() ? signature + Json(ModIdeEntries::LevelMap(Data()->LevelSetup({}), 0, {})).Serialize() : signature;
}

int64_t KrbScriptCommands::Revision() {
    if (std::string now = Signature(); now != signature_) signature_ = std::move(now), revision_++;
    return revision_;
}

ModFailure KrbScriptCommands::LockedReason() {
    return IsTesting() ? ModFailure("Stop the test to change the level setup.") : std::nullopt;
}

ModFailure KrbScriptCommands::SetEnabled(const std::string& id, bool enabled) {
    return InLevel([&](ScriptedModeData& data) { return data.SetEnabled(id, enabled); });
}

ModFailure KrbScriptCommands::SetSetting(const std::string& id, const std::string& field, const std::string& value) {
    return InLevel([&](ScriptedModeData& data) { return data.SetLevelSetting(id, field, value); });
}

ModFailure KrbScriptCommands::Move(const std::string& id, int index) {
    return InLevel([&](ScriptedModeData& data) { return data.MoveEntry(id, index); });
}

ModFailure KrbScriptCommands::MakeDefault(const std::string& id) {
    return InLevel([&](ScriptedModeData& data) { return data.MakeDefault(id); });
}

IModLevelHost::Added KrbScriptCommands::Add(const std::string& source, const std::string& item, const std::string& kind,
                                            const std::string& name) {
    using Id = std::optional<std::string>;
    const auto onMain = [](std::function<Id()> add) {
        return Added{engine::Main::Call(std::move(add)).value_or(Id()).value_or(""), {}};
    };
    if (source == "templates")
        return onMain([=] { return Data() ? Data()->CreateEntry(kind, name, item, false) : std::nullopt; });
    if (source == "device") return onMain([=] { return ScriptIdeBridge::AddDraft(item, name); });
    if (source != "mine" && source != "community") return {"", "The game has no library " + source + "."};

    const std::shared_ptr<CommunityGameMode> found = CommunityLibrarySource::Fetch(item);
    if (!found) return {"", "It isn't in the Library any more."};
    if (!kind.empty() && found->Kind() != kind)
        return {"", std::string("It's a ") + (found->IsMod() ? "mod" : "game mode") + ", not a " + kind + "."};
    return onMain([=]() -> Id { return Data() ? Id(Data()->ApplyCommunity(*found, false, name)) : std::nullopt; });
}

ModFailure KrbScriptCommands::Update(const std::string& id) {
    const auto origin =
        engine::Main::Call([id] { return EntryOf(id) ? EntryOf(id)->ModeRefId() : std::optional<std::string>(); });
    if (!origin) return kNoAnswer;
    if (!*origin) return "It didn't come from the community.";
    const std::shared_ptr<CommunityGameMode> found = CommunityLibrarySource::Fetch(**origin);
    if (!found) return "It isn't in the community any more.";
    return engine::Main::Call([=] { return InLevel([&](ScriptedModeData& data) { return data.ApplyUpdate(id, *found); }); })
        .value_or(kNoAnswer);
}

std::optional<std::string> KrbScriptCommands::AddDraft(std::string_view kind, std::string source, std::string name,
                                                       TextMap files) {
    if (!Data() || Data()->IsDamaged()) return std::nullopt;
    const bool isMod = kind == ScriptedModeData::ModKind;
    ScriptEntry entry;
    entry.name = std::move(name), entry.source = std::move(source), entry.files = std::move(files);
    entry.enabled = false;
    entry.aiTrucks = isMod ? 0 : ScriptedModeData::DefaultAiTrucks;
    return Data()->AddEntry(isMod, std::move(entry));
}

// ---- As files

std::optional<std::string> KrbScriptCommands::TryGet(const std::string& id) const {
    const ScriptEntryPtr entry = EntryOf(id);
    return entry ? std::optional(entry->source) : std::nullopt;
}

void KrbScriptCommands::Set(const std::string& id, std::string source) {
    if (Data()) Data()->SetSource(id, std::move(source));
}

std::optional<std::string> KrbScriptCommands::PathOf(const std::string& id) const {
    const ScriptEntryPtr entry = EntryOf(id);
    return entry ? std::optional(entry->path) : std::nullopt;
}

TextMap KrbScriptCommands::FilesOf(const std::string& id) const {
    const ScriptEntryPtr entry = EntryOf(id);
    return entry ? entry->files : TextMap();
}

void KrbScriptCommands::SetFile(const std::string& id, const std::string& name, std::optional<std::string> content) {
    if (Data()) Data()->SetFile(id, name, std::move(content));
}

bool KrbScriptCommands::IsOpen() const { return Data() != nullptr; }

std::vector<std::string> KrbScriptCommands::EntryIds() const {
    std::vector<std::string> ids;
    if (Data())
        for (const ScriptEntries* list : {&Data()->Modes(), &Data()->Mods()})
            for (const ScriptEntryPtr& each : *list) ids.push_back(each->id);
    return ids;
}

// ---- The test drive

bool KrbScriptCommands::IsTesting() const { return RuntimeEditorPlayMode::IsPlayModeActive(); }

ModFailure KrbScriptCommands::StartTest(const std::string& id) {
    if (!Data()) return kNoLevel;
    const ModFailure failure = Data()->StartTest(id);
    if (!failure) started_ = id;
    return failure;
}

std::string KrbScriptCommands::EntryName(const std::string& id) const { return EntryOf(id) ? EntryOf(id)->name : ""; }

bool KrbScriptCommands::Stop() {
    if (!IsTesting()) return false;
    UIPause::SetPaused(false);
    return RuntimeEditorPlayMode::ExitPlayMode();
}

bool KrbScriptCommands::Restart() {
    GameModeRunnerBase* const runner = IsTesting() ? Runner() : nullptr;
    if (!runner) return false;
    UiArrange::End();
    UIPause::SetPaused(false);
    runner->Restart();
    return true;
}

bool KrbScriptCommands::Pause() {
    const ModRunState state = RunState();
    if (state != ModRunState::Starting && state != ModRunState::Playing) return false;
    UIPause::PauseWithoutMenu();
    return true;
}

bool KrbScriptCommands::Resume() {
    if (!IsTesting() || !UIPause::IsPaused()) return false;
    UiArrange::End();
    UIPause::SetPaused(false);
    return true;
}

bool KrbScriptCommands::Arrange() { return UiArrange::Begin(); }

ModRunState KrbScriptCommands::RunState() const {
    if (!IsTesting()) return tested_ ? ModRunState::Stopped : ModRunState::Editor;
    tested_ = true;
    if (UIPause::IsPaused()) return ModRunState::Paused;
    const GameModeRunnerBase* const runner = Runner();
    if (!runner) return ModRunState::Starting;
    const Run::Phase phase = runner->CurrentPhase();
    return phase == Run::Phase::Running ? ModRunState::Playing
           : phase == Run::Phase::Over  ? ModRunState::Results
                                        : ModRunState::Starting;
}

// ---- Settings

const IModEntry* KrbScriptCommands::Entry(const std::string& id) const { return EntryOf(id).get(); }

bool KrbScriptCommands::SetValue(const std::string& id, const std::string& field, const std::string& value) {
    const ScriptEntryPtr entry = EntryOf(id);
    if (!entry) return false;
    std::string stored = value;
    for (const ScriptPropertyInfo& each : entry->Properties(ScriptEnvironment::EntryContext())) {
        if (each.field != field) continue;
        if (each.kind == ScriptPropertyKind::Object) stored = ToStored(value);
        if (each.kind != ScriptPropertyKind::ObjectList) continue;
        std::vector<std::string> items = ScriptPropertyInfo::ListItems(value);
        for (std::string& item : items) item = ToStored(item);
        stored = ScriptPropertyInfo::FormatList(items);
    }
    return Data()->SetProperty(id, field, stored);
}

std::vector<ModPropertyChoice> KrbScriptCommands::Choices(ScriptPropertyKind kind) {
    std::vector<ModPropertyChoice> choices;
    if (kind == ScriptPropertyKind::Prefab) {
        PropCatalogPresetOptions& props = PropCatalogPresetOptions::Create();
        for (int i = 0; i < props.Count(); i++) choices.push_back({props.At(i).key, props.At(i).displayName, "Props"});
        engine::Destroy(&props);
        return choices;
    }
    // Zones, starts and lanes of other modes are switched off while a script's mode is played.
    const auto isOfOtherMode = [own = Data() ? Data()->spawnGroup.Get() : nullptr](const RuntimeEditableEntity& entity) {
        return RuntimeEditableEntity::GetPredefinedObjectIdOrNull(&entity.GetObject()) &&
               !(own && entity.GetTransform().IsUnder(own->GetTransform()));
    };
    for (const bool ofOthers : {false, true})
        for (const RuntimeEditableEntity* each : All<RuntimeEditableEntity>(Inactive::Include))
            if (!each->notViewable && isOfOtherMode(*each) == ofOthers)
                choices.push_back({ChoiceValue(each->GetObject()), std::string(each->GetObject().Name()),
                                   ofOthers                ? "Only in other game modes"
                                   : each->IsEntityGroup() ? "Groups"
                                                           : "Objects"});
    return choices;
}

void KrbScriptCommands::BeginPick(std::function<void(std::string reference)> picked) {
    if (!Data()) return picked("");
    if (auto* const dialog = First<ScriptIdeDialog>()) dialog->Close();  // the dialog would cover the level
    Data()->PickObject(
        [picked = std::move(picked)](SceneObject* object) { picked(object ? ScriptEntityId::Reference(*object) : ""); });
}

void KrbScriptCommands::CancelPick() {
    if (Data()) Data()->CancelPick();
}

bool KrbScriptCommands::Select(const std::string& reference) {
    SceneObject* const object = Resolved(reference);
    if (object) SelectAndFocus(object);
    return object != nullptr;
}

}  // namespace game
