#include "game/modes/editor/describe/describe_host.h"

#include "engine/core/lifecycle.h"
#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/describe/level.h"
#include "game/modes/editor/describe/level_lookups.h"
#include "game/modes/levels/scripted/script_commands.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/scripts/arrange.h"
#include "game/screens/scripts/describe_panel.h"
#include "game/screens/scripts/ide_bridge.h"

using namespace engine;

namespace game {

static const StartupHook hook{Startup::BeforeFirstScene, [] {
                                  ScriptIdeBridge::makeLevelLookups = [] {
                                      return std::make_shared<AiLevelLookups>(std::make_shared<KrbAiLevel>());
                                  };
                              }};

static std::shared_ptr<ModSession> SessionNow() {
    const ModSystem* const mods = RuntimeEditorPlayMode::IsPlayModeActive() ? ModSystem::InstanceOrNull() : nullptr;
    return mods ? mods->mods->Session() : nullptr;
}

void KrbAiDescribe::Open(ScriptedModeData& data, std::string_view kind, const std::string& entryId) {
    KrbAiDescribe& host = data.GetObject().GetOrAdd<KrbAiDescribe>();
    if (!host.panel_) host.panel_ = &AiDescribePanel::Create(host.describe_);
    host.describe_->language = Language::ISOCode();
    host.panel_->Open(std::string(kind), entryId);
}

ScriptedModeData& KrbAiDescribe::Data() const { return *Get<ScriptedModeData>(); }

void KrbAiDescribe::OnAwake() {
    describe_ = std::make_shared<AiDescribe>(*this);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &KrbAiDescribe::OnPlayStateChanged);
    editTaken_ = ModLiveReload::applied.Add(
        // a script that was stopped may run again after an edit
        [this](const std::string&, const ModRuntime::Failure&) { describe_->Refresh(); });
}

void KrbAiDescribe::OnDestroy() {
    if (panel_) DestroyNow(&panel_->GetObject());  // at once, since a field may hold a value that the level doesn't have yet
    describe_->Stop();
}

void KrbAiDescribe::OnPlayStateChanged(bool playing) {
    if (panel_) panel_->SetPlaying(playing);
    describe_->Refresh();
}

void KrbAiDescribe::OnUpdate() {
    const std::shared_ptr<ModSession> now = SessionNow();
    if (now == session_.lock()) return;
    session_ = now;
    scriptStopped_ = {};
    if (now) scriptStopped_ = now->scriptStopped.Add([this](ModScript&) { describe_->Refresh(); });
    describe_->Refresh();
}

// ---- Who answers

Task<AiResult> KrbAiDescribe::RequestAsync(AiRequest request, Progress progress, engine::Cancel cancel) {
    return ScriptIdeBridge::RequestAi(std::move(request), std::move(progress), std::move(cancel));
}

std::string KrbAiDescribe::DeviceJson() { return UiDesignerHost::DeviceJson(); }

// ---- The scripts of the level

std::optional<AiEntryInfo> KrbAiDescribe::Entry(const std::string& id) {
    const ScriptEntryPtr entry = Data().Find(id);
    if (!entry) return std::nullopt;
    AiEntryInfo info{.id = id,
                     .kind = std::string(Data().IsMod(entry) ? ScriptedModeData::ModKind : ScriptedModeData::ModeKind),
                     .name = entry->name,
                     .path = entry->path,
                     .source = entry->source,
                     .files = entry->files,
                     .values = entry->values,
                     .properties = entry->Properties(ScriptEnvironment::EntryContext()),
                     .state = entry->enabled ? AiEntryState::On : AiEntryState::Off};
    const auto session = SessionNow();
    const ModScriptPtr script = session ? session->Find(id) : nullptr;
    if (!script) return info;
    if (!script->disabled) info.state = AiEntryState::Running;
    // If the source has changed, the round restarts with it
    else if (script->stoppedByLimit && !session->SourceChanged(id, entry->source)) {
        info.state = AiEntryState::NeedsFix;
        info.problem = !script->lastError.empty() ? script->lastError : script->stopReason ? script->stopReason->Text() : "";
    }
    return info;
}

std::string KrbAiDescribe::Add(const AiSnapshot& wanted) {
    if (Data().IsDamaged()) return "";
    const bool isMod = wanted.kind == ScriptedModeData::ModKind;
    ScriptEntry entry;
    entry.name = wanted.name, entry.source = wanted.source, entry.files = wanted.files, entry.values = wanted.values;
    entry.enabled = true;
    entry.aiTrucks = isMod ? 0 : ScriptedModeData::DefaultAiTrucks;
    const auto oneStep = UndoManager::BeginAggregationScope();
    const std::string id = Data().AddEntry(isMod, std::move(entry));
    if (!isMod) Data().PickMode(id);
    if (Testing()) KrbScriptCommands().Restart();
    return id;
}

std::string KrbAiDescribe::Apply(const std::string& id, const AiSnapshot& wanted) {
    const ScriptEntryPtr entry = Data().Find(id);
    if (!entry) return Add(wanted);
    const bool setsValues = entry->source == wanted.source && entry->values != wanted.values;
    if (!Data().ReplaceEntry(id, wanted.source, wanted.files, wanted.values)) return "";
    if (ModSystem* const mods = setsValues && Testing() ? ModSystem::InstanceOrNull() : nullptr)
        mods->ApplyValues(*Data().Find(id));
    return id;
}

void KrbAiDescribe::Remove(const std::string& id) { Data().RemoveEntry(id); }

bool KrbAiDescribe::Arrange() { return UiArrange::Begin(); }
bool KrbAiDescribe::Testing() { return RuntimeEditorPlayMode::IsPlayModeActive(); }
std::optional<std::string> KrbAiDescribe::StartTest(const std::string& id) { return Data().StartTest(id); }

void KrbAiDescribe::Describe(Type<KrbAiDescribe>& t) { t.Name("KrbAiDescribe").Base<Behaviour>(); }

}  // namespace game
