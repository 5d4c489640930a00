#pragma once

#include <set>
#include <string>

#include "game/editor/saving/scene_edit_data.h"

// What is written on the signs and boards of saved objects, for players whose words mustn't reach others.
namespace game {

std::set<std::string> WordsOnSigns(const SavedEntityCollection&);
void ClearSigns(SavedEntityCollection&, const std::set<std::string>& but = {});

}  // namespace game
