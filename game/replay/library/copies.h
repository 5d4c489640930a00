#pragma once

#include <string>

// Only for the source files of this folder.
namespace game::ReplayLibrary {

// The name of a new file. All players of the machine keep their replays in one folder, and two may have copies of the same one.
std::string FreeFile(const std::string& id, const std::string& owner);

}  // namespace game::ReplayLibrary
