#include "game/scripting/assistant/files.h"

#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/host/ui/markup.h"
#include "game/scripting/ide/mods/workspace_paths.h"

namespace game::AiFiles {
namespace {

using namespace AiText;

constexpr std::size_t kShownErrors = 20, kListedFiles = 500;

bool IsDocument(std::string_view path) { return EndsWith(path, ".uxml"); }

std::vector<std::string> SheetsOf(const AiFileEntry& file) { return UiMarkup::ParseUxml(file.code, file.path).styleSources; }

std::string ReplacedBlanks(std::string text) {  // a missing code leaves two blanks side by side
    for (std::size_t at; (at = text.find("  ")) != text.npos;) text.erase(at, 1);
    return text;
}

}  // namespace

bool IsScript(std::string_view path) { return EndsWith(path, ".cs"); }

std::string ScriptPathOf(const AiRun& run) {
    const auto script = std::ranges::find_if(run.files, IsScript, &AiFileEntry::path);
    return script == run.files.end() ? run.request.path : script->path;
}

std::string FolderIn(std::string_view path) { return std::string(path.substr(0, path.rfind('/') + 1)); }
std::string UiFolderOf(std::string_view path) { return IsScript(path) ? ModWorkspacePaths::FolderOf(path) : FolderIn(path); }

bool IsRunKindPath(const AiRun& run, std::string_view path) {
    return run.kit.docs.Kinds().empty() || run.kit.docs.KindForPath(path) == run.kind;
}

std::vector<ScriptDiagnostic> Compile(const AiRun& run, const std::string& path, std::string_view code) {
    std::vector<ScriptDiagnostic> errors;
    const auto name = std::make_shared<const std::string>(path);
    for (const Json& each : run.kit.compiler.DiagnosticsOf(path, code)) {
        const Json::Map& problem = *each.AsMap();
        if (problem.GetString("severity") != "error") continue;
        errors.push_back({DiagnosticSeverity::Error,
                          problem.GetString("code"),
                          problem.GetString("message"),
                          {name, problem.GetInt("line", 1), problem.GetInt("column", 1)}});
    }
    return errors;
}

std::string DiagnosticLine(const ScriptDiagnostic& each) {
    const SourceLocation& at = each.location;
    return ReplacedBlanks(
        fmt::format("{}({},{}): {} {}", at.sourceName ? *at.sourceName : "", at.line, at.column, each.code, each.message));
}

std::string DiagnosticsText(std::string_view code, const std::vector<ScriptDiagnostic>& diagnostics) {
    std::vector<std::string_view> lines;
    for (const auto line : std::views::split(code, '\n')) lines.push_back(Trim(std::string_view(line)));
    std::string text;
    for (const ScriptDiagnostic& each : diagnostics | std::views::take(kShownErrors)) {
        text += "- " + DiagnosticLine(each) + "\n";
        const int line = each.location.line;
        if (line >= 1 && line <= int(lines.size()) && !lines[std::size_t(line - 1)].empty())
            text += fmt::format("  at: `{}`\n", ShortText(lines[std::size_t(line - 1)]));
    }
    if (diagnostics.size() > kShownErrors) text += fmt::format("- … and {} more\n", diagnostics.size() - kShownErrors);
    return text;
}

bool Ready(const AiRun& run) {
    if (!std::ranges::all_of(run.files, [](const AiFileEntry& file) { return file.diagnostics.empty(); })) return false;
    if (!run.request.ui) return true;
    const std::string script = ScriptPathOf(run), folder = ModWorkspacePaths::FolderOf(script);
    const auto isItsDocument = [&](const std::string& path) { return IsDocument(path) && path.starts_with(folder); };
    bool hasScript = run.FileAt(script), hasDocument = std::ranges::any_of(run.files, isItsDocument, &AiFileEntry::path);
    if (hasScript && hasDocument) return true;
    const TextMap files = All(run);
    hasScript |= files.contains(script);
    hasDocument |= std::ranges::any_of(std::views::keys(files), isItsDocument);
    return hasScript && hasDocument;
}

std::string MissingStyleSheet(const AiRun& run) {
    std::optional<TextMap> workspace;
    for (const AiFileEntry& file : run.files)
        if (IsDocument(file.path))
            for (const std::string& sheet : SheetsOf(file)) {
                const std::string path = FolderIn(file.path) + sheet;
                if (run.FileAt(path)) continue;
                if (!workspace) workspace = All(run);
                if (!workspace->contains(path)) return path;
            }
    return "";
}

std::string UiFileWithoutStyle(const AiRun& run) {
    for (const AiFileEntry& file : run.files)
        if (IsDocument(file.path) && file.diagnostics.empty() && SheetsOf(file).empty()) return file.path;
    return "";
}

bool Complete(const AiRun& run) {
    return !run.files.empty() && Ready(run) && MissingStyleSheet(run).empty() && UiFileWithoutStyle(run).empty();
}

TextMap All(const AiRun& run) { return run.kit.files ? run.kit.files() : TextMap(); }

std::optional<std::string> Read(const AiRun& run, const std::string& path) {
    const TextMap files = All(run);
    const auto found = files.find(path);
    return found == files.end() ? std::nullopt : std::optional(CutMarked(found->second, AiChecks::MaxCodeChars));
}

std::string List(const AiRun& run) {
    const TextMap files = All(run);
    if (files.empty()) return "There are no script files yet.";
    std::string text = "Files:\n";
    for (const auto& [path, content] : files | std::views::take(kListedFiles))
        text += fmt::format("- {} ({} bytes)\n", path, content.size());
    return text;
}

std::vector<std::pair<std::string, std::string>> UiFiles(const AiRun& run) {
    const std::string folder = UiFolderOf(run.request.path);
    std::vector<std::pair<std::string, std::string>> found;
    if (folder.empty()) return found;
    run.Report("reading", "Reading the UI files");
    for (const auto& [path, content] : All(run))
        if (path.starts_with(folder) && ScriptBundleAi::IsUiFile(path) && found.size() < MostFiles &&
            // Longer files are left out: the model would give back a part as if it were the whole file
            LengthOf(content) <= AiChecks::MaxCodeChars)
            found.emplace_back(path, content);
    return found;
}

}  // namespace game::AiFiles
