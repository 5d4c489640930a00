#include "game/editor/saving/sign_words.h"

namespace game {

// The names under which flat and solid texts and the lamps of stadiums save their text.
static constexpr const char* kKeys[] = {"text", "bannertext"};

static void EachText(auto& objects, auto use) {
    for (auto& object : objects.entities)
        for (auto& [part, values] : object.propertyMaps)
            for (const char* key : kKeys)
                if (const auto found = values.find(key); found != values.end())
                    if (const auto* text = found->second.template As<std::string>()) use(found->second, *text);
}

std::set<std::string> WordsOnSigns(const SavedEntityCollection& objects) {
    std::set<std::string> words;
    EachText(objects, [&](const auto&, const std::string& text) { words.insert(text); });
    return words;
}

void ClearSigns(SavedEntityCollection& objects, const std::set<std::string>& but) {
    EachText(objects, [&](auto& value, const std::string& text) {
        if (!but.contains(text)) value = std::string();
    });
}

}  // namespace game
