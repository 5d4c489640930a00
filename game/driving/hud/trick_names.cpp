#include "game/driving/hud/trick_names.h"

#include <cctype>

namespace game {

// Keys of trick names begin with "trick_", since "SAVE" alone is a button's text.
LanguageKey NameOf(const Trick& trick) {
    std::string key = "trick_";
    for (const char c : trick.name) key += c == ' ' ? '_' : char(std::tolower(c));
    return {key, trick.name};
}

}  // namespace game
