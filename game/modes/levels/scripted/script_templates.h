#pragma once

#include <span>
#include <string>
#include <string_view>

namespace KRB::RuntimeEditor {

struct ScriptTemplate {
    std::string Resource, Kind, Label, Description, Source;  // the kind is "mode" or "mod"
    int AiTrucks = 0;
};

// What new modes and mods start from: content/ScriptTemplates, listed there in catalog.json.
struct ScriptTemplateStore {
    static std::span<const ScriptTemplate> Catalog();
    static const ScriptTemplate* Find(std::string_view kind, std::string_view resource);
};

}  // namespace KRB::RuntimeEditor
