#include "game/scripting/behaviours/behaviour_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <nlohmann/json.hpp>

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using Clock = std::chrono::steady_clock;

std::string TextOf(const Json& value) { return value.dump(-1, ' ', false, Json::error_handler_t::replace); }

}  // namespace

ScriptBehaviourManager::ScriptBehaviourManager(ScriptCompileOptions options, IScriptObjectHost& objects,
                                               std::string classlessFields, ScriptLog log)
    : options_(std::move(options)), objects_(objects), classlessFields_(std::move(classlessFields)), log_(std::move(log)) {}

void ScriptBehaviourManager::Register(std::shared_ptr<const IScriptedObject> object) {
    const std::string id = object ? object->Id() : "";
    if (id.empty()) return;
    Unregister(id);
    const std::string path = pathOf ? pathOf(id) : "";
    const auto configure = [context = object->Context()](const ScriptBehaviour& behaviour) {
        for (const auto& [field, value] : context) behaviour.With(field, value);
    };
    const auto entry = std::make_shared<Entry>(
        id, ScriptBehaviourHost::FromReader([object] { return object->Source(); }, path.empty() ? id : path, options_, log_,
                                            classlessFields_, configure));
    Entries all = *entries_;
    all.push_back(entry);
    entries_ = std::make_shared<Entries>(std::move(all));
}

void ScriptBehaviourManager::Unregister(const std::string& id) {
    Entries all = *entries_;
    const auto found = std::ranges::find(all, id, &Entry::id);
    if (found == all.end()) return;
    const std::shared_ptr<Entry> entry = *found;
    all.erase(found);
    entries_ = std::make_shared<Entries>(std::move(all));
    entry->isRegistered = false;
    entry->host.Unload();
}

void ScriptBehaviourManager::Clear() {
    for (const auto all = entries_; const auto& entry : *all) Unregister(entry->id);
}

void ScriptBehaviourManager::Tick(float dt) {
    ForEach("Update", [&](Entry& entry) { entry.host.Tick(dt); });
}

void ScriptBehaviourManager::Raise(const std::string& eventName, const ScriptArguments& arguments) {
    ForEach(eventName, [&](Entry& entry) { entry.host.Send(eventName, arguments); });
}

void ScriptBehaviourManager::SendTo(const std::string& id, const std::string& eventName, const ScriptArguments& arguments) {
    ForEach(eventName, [&](Entry& entry) {
        if (entry.id == id) entry.host.Send(eventName, arguments);
    });
}

template <class F> void ScriptBehaviourManager::ForEach(const std::string& place, F call) {
    for (const auto all = entries_; const auto& entry : *all) {
        try {
            if (entry->isRegistered) call(*entry);
        } catch (...) {
            if (Clock::now() < entry->quietUntil) {
                entry->suppressed++;
                continue;
            }
            entry->quietUntil = Clock::now() + std::chrono::milliseconds(int64_t(runtimeErrorSeconds * 1000));
            std::string text = fmt::format("{} (in {})", DescribeFailure(std::current_exception(), entry->host.path), place);
            if (const int more = std::exchange(entry->suppressed, 0))
                text += fmt::format(" ({} more errors since the last one)", more);
            if (log_) log_("error", text);
        }
    }
}

std::string ScriptBehaviourManager::GetObjectCatalogJson() const {
    Json all = Json::array();
    for (const ScriptObjectInfo& object : objects_.EnumerateObjects())
        all.push_back({{"id", object.id},
                       {"name", object.name},
                       {"category", object.category.empty() ? "Objects" : object.category},
                       {"hasScript", object.hasScript}});
    return TextOf(all);
}

std::string ScriptBehaviourManager::AttachFromIde(const std::string& id) const {
    std::string failure = "Could not attach a script to that object.";
    try {
        if (const std::string file = objects_.Attach(id); !file.empty()) return TextOf({{"ok", true}, {"file", file}});
    } catch (const std::exception& error) {
        failure = error.what();
    }
    return TextOf({{"ok", false}, {"error", failure}});
}

}  // namespace game
