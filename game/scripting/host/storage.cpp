#include "game/scripting/host/storage.h"

#include <fmt/format.h>

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "game/scripting/host/stored_number.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

std::string Quoted(const std::string& text) {
    std::string quoted = Json(text).dump(-1, ' ', false, Json::error_handler_t::replace);
    constexpr std::pair<std::string_view, std::string_view> kLineEnds[] = {
        {"\xC2\x85", "\\u0085"}, {"\u2028", "\\u2028"}, {"\u2029", "\\u2029"}};
    for (const auto& [letter, escape] : kLineEnds)
        for (std::size_t at = 0; (at = quoted.find(letter, at)) != quoted.npos;) quoted.replace(at, letter.size(), escape);
    return quoted;
}

std::string TextOf(const Json& value) {
    if (value.is_string()) return value;
    if (value.is_boolean()) return value.get<bool>() ? "True" : "False";
    return value.is_number() ? engine::Value(value.get<double>()).Text() : "";
}

}  // namespace

ScriptStorage::ScriptStorage(std::shared_ptr<IScriptStorageBackend> backend, StorageLimits limits, LimitReporter report)
    : limits(limits), backend_(std::move(backend)), report_(std::move(report)) {
    if (!backend_) throw engine::NullArgument("backend");
    if (!report_) report_ = [](auto...) {};
}

StoredValues* ScriptStorage::Open(const Scope& scope, const std::string& key) {
    if (!scope) return report_("storage-caller", "Storage works only in game mode and mod scripts", {}), nullptr;
    if (key.empty() || std::ssize(ToUtf16(key)) > limits.maxKeyLength)
        return report_("storage-key", "Storage: a key must be 1 to {0} characters", {limits.maxKeyLength}), nullptr;
    if (multiplayer) return nullptr;
    if (!scopes_.contains(*scope)) scopes_.emplace(*scope, backend_->Load(*scope));
    return &scopes_[*scope];
}

std::string* ScriptStorage::Find(const Scope& scope, const std::string& key) {
    if (StoredValues* values = Open(scope, key))
        for (auto& [name, value] : *values)
            if (name == key) return &value;
    return nullptr;
}

void ScriptStorage::Set(const Scope& scope, const std::string& key, const std::string& value) {
    StoredValues* const values = Open(scope, key);
    if (!values) return;
    if (std::ssize(value) > limits.maxValueBytes)
        return report_("storage-value", "Storage: a value can be at most {0} bytes", {limits.maxValueBytes});
    if (std::string* stored = Find(scope, key)) {
        if (std::exchange(*stored, value) == value) return;
    } else if (std::ssize(*values) >= limits.maxKeys) {
        return report_("storage-keys", "Storage: at most {0} keys (Storage.Delete old ones)", {limits.maxKeys});
    } else {
        values->emplace_back(key, value);
    }
    dirty_.insert(*scope);
}

std::string ScriptStorage::Get(const Scope& scope, const std::string& key) {
    const std::string* const value = Find(scope, key);
    return value ? *value : "";
}

bool ScriptStorage::Has(const Scope& scope, const std::string& key) { return Find(scope, key); }
int ScriptStorage::GetInt(const Scope& scope, const std::string& key) {
    return StoredNumber<int>(Get(scope, key)).value_or(0);
}
float ScriptStorage::GetFloat(const Scope& scope, const std::string& key) {
    return StoredNumber<float>(Get(scope, key)).value_or(0);
}

void ScriptStorage::Delete(const Scope& scope, const std::string& key) {
    StoredValues* const values = Open(scope, key);
    if (values && std::erase_if(*values, [&](const auto& each) { return each.first == key; })) dirty_.insert(*scope);
}

void ScriptStorage::Clear(const Scope& scope) {
    StoredValues* const values = Open(scope, "-");
    if (values && !std::exchange(*values, {}).empty()) dirty_.insert(*scope);
}

void ScriptStorage::Flush() {
    std::erase_if(dirty_, [&](const std::string& scope) { return backend_->Save(scope, scopes_[scope]); });
}

std::string FileScriptStorageBackend::FileName(const std::string& scope) {
    const auto isPlain = [](unsigned char letter) { return letter < 128 && std::isalnum(letter); };
    if (!scope.empty() && scope.size() <= 64 && std::ranges::all_of(scope, isPlain)) return scope + ".json";
    uint32_t hash = 2166136261;
    for (const char16_t unit : ToUtf16(scope)) hash = (hash ^ unit) * 16777619;
    return fmt::format("h{:08x}.json", hash);
}

// What a writer still has to write: the next play begins with it.
static std::map<engine::Path, StoredValues> waiting;

StoredValues FileScriptStorageBackend::Load(const std::string& scope) try {
    if (const auto newer = waiting.find(PathOf(scope)); newer != waiting.end()) return newer->second;
    const std::optional<engine::Bytes> bytes = engine::Files::Read(PathOf(scope));
    if (!bytes || bytes->empty()) return {};
    const Json root = Json::parse(engine::AsText(*bytes));
    StoredValues values;
    if (root.is_object())
        for (const auto& [key, value] : root.items()) values.emplace_back(key, TextOf(value));
    return values;
} catch (const std::exception& error) {
    std::error_code ignored;
    std::filesystem::rename(PathOf(scope), PathOf(scope) += ".damaged", ignored);
    if (warn_) warn_(std::string("Storage could not be read, starting empty: ") + error.what());
    return {};
}

bool FileScriptStorageBackend::Save(const std::string& scope, const StoredValues& values) try {
    std::string members;
    for (const auto& [key, value] : values) members += (members.empty() ? "" : ",") + Quoted(key) + ":" + Quoted(value);
    const auto write = [file = PathOf(scope), text = "{" + members + "}"] {
        engine::Files::Replace(file, engine::AsBytes(text));
        waiting.erase(file);
    };
    if (writer_) {
        waiting.insert_or_assign(PathOf(scope), values);
        writer_(PathOf(scope), write);
    } else {
        write();
        failing_.erase(scope);
    }
    return true;
} catch (const std::filesystem::filesystem_error& error) {
    if (failing_.insert(scope).second && warn_) warn_(std::string("Storage could not be saved: ") + error.what());
    return false;
}

}  // namespace game
