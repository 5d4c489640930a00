#pragma once

#include <set>
#include <string>
#include <string_view>

// Where the scripts of a level lie as files: "Level/Mods/Race.cs", and what belongs to it in "Level/Mods/Race/".
namespace game::ModWorkspacePaths {

constexpr std::string_view ModesFolder = "Level/Modes/", ModsFolder = "Level/Mods/";

std::string FolderOf(std::string_view scriptPath);
inline std::string FileOf(std::string_view scriptPath, std::string_view file) {
    return FolderOf(scriptPath) + std::string(file);
}
// The part of a path inside the script's own folder; "": it is not in there.
std::string EntryFile(std::string_view scriptPath, std::string_view workspacePath);

std::string CleanEntryName(std::string_view name);  // the name as a file name without extension
// `taken`: the paths that others have, in small letters
std::string PathFor(std::string_view name, std::string_view folder, std::set<std::string>& taken);

// Gives each entry a path of its own, from its name and place in the list. `entries` may hold any kind of pointer.
void Assign(const auto& entries, std::string_view folder) {
    std::set<std::string> taken;
    for (const auto& entry : entries) entry->path = PathFor(entry->name, folder, taken);
}

}  // namespace game::ModWorkspacePaths
