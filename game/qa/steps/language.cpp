#include "game/framework/localization/language.h"
#include "engine/core/tour.h"

// What tours may say: language ar
namespace game {

using namespace engine;

static Task<> Speak(std::vector<std::string> words) {
    const LanguageInfo* language = words.size() == 1 ? Language::FindSupportedLanguage(words[0]) : nullptr;
    if (!language) throw ArgumentError("Say the code of a language that the game knows: en, ar");
    Language::SetLanguage(language->language);
    co_return;
}

static const TourStep speak{"language", &Speak};

}  // namespace game
