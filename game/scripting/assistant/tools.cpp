#include "game/scripting/assistant/tools.h"

#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/files.h"
#include "game/scripting/assistant/history.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/model.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/ide/mods/workspace_paths.h"

namespace game::AiTools {
namespace {

using namespace AiText;

constexpr int kSearchResults = 5;

std::string NoFile(std::string_view path) { return fmt::format("There is no file {}.", path); }

std::string ReadFile(const AiRun& run, const std::string& path) {
    if (!AiChecks::IsWorkspacePath(path)) return "Not a workspace path.";
    run.Report("files", "Reading " + ShortText(path));
    return AiFiles::Read(run, path).value_or(NoFile(path));
}

std::string Compile(const AiRun& run, std::string path, const std::string& code) {
    if (!AiChecks::IsWorkspacePath(path)) path = run.request.path;
    if (LengthOf(code) > AiChecks::MaxCodeChars)
        return fmt::format("The code is longer than {} characters.", AiChecks::MaxCodeChars);
    run.Report("compiling", fmt::format("Compiling {}…", ShortText(path)));
    const std::vector<ScriptDiagnostic> errors = AiFiles::Compile(run, path, code);
    return errors.empty() ? "No errors." : AiFiles::DiagnosticsText(code, errors);
}

// Why a file can't be part of the answer; "": it can.
std::string Objection(const AiRun& run, const std::string& path, std::string_view code) {
    if (!AiChecks::IsWorkspacePath(path)) return "Not a workspace path.";
    const std::string folder = ModWorkspacePaths::FolderOf(AiFiles::ScriptPathOf(run));
    if (!ScriptBundleAi::IsUiFile(path)) {
        if (!AiFiles::IsScript(path)) return "Only .cs, .uxml and .uss files.";
    } else if (!run.request.ui) return "This request has no UI: write only the script.";
    else if (!path.starts_with(folder))
        return fmt::format("Put the UI files in the script's folder, e.g. {}hud.uxml.", folder);
    if (path != run.request.path && !AiFiles::IsRunKindPath(run, path)) {
        const std::string prefix = run.kind && !run.kind->pathPrefix.empty() ? " (" + run.kind->pathPrefix + ")" : "";
        return fmt::format("Put this script under the {} folder{}, e.g. {}.", run.KindWord(), prefix, run.request.path);
    }
    if (!run.FileAt(path) && run.files.size() >= AiFiles::MostFiles)
        return fmt::format("At most {} files can be changed in one request.", AiFiles::MostFiles);
    if (Trim(code).empty() || LengthOf(code) > AiChecks::MaxCodeChars)
        return fmt::format("code must be the complete file (1 to {} characters).", AiChecks::MaxCodeChars);
    return "";
}

void Enter(AiRun& run, AiFileEntry file) {
    const auto known = std::ranges::find(run.files, file.path, &AiFileEntry::path);
    if (known == run.files.end()) run.files.push_back(std::move(file));
    // A version with more errors never replaces a better one
    else if (file.diagnostics.size() <= known->diagnostics.size()) *known = std::move(file);
}

Result Accepted(const AiRun& run, const std::string& path) {
    const std::string accepted = fmt::format("Accepted: {} compiles. ", path);
    if (!AiFiles::Ready(run))
        return {accepted +
                fmt::format("This request also needs its UI: propose the .uxml (and a .uss if it needs styling) in {}, "
                            "and fix any file that doesn't compile.",
                            ModWorkspacePaths::FolderOf(AiFiles::ScriptPathOf(run)))};
    if (const std::string sheet = AiFiles::MissingStyleSheet(run); !sheet.empty())
        return {accepted + fmt::format("A .uxml uses <Style src> for {0}, which doesn't exist: propose {0} or remove that "
                                       "<Style>.",
                                       sheet)};
    if (const std::string bare = AiFiles::UiFileWithoutStyle(run); !bare.empty())
        return {accepted +
                fmt::format("{} has no <Style src=\"….uss\" />: add one and propose that .uss, with a readable size, "
                            "colour and contrast for every element.",
                            bare)};
    return {accepted + "If nothing else needs changing, reply with one short sentence for the player saying what it does.",
            true};
}

Result ProposeEdit(AiRun& run, const Json::Map& arguments) {
    std::string path = arguments.GetString("path");
    const std::string code = arguments.GetString("code");
    if (path.empty()) path = run.request.path;
    if (std::string objection = Objection(run, path, code); !objection.empty()) return {std::move(objection)};
    if (auto notes = AiHistory::NotesFromReply(run, arguments)) run.notes = std::move(notes);
    const std::string summary = arguments.GetString("summary");
    if (!Trim(summary).empty()) run.explanation = Trim(summary);
    run.Report("compiling", fmt::format("Compiling {}…", ShortText(path)));
    const std::vector<ScriptDiagnostic> errors = AiFiles::Compile(run, path, code);
    Enter(run, {path, code, errors});
    if (!errors.empty())
        return {"Not accepted yet: it does not compile. Fix these and call propose_edit again with the whole file.\n" +
                AiFiles::DiagnosticsText(code, errors)};
    run.Report("proposed", "Proposed " + ShortText(path));
    return Accepted(run, path);
}

}  // namespace

Json::List Schemas(const AiRun& run, bool writing) {
    Json::List tools;
    const auto add = [&](std::string_view name, std::string_view description, std::vector<AiModel::Parameter> parameters) {
        tools.push_back(AiModel::BuildToolSchema(name, description, parameters));
    };
    add("search_docs", "Search the game's API reference and scripting guide. Returns the best matching sections.",
        {{"query", "Words to search for, e.g. \"round timer\""}});
    add("get_api",
        "The documentation of one API type (\"Match\") or member (\"Match.Play\"): signatures, descriptions, examples.",
        {{"name", "Type or Type.Member"}});
    add("list_events", "Every callback the game calls, with its parameters.", {});
    add("list_templates", "The example scripts, optionally of one kind.", {{"kind", "Optional kind id"}});
    add("read_template", "The source of one example script and its UI files.",
        {{"name", "Template name from list_templates"}});
    add("list_files", "The player's script files.", {});
    add("read_file", "The content of one of the player's files.", {{"path", "Workspace path from list_files"}});
    add("compile", "Compile code against the game and return its errors.",
        {{"path", "The file path it will have"}, {"code", "The complete script"}});
    if (writing) {
        std::vector<AiModel::Parameter> parameters{
            {"path", "The file to write"},
            {"code", "The complete file"},
            {"summary", "Optional one plain sentence for the player saying what it does, with no code words"}};
        if (AiHistory::NotesOn(run)) parameters.emplace_back("notes", "Optional the rewritten design notes");
        add("propose_edit",
            "Your answer: the complete new content of one file. It is compiled; errors come back for you to fix.",
            parameters);
    }
    if (run.kit.level && run.LookupsLeft()) std::ranges::copy(run.kit.level->LevelToolSchemas(), std::back_inserter(tools));
    return tools;
}

Result Run(AiRun& run, std::string_view tool, std::string_view given, bool writing) {
    Json::Map arguments;
    try {
        arguments = Json::ParseObject(given);
    } catch (const engine::FormatError&) {
        return {"The arguments are not a JSON object."};
    }
    const auto text = [&](std::string_view key) { return arguments.GetString(key); };
    const auto report = [&](std::string_view what, const std::string& name = {}) {
        run.Report("docs", std::string(what) + ShortText(name));
    };
    const ScriptDocsIndex& docs = run.kit.docs;
    if (tool == "get_api") return report("Reading docs: ", text("name")), Result{docs.GetApi(text("name"))};
    if (tool == "search_docs")
        return report("Reading docs: ", text("query")), Result{docs.SearchDocs(text("query"), kSearchResults)};
    if (tool == "read_template") return report("Reading template: ", text("name")), Result{docs.ReadTemplate(text("name"))};
    if (tool == "list_templates")
        return report("Looking at templates"), Result{docs.ListTemplates(text("kind"), run.request.capabilities)};
    if (tool == "list_events") return report("Reading the callbacks"), Result{docs.ListEvents()};
    if (tool == "list_files") return run.Report("files", "Listing your files"), Result{AiFiles::List(run)};
    if (tool == "read_file") return {ReadFile(run, text("path"))};
    if (tool == "compile") return {Compile(run, text("path"), text("code"))};
    if (tool == "propose_edit" && writing) return ProposeEdit(run, arguments);
    const bool isOfLevel = tool == "find_objects" || tool == "get_object" || tool == "get_entry";
    if (isOfLevel && run.kit.level) return {run.kit.level->RunLevelTool(run, tool, given)};
    return {isOfLevel ? "No lookups left. Use what you have." : fmt::format("There is no tool called {}.", tool)};
}

}  // namespace game::AiTools
