#include "game/scripting/ide/templates.h"

#include <atomic>
#include <deque>

#include "engine/assets/assets.h"
#include "engine/core/log.h"

namespace game {

int ScriptTemplate::MetadataInt(std::string_view key, int fallback) const {
    const auto found = metadata.find(key);
    return found == metadata.end() ? fallback : Json::Map{{"value", found->second}}.GetInt("value", fallback);
}

ScriptTemplateCatalog ScriptTemplateCatalog::Build(std::string_view json) {
    ScriptTemplateCatalog catalog;
    const Json value = Json::Parse(json);
    if (!value.AsList()) return catalog;
    for (const Json& each : *value.AsList()) {
        if (!each.AsMap()) continue;
        const Json::Map& entry = *each.AsMap();
        if (!entry.GetText("key")) throw engine::FormatError("A template has no key.");
        ScriptTemplate made{entry.GetString("key"), entry.GetString("kind"), entry.GetString("label"),
                            entry.GetString("description"), entry.GetString("source")};
        if (const Json::List* files = entry["files"].AsList())
            for (const Json& file : *files) {
                if (!file.AsMap()) continue;
                if (!file.AsMap()->GetText("path")) throw engine::FormatError("A file of a template has no path.");
                made.files[file.AsMap()->GetString("path")] = file.AsMap()->GetString("content");
            }
        for (const auto& [key, extra] : entry) {
            constexpr std::string_view kOwn[]{"key", "kind", "label", "description", "source", "files"};
            if (std::ranges::count(kOwn, key)) continue;
            if (extra.AsText()) made.metadata[key] = *extra.AsText();
            else if (extra.AsBool()) made.metadata[key] = *extra.AsBool() ? "True" : "False";
            else if (extra.AsNumber()) made.metadata[key] = extra.Serialize();
        }
        catalog.Add(std::move(made));
    }
    return catalog;
}

std::vector<const ScriptTemplate*> ScriptTemplateCatalog::OfKind(std::string_view kind) const {
    std::vector<const ScriptTemplate*> found;
    for (const ScriptTemplate& each : templates_)
        if (each.kind == kind) found.push_back(&each);
    return found;
}

const ScriptTemplate* ScriptTemplateCatalog::Find(std::string_view kind, std::string_view resource) const {
    for (const ScriptTemplate& each : templates_)
        if (each.kind == kind && each.resource == resource) return &each;
    return nullptr;
}

const ScriptTemplate* ScriptTemplateCatalog::FindBySource(std::string_view source, std::string_view kind) const {
    for (const ScriptTemplate& each : templates_)
        if ((kind.empty() || each.kind == kind) && each.source == source) return &each;
    return nullptr;
}

static std::string ReadTemplate(const std::string& name) {
    return std::string(engine::AsText(engine::Assets::Read("ScriptTemplates/" + name).value()));
}

void ScriptTemplateCatalog::Merge(const ScriptTemplateCatalog& newer) {
    for (const ScriptTemplate& each : newer.templates_) {
        const auto old = std::ranges::find_if(templates_, [&](const ScriptTemplate& known) {
            return known.kind == each.kind && known.resource == each.resource;
        });
        if (old == templates_.end()) templates_.push_back(each);
        else *old = each;
    }
}

static const ScriptTemplateCatalog& Shipped() {
    static const ScriptTemplateCatalog catalog = [] {
        const Json list = Json::Parse(ReadTemplate("catalog.json"));
        Json::List whole;
        for (const Json& each : *list.AsList()) {
            Json::Map entry = *each.AsMap();
            const std::string key = entry.GetString("key");
            Json::List files;
            if (const Json::List* names = entry["files"].AsList())
                for (const Json& name : *names)
                    files.push_back(
                        Json::Map{{"path", name}, {"content", ReadTemplate(key + "/" + *name.AsText() + ".txt")}});
            whole.push_back(entry.Set("source", ReadTemplate(key + ".txt")).Set("files", std::move(files)));
        }
        return ScriptTemplateCatalog::Build(Json(std::move(whole)).Serialize());
    }();
    return catalog;
}

static std::atomic<const ScriptTemplateCatalog*> merged = nullptr;

const ScriptTemplateCatalog& ScriptTemplateStore::Catalog() {
    const ScriptTemplateCatalog* const catalog = merged;
    return catalog ? *catalog : Shipped();
}

bool ScriptTemplateStore::AddDelivered(std::string_view json) {
    static std::deque<ScriptTemplateCatalog> all;  // other threads may still read the one before. Two in a run at most
    try {
        ScriptTemplateCatalog whole = Shipped();
        whole.Merge(ScriptTemplateCatalog::Build(json));
        merged = &all.emplace_back(std::move(whole));
        return true;
    } catch (const std::exception& error) {
        engine::Log::Warning(std::string("[ScriptTemplates] They can't be read: ") + error.what());
        return false;
    }
}

}  // namespace game
