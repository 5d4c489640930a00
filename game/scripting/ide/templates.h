#pragma once

#include <span>

#include "game/scripting/ide/workspace.h"

namespace game {

// What a new mode or mod starts from.
struct ScriptTemplate {
    std::string resource, kind{}, label{}, description{}, source{};  // the kind is "mode" or "mod"
    TextMap files{};                                                 // beside the script, in its folder
    TextMap metadata{};                                              // whatever else the catalogue says

    int MetadataInt(std::string_view key, int fallback = 0) const;
};

// Templates by kind, in the order of their catalogue. Any thread may read it.
class ScriptTemplateCatalog {
public:
    // JSON: [{"key": "Tag", "kind": "mode", "label": ..., "description": ..., "source": ..., "files": [{"path", "content"}]}]
    // Throws engine::FormatError, also for an entry without a key.
    static ScriptTemplateCatalog Build(std::string_view json);

    ScriptTemplate& Add(ScriptTemplate added) { return templates_.emplace_back(std::move(added)); }
    void Merge(const ScriptTemplateCatalog& newer);  // each takes the place of the one with its kind and name
    std::span<const ScriptTemplate> Templates() const { return templates_; }
    std::vector<const ScriptTemplate*> OfKind(std::string_view kind) const;
    const ScriptTemplate* Find(std::string_view kind, std::string_view resource) const;
    const ScriptTemplate* FindBySource(std::string_view source, std::string_view kind = {}) const;  // any kind: ""

private:
    std::vector<ScriptTemplate> templates_;
};

// What ships in content/ScriptTemplates: "Tag.txt" with a line in catalog.json, and files beside it, as "Tag/hud.uxml.txt".
// A backend may have more, or newer ones of the same key.
struct ScriptTemplateStore {
    static const ScriptTemplateCatalog& Catalog();    // it stays valid, also when another one takes its place
    static bool AddDelivered(std::string_view json);  // in the form of Build. False: it can't be read, and nothing changes
};

}  // namespace game
