#include "game/modes/levels/scripted/script_templates.h"

#include <nlohmann/json.hpp>

#include "engine/assets/assets.h"

namespace game {

static std::string Read(const std::string& name) {
    return std::string(engine::AsText(engine::Assets::Read("ScriptTemplates/" + name).value()));
}

static std::vector<ScriptTemplate> ReadCatalog() {
    std::vector<ScriptTemplate> all;
    for (const nlohmann::json& each : nlohmann::json::parse(Read("catalog.json"))) {
        const auto text = [&](const char* member) { return each.at(member).get<std::string>(); };
        all.push_back({text("key"), text("kind"), text("label"), text("description"), Read(text("key") + ".txt"),
                       each.value("aiTrucks", 0)});
    }
    return all;
}

std::span<const ScriptTemplate> ScriptTemplateStore::Catalog() {
    static const std::vector<ScriptTemplate> catalog = ReadCatalog();
    return catalog;
}

const ScriptTemplate* ScriptTemplateStore::Find(std::string_view kind, std::string_view resource) {
    for (const ScriptTemplate& each : Catalog())
        if (each.kind == kind && each.resource == resource) return &each;
    return nullptr;
}

}  // namespace game
