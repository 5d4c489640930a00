#include "game/scripting/ide/mods/entries.h"

#include "engine/core/threads.h"
#include "game/framework/util/trim.h"
#include "game/scripting/ide/commands.h"

namespace game {
namespace {

Json PathResult(const std::optional<std::string>& path) { return Json::Map{{"ok", true}, {"path", path}}; }

// A value as a text, which is how a level keeps its settings.
std::string ValueText(const Json& value) {
    if (value.AsText()) return *value.AsText();
    if (value.AsBool()) return *value.AsBool() ? "True" : "False";
    return value.AsNumber() ? value.Serialize() : "";
}

Json::List ChoiceList(const std::vector<ModLevelChoice>& choices) {
    Json::List all;
    for (const ModLevelChoice& each : choices)
        if (!each.value.empty())
            all.push_back(Json::Map{{"value", each.value}, {"label", each.label.empty() ? each.value : each.label}});
    return all;
}

struct EntryList {
    const ModLevel& level;
    const std::vector<ModLevelEntry>& entries;
    bool areMods;

    Json::List ToList(const ModLevelEntry* playing) const {
        Json::List all;
        for (const ModLevelEntry& each : entries) all.push_back(ToMap(each, int(all.size()), &each == playing));
        return all;
    }

private:
    Json::Map ToMap(const ModLevelEntry& entry, int index, bool plays) const {
        Json::List blocked, files(entry.files.begin(), entry.files.end());
        if (entry.compileError)
            blocked.push_back(
                Json::Map{{"kind", "compile"}, {"field", nullptr}, {"label", nullptr}, {"message", entry.compileError}});
        else
            for (const ModLevelMissing& each : entry.missing)
                blocked.push_back(
                    Json::Map{{"kind", "missing"}, {"field", each.field}, {"label", each.label}, {"message", each.message}});
        const char* const state = entry.running                ? "running"
                                  : !entry.enabled             ? "off"
                                  : !blocked.empty()           ? "blocked"
                                  : areMods && entry.notUsedIn ? "notUsed"
                                                               : "on";
        const char* const status = entry.compileError ? "error" : entry.missing.empty() ? "ready" : "missing";
        const std::string scope = entry.scope.empty() ? std::string(ModScopes::Global) : entry.scope;
        const auto label = std::ranges::find(level.scopes, scope, &ModLevelChoice::value);
        return {{"id", entry.id},
                {"name", entry.name},
                {"path", entry.path},
                {"files", std::move(files)},
                {"index", index},
                {"enabled", entry.enabled},
                {"plays", plays},
                {"state", state},
                {"notUsedIn", entry.enabled ? Json(entry.notUsedIn) : Json()},
                {"blocked", std::move(blocked)},
                {"status", status},
                {"problem", entry.problem},
                {"settings", areMods ? Json::Map{{"scope", scope}} : Json::Map{{"aiTrucks", entry.aiTrucks}}},
                {"scopeLabel", !areMods                      ? Json()
                               : label == level.scopes.end() ? Json(scope)
                                                             : Json(label->label)},
                {"origin", Origin(entry)},
                {"update", entry.update},
                {"attachedTo", nullptr}};
    }

