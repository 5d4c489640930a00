#include "game/screens/scripts/ide_bridge.h"

#include "engine/app/application.h"
#include "engine/core/time.h"
#include "engine/net/address.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/profile.h"
#include "game/screens/levels/store_dialog.h"
#include "game/screens/scripts/cloud_call.h"
#include "game/screens/scripts/community_library.h"
#include "game/scripting/host/vector/icons.h"
#include "game/scripting/scene/mod_runtime.h"

using namespace engine;

namespace game {
namespace {

constexpr int kPort = 7470;  // the port of server/editor/start; if that doesn't run, the game serves the page itself

// The page has the same port each time: a browser keeps what was typed for this address only, and an open page finds the
// game again. Several games on one machine have a port each.
constexpr int kPagePort = 7480, kPagePorts = 20;

std::string Service() {
    const char* const set = std::getenv("GRAVELMAW_EDITOR");
    if (set && *set) return std::string_view(set) == "local" ? "" : set;
    return IsServedHere(kPort) ? "ws://localhost:" + std::to_string(kPort) + "/ws/game" : "";
}

// The names that World.Find knows. Each is listed once, since a level may have a thousand barrels.
std::string ObjectsJson() {
    using Objects = std::vector<ModPropertyChoice>;
    const std::optional<Objects> objects =
        Main::Call([] { return ScriptIdeBridge::Running() ? ScriptIdeBridge::Instance()->Objects() : Objects(); });
    Json::List all;
    std::set<std::string_view> named;
    if (objects)
        for (const ModPropertyChoice& each : *objects)
            if (named.insert(each.label).second) all.push_back(Json::Map{{"name", each.label}, {"group", each.group}});
    return Json(std::move(all)).Serialize();
}

}  // namespace

// How the assistant sees the workspace. Its requests may outlast the editor.
struct AssistantFiles {
    explicit AssistantFiles(const HostedIde* ide) : ide(ide) {}
    std::mutex lock;
    const HostedIde* ide;

