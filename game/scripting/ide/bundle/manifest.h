#pragma once

#include <span>

#include "engine/core/path.h"
#include "game/scripting/embedding/compiler.h"
#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/workspace.h"

// A file from which an editor service can check and document scripts while no game runs. Each build of the game writes one.
// Lengths are in UTF-16 units.
namespace game {

// A kind of script file that the assistant writes.
struct ScriptBundleKind {
    std::string id, label;                    // "mode", "game modes"
    std::string pathPrefix{}, defaultFile{};  // "Level/Modes/", "Level/Modes/AI.cs"
    std::string contract{}, uiContract{};     // rules that each script, and its documents, must follow
};

// An example for the assistant.
struct ScriptBundleTemplate {
    std::string kind, label, source, description{};
    NameList tags{};
    TextMap files{};
    NameList requirements{};  // what the game must be able to do; not written to the file
};

struct ScriptBundleAi {
    static constexpr int MaxGuideChars = 65536, MaxKinds = 16, MaxContractChars = 2000, MaxUiContractChars = 1500,
                         MaxTemplates = 96, MaxTemplateChars = 32768, MaxDescriptionChars = 300, MaxTags = 16,
                         MaxTagChars = 32, MaxSampleFiles = 4, MaxSampleFileChars = 8192, MaxSynonyms = 200;

    std::string guide{};  // Markdown
    std::optional<std::vector<ScriptBundleKind>> kinds{std::in_place};
    std::vector<ScriptBundleTemplate> templates{};
    std::map<std::string, NameList> synonyms{};

    static bool IsUiFile(std::string_view path);  // a document or its sheet
    std::optional<std::string> Problem() const;   // the first problem of the manifest; none: it is valid
};

struct ScriptBundleConfig {
    std::string title{}, workspaceLabel{}, preamble{};
    NameList defaultUsings{};
    std::optional<NameList> deniedNamespacePrefixes{};
    std::string trustLevel{"Untrusted"};
    NameList globalNames{};
    std::optional<NameList> universe{};  // the modules that scripts are compiled against
    NameList apiReferenceTypes{};        // full names of types
    std::string docAttribute{"VYRGames.Scripting.ScriptDocAttribute"};
    TextMap apiReferenceDescriptions{}, apiReferenceExamples{};  // by "Type" and "Type.Member"
    std::string eventCatalogJson{};
    std::vector<IdeCommand> commands{};
    std::string policyJson{};
    std::optional<ScriptExecutionLimits> limits{};
    std::optional<ScriptBundleAi> ai{};

    void ApplyCompileOptions(const ScriptCompileOptions&);
    static std::string EventCatalogToJson(const std::vector<IdeEventDescriptor>&);
};

struct ScriptBundleManifest {
    std::string gameId{}, bundleId{};
    int ideApi = 1;
    std::string gameVersion{}, platform{}, createdAt{};
    ScriptBundleConfig scriptConfig{};

    static bool IsValidGameId(std::string_view id);

    // Names a set of files by what is in them. The order of the files doesn't matter, nor does the case of their names.
    using FileDigests = std::vector<std::pair<std::string, std::string>>;  // file name and SHA-256, as hex digits
    static std::string ComputeBundleId(const FileDigests&);
    // throws engine::Error for a file that it can't read
    static std::string ComputeBundleId(std::span<const engine::Path> files);

    std::optional<std::string> Problem() const;  // why a service would refuse it: the first reason

    Json::Map ToDictionary() const;
    std::string ToJson() const { return Json(ToDictionary()).Serialize(); }
    static ScriptBundleManifest Parse(std::string_view json);  // throws engine::FormatError. It may have a problem
};

}  // namespace game
