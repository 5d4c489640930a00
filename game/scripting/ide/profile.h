#pragma once

#include "game/scripting/host/loader.h"
#include "game/scripting/ide/api_digest.h"
#include "game/scripting/ide/bundle/manifest.h"
#include "game/scripting/ide/layout.h"
#include "game/scripting/ide/templates.h"

namespace game {

// Everything that the editor and the assistant know about the game's scripts.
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
    TextMap seedFiles{};                         // files that a new workspace starts with
    std::optional<IdeLayout> layout{};

    // With a layout, the guide and templates appear in it. Without one, they are added as files.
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
