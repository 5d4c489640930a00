#pragma once

#include <chrono>

#include "game/scripting/behaviours/behaviour_host.h"

namespace game {

class IScriptedObject {
public:
    virtual ~IScriptedObject() = default;

    virtual std::string Id() const = 0;
    virtual std::string Source() const = 0;                            // asked every frame
    virtual std::map<std::string, engine::Value> Context() const = 0;  // fields to set before each Start
};

struct ScriptObjectInfo {
    std::string id, name, category;
    bool hasScript = false;
};

class IScriptObjectHost {
public:
    virtual ~IScriptObjectHost() = default;

    virtual std::vector<ScriptObjectInfo> EnumerateObjects() = 0;
    virtual std::string Attach(const std::string& objectId) = 0;  // the path of its new script; empty: it failed
};

// The behaviours of a scene's scripted objects. It never throws what a script has thrown. Main thread.
class ScriptBehaviourManager {
public:
    ScriptBehaviourManager(ScriptCompileOptions, IScriptObjectHost&, std::string classlessFields, ScriptLog);

    // loads and starts the object's script, in place of one for the same id
    void Register(std::shared_ptr<const IScriptedObject>);
    void Unregister(const std::string& objectId);
    void Clear();
    std::size_t Count() const { return entries_->size(); }

    void Tick(float dt);
    void Raise(const std::string& eventName, const ScriptArguments& = {});
    void SendTo(const std::string& objectId, const std::string& eventName, const ScriptArguments& = {});

    // Answers for a script editor that gives objects scripts. The present one doesn't ask, since no level has such objects
    std::string GetObjectCatalogJson() const;
    std::string AttachFromIde(const std::string& objectId) const;

    float runtimeErrorSeconds = 5;  // seconds between two logged errors of one script
    // Gives the name of an object for messages; without it, its id is used
    std::function<std::string(const std::string&)> pathOf;

private:
    struct Entry {
        std::string id;
        ScriptBehaviourHost host;
        bool isRegistered = true;
        std::chrono::steady_clock::time_point quietUntil{};
        int suppressed = 0;
    };
    using Entries = std::vector<std::shared_ptr<Entry>>;

    template <class F> void ForEach(const std::string& place, F call);

    ScriptCompileOptions options_;
    IScriptObjectHost& objects_;
    std::string classlessFields_;
    ScriptLog log_;
    // Replaced, never changed: a script may register others while they are walked through
    std::shared_ptr<const Entries> entries_ = std::make_shared<Entries>();
};

}  // namespace game
