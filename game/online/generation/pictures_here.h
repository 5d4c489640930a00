#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/online/generation/records.h"

// Which flags, logos, posters and tyres were made, or looked at in a list, on this machine, and by whose account. The backend tells
// nobody else who had a picture made. So this is how players who share a machine find each other's.
namespace game::PicturesHere {

void Note(const AIGenericEvent&);                                            // ignores other players' pictures
std::vector<std::string> Of(std::string_view owner, std::string_view kind);  // ids, the newest first
std::vector<std::string> Makers(std::string_view kind);                      // all other accounts with pictures of this kind

}  // namespace game::PicturesHere
