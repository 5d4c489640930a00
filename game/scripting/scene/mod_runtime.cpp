#include "game/scripting/scene/mod_runtime.h"

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/physics.h"
#include "engine/types/type.h"
#include "game/data/store/unsaved_work.h"
#include "game/scripting/host/field_carry.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/ide/mods/workspace_paths.h"
#include "game/scripting/scene/engine_scripting.h"

namespace game {

using namespace engine;

namespace {

bool IsScalar(const ScriptPropertyInfo& property) {
    return !property.Required() && property.kind != ScriptPropertyKind::ObjectList;
}

void ApplyScalars(const ScriptBehaviour& behaviour, const ScriptProperties& properties, const TextMap& values) {
    for (const ScriptPropertyInfo& property : properties)
        if (IsScalar(property)) behaviour.With(property.field, property.ToScalar(property.ValueOrDefault(values)));
}

void WriteStoredValues(const Path& file, std::function<void()> write) {
    UnsavedWork::Write(file, {"unsaved_values", "What a game mode or mod remembers"}, std::move(write));
}

}  // namespace

const EngineModClock& EngineModClock::Instance() {
    static const auto* const clock = new EngineModClock;
    return *clock;
}

double EngineModClock::Time() const { return Time::Now(); }
double EngineModClock::UnscaledTime() const { return Time::Unscaled(); }

ModRuntime& ModRuntime::Create(SceneObject& owner, IModHost& host, ModScriptLoader loader,
                               std::shared_ptr<IScriptStorageBackend> backend, StorageLimits limits) {
    ModRuntime& runtime = owner.Add<ModRuntime>();
    const auto warn = [&runtime](const std::string& text) { Log::Warning(runtime.logPrefix + text); };
    runtime.host = &host;
    runtime.loader = std::move(loader);
    runtime.reporter =
        ModReporter([warn, &host](const ModProblem& problem) { warn(problem.Text()), host.ShowProblem(problem); });
    if (!backend)
        backend = std::make_shared<FileScriptStorageBackend>(Application::Info().persistent / "ScriptStorage", warn,
                                                             &WriteStoredValues);
    runtime.storage.emplace(std::move(backend), limits, std::bind_front(&ModRuntime::ReportLimit, &runtime));
    EngineScripting::runtime = &runtime;
    return runtime;
}

std::shared_ptr<ModSession> ModRuntime::StartSession(const IModEntry* mode, const std::vector<const IModEntry*>& mods,
                                                     ModSessionOptions options) {
    EndSession();
    savedGravity_ = Physics::Gravity();
    storage->multiplayer = options.multiplayer;
    session_ = ModSession::Begin(EngineModClock::Instance(), reporter, std::move(options));
    const auto start = [&](const IModEntry& entry, bool isMode) {
        session_->TrackSource(entry.id, entry.source);
        if (auto loaded = Load(entry)) Add(entry, std::move(*loaded), isMode);
        else ReportError(loaded.error());
    };
    if (mode) start(*mode, true);
    for (const IModEntry* mod : mods) start(*mod, false);
    return session_;
}

std::expected<ModScriptLoader::Loaded, std::string> ModRuntime::Load(const IModEntry& entry) const {
    if (const Failure problem = host->Problem(entry)) return std::unexpected(*problem);
    return loader.TryLoad(entry.source, entry.path);
}

ModScriptPtr ModRuntime::Add(const IModEntry& entry, ModScriptLoader::Loaded loaded, bool isMode) {
    const auto& [behaviour, properties] = loaded;
    loaded_[entry.id] = {entry.source, properties};
    ApplyScalars(behaviour, properties, entry.values);
    for (const ScriptPropertyInfo& property : properties) {
        const std::string stored = property.ValueOrDefault(entry.values);
        if (property.kind == ScriptPropertyKind::Object) behaviour.With(property.field, host->ResolveObject(stored));
        if (property.kind == ScriptPropertyKind::Prefab) LoadTemplate(behaviour, property.field, stored).Forget();
        if (property.kind != ScriptPropertyKind::ObjectList) continue;
        std::vector<Ref<SceneObject>> objects;
        for (const std::string& item : ScriptPropertyInfo::ListItems(stored))
            objects.emplace_back(host->ResolveObject(item));
        behaviour.With(property.field, objects);
    }
    return session_->Add(entry.id, entry.path, behaviour, isMode, entry.files);
}

// A template that fails counts as finished too, or the mode would never start.
Task<> ModRuntime::LoadTemplate(ScriptBehaviour behaviour, std::string field, std::string key) {
    const std::shared_ptr<ModSession> session = session_;
    pendingLoads_++;
    Ref<SceneObject> object;
    try {
        object = co_await host->LoadPrefabAsync(key, &TemplateRoot(), field);
    } catch (...) {
        Log::Exception(std::current_exception(), this);
    }
    if (IsDestroyed() || session_ != session) co_return Destroy(object.Get());
    pendingLoads_--;
    AdoptTemplate(object.Get(), key);
    behaviour.With(field, object);
}

void ModRuntime::EndSession() {
    if (!session_) return;
    Session()->End();
    session_.reset();
    FlushStorage();
    storage->multiplayer = false;
    pendingLoads_ = 0;
    Physics::SetGravity(savedGravity_);
    Destroy(std::exchange(templateRoot_, nullptr).Get());
    templateKeys_.clear();
    loaded_.clear();
    EngineScripting::EndSession();
}

void ModRuntime::Tick(float dt, const std::function<bool()>& isPlaying) {
    if (session_) Session()->Update(dt, isPlaying);
    if (EngineScripting::runtime.Get() == this) EngineScripting::Tick();
}

void ModRuntime::Broadcast(const std::string& eventName, const ScriptArguments& arguments) {
    if (runtime) runtime->Manager().Raise(eventName, arguments);
    if (session_) Session()->Call(eventName, arguments);
}

ModRuntime::Failure ModRuntime::Reload(const IModEntry& entry, bool started) {
    const std::shared_ptr<ModSession> session = session_;
    const ModScriptPtr old = session ? session->Find(entry.id) : nullptr;
    if (!old) return entry.path + " isn't running.";
    auto loaded = Load(entry);
    if (!loaded) return loaded.error();

    const ModFieldCarry carry =
        old->disabled ? ModFieldCarry() : ModFieldCarry::Capture(old->behaviour, loaded_[entry.id].source);
    session->CallOn(old, "OnModeEnd");
    if (session != session_) return entry.path + " isn't running.";
    session->Remove(old);
    session->TrackSource(entry.id, entry.source);
    const ModScriptPtr fresh = Add(entry, std::move(*loaded), old->isMode);
    carry.ApplyTo(fresh->behaviour, entry.source);
    if (started) session->CallOn(fresh, "OnModeStart");
    return {};
}

ModRuntime::Failure ModRuntime::ApplyValues(const IModEntry& entry, bool started) {
    const ModScriptPtr mode = session_ ? session_->Mode() : nullptr;
    if (!mode || mode->entryId != entry.id) return Reload(entry, started);
    ApplyScalars(mode->behaviour, loaded_[entry.id].properties, entry.values);
    return {};
}

Transform& ModRuntime::TemplateRoot() {
    if (!templateRoot_) {
        templateRoot_ = &SceneObject::Create("~ScriptPrefabs", &GetTransform());
        templateRoot_->SetActive(false);
    }
    return templateRoot_->GetTransform();
}

void ModRuntime::AdoptTemplate(SceneObject* object, std::string key) {
    if (object) templateKeys_[object] = std::move(key);
}

const std::string* ModRuntime::PrefabKey(SceneObject* object) const {
    const auto found = templateKeys_.find(object);
    return found == templateKeys_.end() ? nullptr : &found->second;
}

void ModRuntime::ReportLimit(std::string kind, std::string phrase, ScriptArguments arguments) {
    reporter.Limit(session_ ? session_->Current().get() : nullptr, std::move(kind), std::move(phrase), std::move(arguments));
}

void ModRuntime::FlushStorage() {
    if (storage) storage->Flush();
}

void ModRuntime::OnUpdate() {
    if (Time::Unscaled() < nextFlush_) return;
    nextFlush_ = Time::Unscaled() + storageFlushSeconds;
    FlushStorage();
}

void ModRuntime::OnApplicationPause(bool paused) {
    if (paused) FlushStorage();
}

// The session must not outlive the reporter.
void ModRuntime::OnDestroy() {
    EndSession();
    FlushStorage();
}

void ModRuntime::Describe(Type<ModRuntime>& t) { t.Name("VYRGames.Scripting.Engine.Modding.ModRuntime").Base<Behaviour>(); }

bool ModLiveReload::ApplySaves(const std::vector<const IModEntry*>& entries, bool started) {
    const std::shared_ptr<ModSession> session = mods_->Session();
    if (!session) return false;
    std::vector<std::string> needRestart;
    for (const IModEntry* entry : entries) {
        if (!session->SourceChanged(entry->id, entry->source)) continue;
        const std::vector<std::string> errors = mods_->loader.Errors(entry->source, entry->path, true);
        const ModScriptPtr running = session->Find(entry->id);
        if (errors.empty() && (!running || running->isMode)) {
            needRestart.push_back(entry->path);
            continue;
        }
        session->TrackSource(entry->id, entry->source);  // a save that fails is reported once
        for (const std::string& error : errors) mods_->ReportError(error);
        if (errors.empty()) Announce(entry->path, mods_->Reload(*entry, started));
        else applied.Raise(entry->path, errors.front());
    }
    ApplyFiles(entries);
    for (const std::string& path : needRestart) Announce(path, std::nullopt);
    return !needRestart.empty();
}

void ModLiveReload::ApplyFiles(const std::vector<const IModEntry*>& entries) {
    const std::shared_ptr<ModSession> session = mods_->Session();
    const auto filesOf = [&](const std::string& id) -> const TextMap* {
        const auto found = std::ranges::find(entries, id, &IModEntry::id);
        return found == entries.end() ? nullptr : &(*found)->files;
    };
    for (const ModScriptPtr& script : session->FilesChanged(filesOf)) {
        const TextMap before = script->files;
        session->ReplaceFiles(*script, *filesOf(script->entryId));
        if (ScriptUi* ui = EngineScripting::Options().scriptUi) ui->Reload(script);
        for (const auto& [name, content] : script->files) {
            const auto old = before.find(name);
            if (old != before.end() && old->second == content) continue;
            const std::string path = ModWorkspacePaths::FileOf(script->path, name);
            const UiDiagnostics found = UiMarkup::IsUiFile(path) ? UiMarkup::Diagnostics(path, content) : UiDiagnostics();
            const UiDiagnostic* const error = FirstError(found);
            Announce(path, error ? ModRuntime::Failure(error->ToString()) : std::nullopt);
        }
    }
}

void ModLiveReload::ApplyValues(const IModEntry& entry, bool started) {
    if (const auto session = mods_->Session(); session && session->Find(entry.id))
        Announce(entry.path, mods_->ApplyValues(entry, started));
}

void ModLiveReload::Announce(const std::string& path, const ModRuntime::Failure& failure) {
    if (failure) mods_->ReportError(*failure);
    else {  // the former error is mended; if it isn't, it will be reported again
        mods_->reporter.Reset();
        mods_->host->ShowProblem({});
    }
    applied.Raise(path, failure);
}

}  // namespace game
