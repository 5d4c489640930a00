#pragma once

#include "engine/assets/files.h"
#include "engine/core/path.h"
#include "game/scripting/host/problem.h"

namespace game {

struct StorageLimits {
    int maxKeys = 64;  // the most keys in one scope
    int maxKeyLength = 64;
    int maxValueBytes = 4096;
};

using StoredValues = std::vector<std::pair<std::string, std::string>>;  // in the order in which they were first stored

class IScriptStorageBackend {
public:
    virtual ~IScriptStorageBackend() = default;

    virtual StoredValues Load(const std::string& scope) = 0;
    virtual bool Save(const std::string& scope, const StoredValues&) = 0;  // false: try again later
};

// Small values that a mode or mod keeps between plays, each under its own scope. A scope of none is a caller that is no
// such script. What is refused is reported, and reads as nothing.
class ScriptStorage {
public:
    using Scope = std::optional<std::string>;

    explicit ScriptStorage(std::shared_ptr<IScriptStorageBackend>, StorageLimits = {}, LimitReporter = {});

    void Set(const Scope&, const std::string& key, const std::string& value);
    std::string Get(const Scope&, const std::string& key);
    bool Has(const Scope&, const std::string& key);
    void Delete(const Scope&, const std::string& key);
    void Clear(const Scope&);

    void SetInt(const Scope& scope, const std::string& key, int value) { Set(scope, key, std::to_string(value)); }
    void SetFloat(const Scope& scope, const std::string& key, float value) { Set(scope, key, engine::Value(value).Text()); }
    int GetInt(const Scope&, const std::string& key);
    float GetFloat(const Scope&, const std::string& key);

    bool IsDirty() const { return !dirty_.empty(); }
    void Flush();

    const StorageLimits limits;
    bool multiplayer = false;  // true: nothing is read or written

private:
    StoredValues* Open(const Scope&, const std::string& key);
    std::string* Find(const Scope&, const std::string& key);

    std::shared_ptr<IScriptStorageBackend> backend_;
    LimitReporter report_;
    std::map<std::string, StoredValues> scopes_;
    std::set<std::string> dirty_;
};

// Keeps each scope in a JSON file. One that cannot be read is kept beside it, with ".damaged" behind its name.
class FileScriptStorageBackend final : public IScriptStorageBackend {
public:
    // Calls `write`, which throws if the file can't be written now, as often as it takes.
    using Writer = std::function<void(const engine::Path& file, std::function<void()> write)>;

    // Without a writer, only the caller tries again.
    explicit FileScriptStorageBackend(engine::Path folder, std::function<void(const std::string&)> warn = {},
                                      Writer writer = {})
        : folder_(std::move(folder)), warn_(std::move(warn)), writer_(std::move(writer)) {}

    static std::string FileName(const std::string& scope);
    engine::Path PathOf(const std::string& scope) const { return engine::Files::In(folder_, FileName(scope)); }

    StoredValues Load(const std::string& scope) override;
    bool Save(const std::string& scope, const StoredValues&) override;

private:
    engine::Path folder_;
    std::function<void(const std::string&)> warn_;
    Writer writer_;
    std::set<std::string> failing_;  // scopes whose saves fail: one warning is enough until a save succeeds
};

}  // namespace game
