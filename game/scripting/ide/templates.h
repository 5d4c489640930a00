#pragma once

#include <span>

#include "game/scripting/ide/bundle/manifest.h"

namespace game {

// A template for a new mode or mod.
struct ScriptTemplate {
    std::string resource, kind{}, label{}, description{}, source{};  // the kind is "mode" or "mod"
    TextMap files{};                                                 // files beside the script, in its folder
    TextMap metadata{};                                              // all other facts that the catalogue has about it

    int MetadataInt(std::string_view key, int fallback = 0) const;
};

// Templates by kind, in the order of their catalogue. Any thread may read it.
class ScriptTemplateCatalog {
public:
    // JSON: [{"key": "Tag", "kind": "mode", "label": ..., "description": ..., "source": ..., "files": [{"path", "content"}]}]
    // Throws engine::FormatError, also for an entry without a key.
    static ScriptTemplateCatalog Build(std::string_view json);

    ScriptTemplate& Add(ScriptTemplate added) { return templates_.emplace_back(std::move(added)); }
    std::span<const ScriptTemplate> Templates() const { return templates_; }
    std::vector<const ScriptTemplate*> OfKind(std::string_view kind) const;
    const ScriptTemplate* Find(std::string_view kind, std::string_view resource) const;
    // An empty `kind` searches all kinds
    const ScriptTemplate* FindBySource(std::string_view source, std::string_view kind = {}) const;
    std::vector<ScriptBundleTemplate> ToBundleTemplates(const std::function<bool(const ScriptTemplate&)>& include) const;

private:
    std::vector<ScriptTemplate> templates_;
};

}  // namespace game
