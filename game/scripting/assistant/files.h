#pragma once

#include "game/scripting/assistant/run.h"

// The files that a request writes: what they are, whether they compile, and whether anything is missing.
namespace game::AiFiles {

inline constexpr int MostFiles = 8;  // the most files that a request may write

bool IsScript(std::string_view path);

std::string ScriptPathOf(const AiRun&);         // what the run has written, or else was asked for
std::string FolderIn(std::string_view path);    // "Level/Modes/" of "Level/Modes/Race.cs"
std::string UiFolderOf(std::string_view path);  // the folder of the script's own UI files: "Level/Modes/Race/"
bool IsRunKindPath(const AiRun&, std::string_view path);

std::vector<ScriptDiagnostic> Compile(const AiRun&, const std::string& path, std::string_view code);  // returns errors only
std::string DiagnosticLine(const ScriptDiagnostic&);
// Lists the problems, each with its line of code
std::string DiagnosticsText(std::string_view code, const std::vector<ScriptDiagnostic>&);

// What an answer needs, in this order: all files compile, and what shows something has a script and a document; the sheets
// exist // that documents name; each document names one.
bool Ready(const AiRun&);
std::string MissingStyleSheet(const AiRun&);   // its path, or ""
std::string UiFileWithoutStyle(const AiRun&);  // its path, or ""
bool Complete(const AiRun&);

// Files of the workspace.
TextMap All(const AiRun&);
std::optional<std::string> Read(const AiRun&, const std::string& path);
std::string List(const AiRun&);                                          // a list of the files for the model
std::vector<std::pair<std::string, std::string>> UiFiles(const AiRun&);  // documents and sheets that belong to the script

}  // namespace game::AiFiles
