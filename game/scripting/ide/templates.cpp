#include "game/scripting/ide/templates.h"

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

std::vector<ScriptBundleTemplate> ScriptTemplateCatalog::ToBundleTemplates(
    const std::function<bool(const ScriptTemplate&)>& include) const {
    std::vector<ScriptBundleTemplate> found;
    for (const ScriptTemplate& each : templates_)
        if (include(each)) found.push_back({each.kind, each.label, each.source});
    return found;
}

}  // namespace game
