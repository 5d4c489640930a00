#include "game/driving/hud/trick_names.h"

#include <cctype>

namespace game {

// The keys have a beginning of their own: "SAVE" alone is a button.
LanguageKey NameOf(const Trick& trick) {
    std::string key = "trick_";
    for (const char c : trick.name) key += c == ' ' ? '_' : char(std::tolower(c));
    return {key, trick.name};
}

}  // namespace game