    TextMap All() {
        const std::scoped_lock hold(lock);
        return ide ? ide->HostedFiles() : TextMap();
    }
    void Close() {
        const std::scoped_lock hold(lock);
        ide = nullptr;
    }
};

void ScriptIdeBridge::Start() {
    if (Running() || !makeLevel) return;
    SceneObject& object = SceneObject::Create("~ScriptIde");
    object.KeepAcrossLoads();
    object.Add<ScriptIdeBridge>();
}

void ScriptIdeBridge::Stop() {
    if (Running()) DestroyNow(&Instance()->GetObject());
}

ScriptIdeBridge::ScriptIdeBridge() : ide_(Application::Info().persistent / "Mods", "Mods") {}

void ScriptIdeBridge::OnAwake() {
    instance_ = this;
    LucideIcons::Has("");  // loaded now, since documents are checked on other threads later
    level_ = makeLevel();
    sync_.emplace(ide_, *level_);
    drafts_ = std::make_shared<ModDrafts>(
        ide_.Local(), ide_, [this](std::string_view kind, std::string source, std::string name, TextMap files) {
            return level_->AddDraft(kind, std::move(source), std::move(name), std::move(files));
        });
    level_->leaving = &KeepAsDraft;
    sync_->replacing = [this](const std::string& path, const std::string& source, const TextMap& files) {
        drafts_->Save(path, source, files);
    };
    commands_.emplace(*level_, *sync_);
    entries_.emplace(*level_, *sync_);
    applied_ = ModLiveReload::applied.Add(
        [this](const std::string& path, const ModRuntime::Failure& failure) { commands_->ReportApplied(path, failure); });

    const ScriptingProfile profile = KrbScriptingProfile::Create();
    ScriptCompiler::Warmup(profile.loader.compileOptions);
    IdeOptions options{.rootLabel = profile.workspaceLabel, .title = profile.title, .loader = profile.loader};
    options.port = kPagePort, options.tries = kPagePorts;
    options.eventCatalog = profile.eventCatalog;
    options.apiReferenceTypes = profile.apiReferenceTypes;
    options.apiReferenceDescriptions = profile.apiReferenceDescriptions;
    options.apiReferenceExamples = profile.apiReferenceExamples;
    options.layout = [profile] { return profile.ResolveLayout(); };
    options.librarySources = {drafts_, CommunityLibrarySource::Mine(), CommunityLibrarySource::Community()};
    options.commands = profile.commands;
    options.commandHandler = [this](const std::string& request) {
        return commands_->Handle(request).value_or(IdeCommandResult::Error("Unknown command"));
    };
    options.entryHandler = [this](const std::string& request) { return entries_->Handle(request); };
    options.entryLevel = true;
    options.properties = std::make_shared<ModIdeProperties>(*level_, *sync_, ScriptEnvironment::Loader());
    options.designer = [this](const IdeRequest& request) { return designer_.Answer(request); };
    options.runStateProvider = [this] { return commands_->StateJson(); };
    options.objectCatalogProvider = &ObjectsJson;

    assistantFiles_ = std::make_shared<AssistantFiles>(&ide_);
    assistant_ =
        std::make_shared<AiAssistant>(AiAssistant::Setup{.models = std::make_shared<CloudAiBackend>(CallCloudForAssistant),
                                                         .profile = profile,
                                                         .files = [files = assistantFiles_] { return files->All(); },
                                                         .level = makeLevelLookups ? makeLevelLookups() : nullptr});

    std::string service = Service();
    ScriptBundleStamp stamp;
    if (!service.empty()) stamp = ScriptBundleStamp::Of(profile, Application::Info().version);
    ide_.Start({.options = std::move(options),
                .seedFiles = profile.AllSeedFiles(),
                .service = std::move(service),
                .stamp = std::move(stamp),
                .assistant = assistant_});
    commands_->stateChanged = [this](const std::string& json) { ide_.PushRunState(json); };
    ide_.PushRunState(commands_->StateJson());
}

void ScriptIdeBridge::OnUpdate() {
    if (const std::pair now(level_->RunState(), level_->TestedEntryId()); now != reported_) {
        reported_ = now;
        commands_->ReportRunState();
    }
    if (!sync_->Update(Time::Unscaled())) return;
    if (const auto screen = designer_.ScreenChange()) commands_->ReportDevice(*screen), ide_.PushDevice(*screen);
    const std::vector<std::string> ids = level_->EntryIds();
    if (level_->IsOpen()) {
        sync_->BindMissing(ids);
        std::vector<std::string> paths;
        for (const std::string& id : ids) paths.push_back(level_->PathOf(id).value_or(""));
        drafts_->MoveStrayFiles(paths);
    }
    if (const int64_t revision = level_->Revision(); std::exchange(revision_, revision) != revision)
        commands_->ReportLevelChanged();
}

void ScriptIdeBridge::OnDestroy() {
    if (commands_) commands_->stateChanged = {};
    if (sync_) sync_->Sync();  // saves what was typed last
    if (level_) level_->CancelPick();
    CommunityLibrarySource::StopWaiting();
    designer_.Stop();
    ide_.Stop();  // first, since its threads use what is taken apart next
    if (assistantFiles_) assistantFiles_->Close();
}

void ScriptIdeBridge::KeepAsDraft(const IModEntry& entry) {
    if (Running()) Instance()->drafts_->Save(entry.path, entry.source, entry.files);
}

std::optional<std::string> ScriptIdeBridge::AddDraft(std::string_view path, std::string name) {
    return Running() ? Instance()->drafts_->Add(path, std::move(name)) : std::nullopt;
}

std::string ScriptIdeBridge::HostedError() {
    using Language::GetTranslation;
    if (!Running()) return "";
    const HostedStatus status = Instance()->ide_.Status();
    switch (status.state) {
        case HostedStatus::Rejected:
            return GetTranslation(
                LanguageKey("script_ide_online_failed", "Online editor unavailable: {0}").With(status.message));
        case HostedStatus::Unreachable:
            return GetTranslation(
                {"script_ide_online_unreachable", "Can't reach the online editor. Check your connection and retry."});
        case HostedStatus::Ended:
            return GetTranslation(LanguageKey("script_ide_online_ended", "Online session ended: {0}").With(status.message));
        default: return "";
    }
}

Task<AiResult> ScriptIdeBridge::RequestAi(AiRequest request, AiAssistant::Progress progress, Cancel cancel) {
    if (!HasBackend()) co_return AiResult::Failure(503, "no_server", Language::GetTranslation(BackendMissing()));
    Start();
    if (!Running()) co_return AiResult::Failure(503, "ai_unavailable", "AI help isn't available in this game.");
    ScriptIdeBridge& bridge = *Instance();
    bridge.sync_->Sync();  // the assistant reads the files right away, so they must be up to date
    if (bridge.level_->IsOpen()) bridge.sync_->BindMissing(bridge.level_->EntryIds());
    co_return co_await bridge.assistant_->RunAsync(std::move(request), std::move(progress), std::move(cancel));
}

void ScriptIdeBridge::Describe(Type<ScriptIdeBridge>& t) { t.Name("ScriptIdeBridge").Base<Behaviour>(); }

}  // namespace game
