#pragma once

#include <span>
#include <string>
#include <string_view>

namespace game {

struct ScriptTemplate {
    std::string resource, kind, label, description, source;  // the kind is "mode" or "mod"
    int aiTrucks = 0;
};

// What new modes and mods start from: content/ScriptTemplates, listed there in catalog.json.
struct ScriptTemplateStore {
    static std::span<const ScriptTemplate> Catalog();
    static const ScriptTemplate* Find(std::string_view kind, std::string_view resource);
};

}  // namespace game