    static Json Origin(const ModLevelEntry& entry) {
        if (!entry.originSource || !entry.originItem) return {};
        const bool isTemplate = entry.originSource == "templates";
        Json::Map origin{
            {"type", isTemplate ? "template" : "community"}, {"source", entry.originSource}, {"item", entry.originItem}};
        if (!isTemplate) origin.Set("version", entry.originVersion);
        return origin;
    }
};

}  // namespace

std::string OnMainThread(std::function<std::string()> function) {
    try {
        return engine::Main::Call(std::move(function)).value_or(IdeCommandResult::Error("The game did not respond."));
    } catch (const std::exception& error) {
        return IdeCommandResult::Error(error.what());
    }
}

Json::Map ModIdeEntries::LevelMap(const ModLevel& level, int64_t revision, const ModFailure& lockedReason) {
    const auto playing = std::ranges::find_if(
        level.modes, [](const ModLevelEntry& mode) { return mode.enabled && !mode.compileError && mode.missing.empty(); });
    const ModLevelEntry* const plays = playing == level.modes.end() ? nullptr : &*playing;
    Json::List builtIn;
    for (const ModLevelChoice& each : level.builtInModes)
        if (!each.value.empty())
            builtIn.push_back(Json::Map{
                {"tag", each.value}, {"label", each.label.empty() ? each.value : each.label}, {"enabled", each.enabled}});
    const Json::Map aiTrucks{{"field", ModLevel::AiTrucksField},
                             {"label", "AI trucks"},
                             {"kind", "int"},
                             {"min", 0},
                             {"max", level.maxAiTrucks},
                             {"help", "They ram everybody, whatever the mode is about. 0 leaves them out."}};
    const Json::Map scope{
        {"field", ModLevel::ScopeField}, {"label", "Runs in"}, {"kind", "choice"}, {"choices", ChoiceList(level.scopes)}};
    return {{"rev", revision},
            {"editable", !lockedReason},
            {"lockedReason", lockedReason},
            {"name", level.name},
            {"plays", plays ? Json(Json::Map{{"id", plays->id}, {"name", plays->name}}) : Json()},
            {"builtInModes", std::move(builtIn)},
            {"groups", Json::List{Json::Map{{"id", "modes"},
                                            {"kind", "mode"},
                                            {"title", "Game modes"},
                                            {"single", true},
                                            {"ordered", true},
                                            {"settings", Json::List{aiTrucks}},
                                            {"entries", EntryList{level, level.modes, false}.ToList(plays)}},
                                  Json::Map{{"id", "mods"},
                                            {"kind", "mod"},
                                            {"title", "Mods"},
                                            {"ordered", true},
                                            {"runOrder", true},
                                            {"settings", Json::List{scope}},
                                            {"entries", EntryList{level, level.mods, true}.ToList(nullptr)}}}}};
}

std::string ModIdeEntries::Handle(const std::string& requestJson) try {
    return Answer(Json::ParseObject(requestJson));
} catch (const std::exception& error) {
    return IdeCommandResult::Error(error.what());
}

std::string ModIdeEntries::LevelResult(const ModFailure& failure, const std::string& newId) {
    Json::Map answer{{"ok", !failure}};
    if (failure) answer.Set("error", *failure);
    if (!newId.empty()) answer.Set("id", newId).Set("path", sync_.BindEntry(newId));
    const int64_t revision = host_.Revision();
    return Json(answer.Set("level", LevelMap(host_.Level(), revision, host_.LockedReason()))).Serialize();
}

std::string ModIdeEntries::Change(std::function<ModFailure()> change) {
    return OnMainThread([this, change = std::move(change)] {
        const ModFailure locked = host_.LockedReason();
        return LevelResult(locked ? locked : change());
    });
}

std::string ModIdeEntries::Answer(const Json::Map& request) {
    const std::string action = request.GetString("action"), name(Trim(request.GetString("name"))),
                      path = request.GetString("path"), id = request.GetString("id"), kind = request.GetString("kind");
    const auto ofFile = [this, path](std::function<std::string(const std::string& id)> act) {
        return OnMainThread([this, path, act = std::move(act)] {
            const std::string entry = sync_.EntryIdForFile(path);
            return entry.empty() ? IdeCommandResult::Error("The game doesn't know " + path + ".") : act(entry);
        });
    };

    if ((action == "create" || action == "rename") && name.empty()) return IdeCommandResult::Error("Give it a name.");
    if (action == "create")
        return OnMainThread([this, kind, name, from = request.GetString("template")] {
            const auto made = host_.CreateEntry(kind, name, from);
            const auto bound = made ? sync_.BindEntry(*made) : std::nullopt;
            return bound ? PathResult(bound).Serialize() : IdeCommandResult::Error("The game couldn't add it.");
        });
    if (action == "rename")
        return ofFile([this, name](const std::string& entry) {
            if (!host_.RenameEntry(entry, name)) return IdeCommandResult::Error("The game couldn't rename it.");
            return PathResult(sync_.BindEntry(entry)).Serialize();
        });
    if (action == "delete")
        return ofFile([this](const std::string& entry) {
            sync_.Sync();  // saves what was typed last, since the files stay as a draft
            if (!host_.DeleteEntry(entry)) return IdeCommandResult::Error("The game couldn't delete it.");
            sync_.Unbind(entry);
            return PathResult({}).Serialize();
        });

    if (action == "level") return OnMainThread([this] { return LevelResult({}); });
    if (action == "set") {
        if (const bool* enabled = request["enabled"].AsBool())
            return Change([this, id, on = *enabled] { return host_.SetEnabled(id, on); });
        return Change([this, id, field = request.GetString("field"), value = ValueText(request["value"])] {
            return host_.SetSetting(id, field, value);
        });
    }
    if (action == "move")
        return Change([this, id, to = request.GetInt("to", -1)]() -> ModFailure {
            return to < 0 ? "Say where to move it." : host_.Move(id, to);
        });
    if (action == "default") return Change([this, id] { return host_.MakeDefault(id); });
    if (action == "remove")
        return Change([this, id]() -> ModFailure {
            sync_.Sync();
            if (!host_.DeleteEntry(id)) return "The game couldn't remove it.";
            sync_.Unbind(id);
            return std::nullopt;
        });
    if (action != "add" && action != "update") return IdeCommandResult::Error("Unknown entry action.");

    // Adding and updating wait for a library, so they don't run on the main thread.
    const auto locked = engine::Main::Call([this] { return host_.LockedReason(); });
    if (!locked) return IdeCommandResult::Error("The game did not respond.");
    if (*locked) return OnMainThread([this, why = *locked] { return LevelResult(why); });
    if (action == "update") return OnMainThread([this, failure = host_.Update(id)] { return LevelResult(failure); });

    const std::string source = request.GetString("source");
    std::string item = request.GetString("item");
    if (source.empty() || item.empty()) return OnMainThread([this] { return LevelResult("Say what to add."); });
    if (source == "templates") item.erase(0, item.find('/') + 1);
    IModLevelHost::Added added = host_.Add(source, item, kind, name);
    if (added.id.empty() && !added.failure) added.failure = "The game couldn't add it.";
    return OnMainThread([this, added] { return LevelResult(added.id.empty() ? added.failure : std::nullopt, added.id); });
}

}  // namespace game
