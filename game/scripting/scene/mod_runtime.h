#pragma once

#include "engine/core/task.h"
#include "game/scripting/host/catalog.h"
#include "game/scripting/host/loader.h"
#include "game/scripting/host/storage.h"
#include "game/scripting/scene/options.h"
#include "game/scripting/scene/script_runtime.h"

namespace game {

class IModHost {
public:
    virtual ~IModHost() = default;

    virtual std::optional<std::string> Problem(const IModEntry&) = 0;  // why the entry can't run at present
    virtual engine::SceneObject* ResolveObject(const std::string& stored) = 0;
    virtual engine::Task<engine::Ref<engine::SceneObject>> LoadPrefabAsync(std::string key,
                                                                           engine::Ref<engine::Transform> parent,
                                                                           std::string name) = 0;
    virtual void ShowProblem(const ModProblem&) = 0;
};

class EngineModClock final : public IModClock {
public:
    static const EngineModClock& Instance();

    double Time() const override;
    double UnscaledTime() const override;
};

// Owns the session of a level's scripts: loads the entries with their settings, and cleans up after them.
//     runtime.StartSession(mode, mods, {});
//     when PropertiesReady():  runtime.Broadcast("OnModeStart");
//     each frame:              runtime.Session()->RunTimers();  runtime.Tick(dt, isPlaying);
//     runtime.Broadcast("OnModeEnd");  runtime.EndSession();
class ModRuntime final : public engine::Behaviour {
public:
    using Failure = std::optional<std::string>;

    // The host must outlive it. Without a backend, storage is kept in files among the saves.
    static ModRuntime& Create(engine::SceneObject& owner, IModHost&, ModScriptLoader,
                              std::shared_ptr<IScriptStorageBackend> = {}, StorageLimits = {});

    // Scripts that can't run are reported and left out.
    std::shared_ptr<ModSession> StartSession(const IModEntry* mode, const std::vector<const IModEntry*>& mods,
                                             ModSessionOptions);
    void EndSession();
    std::shared_ptr<ModSession> Session() const { return session_; }
    bool PropertiesReady() const { return pendingLoads_ == 0; }

    void Tick(float dt, const std::function<bool()>& isPlaying);
    void Broadcast(const std::string& eventName, const ScriptArguments& = {});

    // If it fails, the script runs on as it was.
    Failure Reload(const IModEntry&, bool started);
    Failure ApplyValues(const IModEntry&, bool started);  // a mod is reloaded; the mode gets all but its objects

    engine::Transform& TemplateRoot();  // inactive, and so are the templates below it
    void AdoptTemplate(engine::SceneObject*, std::string key);
    const std::string* PrefabKey(engine::SceneObject*) const;

    void ReportError(std::string message) { reporter.Error(std::move(message)); }
    void ReportLimit(std::string kind, std::string phrase, ScriptArguments = {});

    void OnUpdate() override;
    void OnApplicationPause(bool paused) override;
    void OnApplicationQuit() override { FlushStorage(); }
    void OnDestroy() override;

    static void Describe(engine::Type<ModRuntime>&);

    float storageFlushSeconds = 2;
    std::string logPrefix = "[Script] ";
    IModHost* host = nullptr;
    ModScriptLoader loader;
    std::optional<ScriptStorage> storage;
    ModReporter reporter;
    engine::Ref<ScriptRuntime> runtime;  // also gets the broadcasts

private:
    struct LoadedEntry {
        std::string source;
        ScriptProperties properties;
    };
    std::expected<ModScriptLoader::Loaded, std::string> Load(const IModEntry&) const;
    ModScriptPtr Add(const IModEntry&, ModScriptLoader::Loaded, bool isMode);
    engine::Task<> LoadTemplate(ScriptBehaviour, std::string field, std::string key);
    void FlushStorage();

    std::shared_ptr<ModSession> session_;
    std::map<std::string, LoadedEntry> loaded_;
    std::map<engine::Ref<engine::SceneObject>, std::string> templateKeys_;
    engine::Ref<engine::SceneObject> templateRoot_;
    int pendingLoads_ = 0;
    engine::Vec3 savedGravity_;
    double nextFlush_ = 0;
};

// Brings the edits of an author into the session that is being tested.
class ModLiveReload {
public:
    explicit ModLiveReload(ModRuntime& mods) : mods_(&mods) {}

    // Mods are replaced in place. True: the mode was edited, or a script that does not run; the session must start anew.
    bool ApplySaves(const std::vector<const IModEntry*>&, bool started);
    void ApplyValues(const IModEntry&, bool started);

    // Raised with the path of what was saved, and with what was wrong with it.
    static inline constinit engine::Event<const std::string&, const ModRuntime::Failure&> applied;

private:
    void ApplyFiles(const std::vector<const IModEntry*>&);  // documents, sheets and images that are shown
    void Announce(const std::string& path, const ModRuntime::Failure&);

    engine::Ref<ModRuntime> mods_;
};

}  // namespace game
