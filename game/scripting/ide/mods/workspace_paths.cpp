#include "game/scripting/ide/mods/workspace_paths.h"

#include <fmt/format.h>

#include "game/framework/util/small_letters.h"
#include "game/scripting/ide/library.h"

namespace game::ModWorkspacePaths {
namespace {

constexpr std::string_view kEnding = ".cs";

}  // namespace

std::string FolderOf(std::string_view scriptPath) {
    if (InSmallLetters(scriptPath).ends_with(kEnding)) scriptPath.remove_suffix(kEnding.size());
    return std::string(scriptPath) + "/";
}

std::string EntryFile(std::string_view scriptPath, std::string_view workspacePath) {
    std::string path(workspacePath);
    std::ranges::replace(path, '\\', '/');
    path.erase(0, path.find_first_not_of('/'));
    const std::string folder = FolderOf(scriptPath);
    return InSmallLetters(path).starts_with(InSmallLetters(folder)) ? path.substr(folder.size()) : "";
}

std::string CleanEntryName(std::string_view name) { return FileStemOf(name, "Untitled"); }

std::string PathFor(std::string_view name, std::string_view folder, std::set<std::string>& taken) {
    const std::string stem = std::string(folder) + CleanEntryName(name);
    std::string path = stem + std::string(kEnding);
    for (int number = 2; !taken.insert(InSmallLetters(path)).second; number++)
        path = fmt::format("{}_{}{}", stem, number, kEnding);
    return path;
}

}  // namespace game::ModWorkspacePaths
