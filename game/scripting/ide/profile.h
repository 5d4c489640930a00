#pragma once

#include "game/scripting/host/loader.h"
#include "game/scripting/ide/api_digest.h"
#include "game/scripting/ide/bundle/manifest.h"
#include "game/scripting/ide/layout.h"
#include "game/scripting/ide/templates.h"

namespace game {

// All that a game tells the editor and the assistant about its scripts.
struct ScriptingProfile {
    std::string title{"Script IDE"}, workspaceLabel{"Mods"};
    ModScriptLoader loader{};  // what scripts may use, and what each of them has
    std::vector<IdeEventDescriptor> eventCatalog{};
    ApiTypes apiReferenceTypes{};
    TextMap apiReferenceDescriptions{}, apiReferenceExamples{};  // by "Type" and "Type.Member"
    std::vector<IdeCommand> commands{};
    const ScriptTemplateCatalog& (*templates)() = nullptr;  // asked anew each time: others may come
    std::vector<ScriptBundleTemplate> aiTemplates{};
    std::string guide{};  // Markdown
    std::vector<ScriptBundleKind> kinds{};
    std::map<std::string, NameList> synonyms{};  // words that mean the same to the assistant
    TextMap seedFiles{};                         // of a new workspace
    std::optional<IdeLayout> layout{};

    // With a layout, guide and templates show in it; without one they are seeded as files.
    TextMap AllSeedFiles() const;
    std::optional<IdeLayout> ResolveLayout() const;
    ScriptApiDigestInput ToDigestInput(std::string_view kind = {}) const;  // "": of all kinds
    std::vector<ScriptApiType> BuildApiReference() const;
    ScriptBundleConfig ToBundleConfig() const;

    // {"templates": [{"kind", "label", "description", "source", "tags", "requires", "files"}], "synonyms": {word: [words]}}
    // Throws engine::FormatError, and then has changed nothing.
    void UseAiSamples(std::string_view samplesIndexJson);
};

}  // namespace game
