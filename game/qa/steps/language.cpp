// What tours may say of languages:
//     language ar            English texts in steps then mean what the game shows for them
//     language machine       the machine's language, or English if the game doesn't have it
//     expect translated      since the start, no key was shown for want of its text
//     list untranslated      into the log: what the language lacks, as rows for its table, and all that stood on the screen in
//                            Latin letters: names, and texts that nobody looks up
#include "game/framework/localization/language.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <map>
#include <optional>
#include <set>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/ui/survey.h"
#include "engine/ui/wordings.h"
#include "game/framework/localization/localization_service.h"
#include "game/framework/localization/right_to_left.h"

namespace game {
namespace {

using namespace engine;

// What the game has shown since its start, and in which words.
struct Heard {
    std::map<std::string, std::set<std::string>, std::less<>> shown;  // by the English text
    std::map<std::string, std::string, std::less<>> untranslated;     // English texts by their keys
    std::set<std::string, std::less<>> keys;                          // keys that were shown for want of a text
    std::set<std::string> latin;                                      // on the screen, while the game spoke Arabic
} heard;

// Whether the text looks like a key, such as "menu_quit".
bool LooksLikeKey(std::string_view text) {
    return text.contains('_') && std::ranges::all_of(text, [](unsigned char c) {
               return std::islower(c) || std::isdigit(c) || c == '_' || c == '.';
           });
}

// On a machine that speaks "long", English texts are as long as those of any language. See tools/tours.
bool isLong = false;

// With vowels twice, a text is a third longer: like German or Finnish. Tags and places for arguments stay.
std::string Stretched(std::string_view text) {
    std::string longer;
    int depth = 0;
    for (const char c : text) {
        depth += (c == '<' || c == '{' || c == '[') - (c == '>' || c == '}' || c == ']');
        longer += c;
        if (!depth && std::string_view("aeiouAEIOU").contains(c)) longer += c;
    }
    return longer;
}

void Listen(const Language::Lookup& lookup) {
    if (isLong) lookup.shown = Stretched(lookup.shown);
    if (lookup.shown == lookup.key && LooksLikeKey(lookup.key)) heard.keys.emplace(lookup.key);
    if (Language::CurrentLanguage() != LanguageId::English && !lookup.isTranslated && lookup.key != LanguageKey::kRawFormat)
        heard.untranslated.emplace(lookup.key, lookup.english);
    if (lookup.shown == lookup.english) return;
    auto& shown = heard.shown[lookup.english];
    shown.insert(lookup.shown);
    if (HasRightToLeft(lookup.shown))
        shown.insert(Reversed(lookup.shown));  // labels on canvases hold such texts in reverse order
}

// Whether there is a word of three letters or more, and not only "A", "LB" or "HP".
bool HasWords(std::string_view text) {
    int letters = 0;
    bool inTag = false;
    for (const char c : text) {
        inTag = c == '<' || (inTag && c != '>');
        letters = !inTag && std::isalpha(static_cast<unsigned char>(c)) ? letters + 1 : 0;
        if (letters >= 3) return true;
    }
    return false;
}

std::optional<bool> hasLanguages;  // tests may have no content of the game

void Read() {
    if (Time::Frame() % 15 != 0) return;
    if (!hasLanguages) hasLanguages = Config::TryGet<LanguageConfig>() != nullptr;
    if (!*hasLanguages || Language::CurrentLanguage() != LanguageId::Arabic) return;
    for (std::string& text : ui::FindTexts())
        if (HasWords(text) && !HasRightToLeft(text)) heard.latin.insert(std::move(text));
}
Subscription reading;

std::vector<std::string> Wordings(std::string_view english, bool isWhole) {
    std::vector<std::string> all;
    for (const auto& [text, shown] : heard.shown)
        if (isWhole ? text == english : text.contains(english)) all.insert(all.end(), shown.begin(), shown.end());
    return all;
}

const StartupHook hook{Startup::Earliest, [] {
                           const char* const locale = std::getenv("LC_ALL");
                           heard = {};
                           hasLanguages.reset();
                           isLong = locale && std::string_view(locale) == "long";
                           if (!Application::Info().headless || Application::Info().content.empty()) return;
                           Language::onLookup = &Listen;
                           ui::wordings = &Wordings;
                           reading = Loop::Add(Stage::End, 0, &Read);
                       }};

Task<> Speak(std::vector<std::string> words) {
    if (words.size() != 1) words = {""};
    const bool asMachine = words[0] == "machine";
    const LanguageId machine = asMachine ? LanguageCalled(Machine::Facts().language) : LanguageId::Unknown;
    const LanguageInfo* language = Language::FindSupportedLanguage(words[0]);
    if (asMachine) language = Language::FindSupportedLanguage(Language::Supported(machine) ? machine : LanguageId::English);
    if (!language) throw ArgumentError("Say the code of a language that the game knows: en, ar");
    Language::SetLanguage(language->language);
    co_return;
}
const TourStep speak{"language", &Speak};

Task<> ExpectTranslated(std::vector<std::string>) {
    std::string all;
    for (const std::string& key : heard.keys) all += " " + key;
    if (!all.empty()) throw Error("These keys have no text:" + all);
    co_return;
}
const TourStep expectTranslated{"expect translated", &ExpectTranslated};

Task<> ListUntranslated(std::vector<std::string>) {
    for (const auto& [key, english] : heard.untranslated) Log::Info("[untranslated] " + key + "," + english);
    for (const std::string& text : heard.latin) Log::Info("[latin] " + text);
    co_return;
}
const TourStep listUntranslated{"list untranslated", &ListUntranslated};

}  // namespace
}  // namespace game
