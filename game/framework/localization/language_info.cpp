#include "game/framework/localization/language_info.h"

#include <algorithm>

#include "engine/types/type.h"

namespace game {
namespace {

constexpr std::string_view kNames[] = {
    "Afrikaans",  "Arabic",   "Basque",  "Belarusian",    "Bulgarian",  "Catalan",           "Chinese",
    "Czech",      "Danish",   "Dutch",   "English",       "Estonian",   "Faroese",           "Finnish",
    "French",     "German",   "Greek",   "Hebrew",        "Hungarian",  "Icelandic",         "Indonesian",
    "Italian",    "Japanese", "Korean",  "Latvian",       "Lithuanian", "Norwegian",         "Polish",
    "Portuguese", "Romanian", "Russian", "SerboCroatian", "Slovak",     "Slovenian",         "Spanish",
    "Swedish",    "Thai",     "Turkish", "Ukrainian",     "Vietnamese", "ChineseSimplified", "ChineseTraditional",
    "Hindi",      "Unknown",
};

// All but Hindi, which only has a name: devices may use it.
constexpr LanguageInfo kKnown[] = {
    {LanguageId::English, "en", 1033},
    {LanguageId::Unknown, "en", 1033},
    {LanguageId::Afrikaans, "af", 1078},
    {LanguageId::Arabic, "ar", 15361, true},
    {LanguageId::Basque, "eu", 1069},
    {LanguageId::Belarusian, "by", 1059},  // not "be", since stored settings have "by"
    {LanguageId::Bulgarian, "bg", 1026},
    {LanguageId::Catalan, "ca", 1027},
    {LanguageId::Chinese, "zh", 2052},
    {LanguageId::ChineseSimplified, "zh", 4},
    {LanguageId::ChineseTraditional, "zh-Hant", 31748},
    {LanguageId::Czech, "cs", 1029},
    {LanguageId::Danish, "da", 1030},
    {LanguageId::Dutch, "nl", 1043},
    {LanguageId::Estonian, "et", 1061},
    {LanguageId::Faroese, "fo", 1080},
    {LanguageId::Finnish, "fi", 1035},
    {LanguageId::French, "fr", 1036},
    {LanguageId::German, "de", 1031},
    {LanguageId::Greek, "el", 1032},
    {LanguageId::Hebrew, "he", 1037, true},
    {LanguageId::Hungarian, "hu", 1038},
    {LanguageId::Icelandic, "is", 1039},
    {LanguageId::Indonesian, "id", 1057},
    {LanguageId::Italian, "it", 1040},
    {LanguageId::Japanese, "ja", 1041},
    {LanguageId::Korean, "ko", 1042},
    {LanguageId::Latvian, "lv", 1062},
    {LanguageId::Lithuanian, "lt", 1063},
    {LanguageId::Norwegian, "no", 1044},
    {LanguageId::Polish, "pl", 1045},
    {LanguageId::Portuguese, "pt", 1046},
    {LanguageId::Romanian, "ro", 1048},
    {LanguageId::Russian, "ru", 1049},
    {LanguageId::SerboCroatian, "sh", 3098},
    {LanguageId::Slovak, "sk", 1051},
    {LanguageId::Slovenian, "sl", 1060},
    {LanguageId::Spanish, "es", 3082},
    {LanguageId::Swedish, "sv", 1053},
    {LanguageId::Thai, "th", 1054},
    {LanguageId::Turkish, "tr", 1055},
    {LanguageId::Ukrainian, "uk", 1058},
    {LanguageId::Vietnamese, "vi", 1066},
};

}  // namespace

std::string_view NameOf(LanguageId language) { return kNames[int(language)]; }

LanguageId LanguageCalled(std::string_view name) {
    const auto found = std::ranges::find(kNames, name);
    return found == std::end(kNames) ? LanguageId::Unknown : LanguageId(found - kNames);
}

std::optional<LanguageInfo> LanguageInfo::TryGetLanguageInfo(LanguageId language) {
    const auto found = std::ranges::find(kKnown, language, &LanguageInfo::language);
    return found == std::end(kKnown) ? std::nullopt : std::optional(*found);
}

void Describe(engine::Type<LanguageId>& t) {
    t.Name("VYRFramework.LanguageId");
    t.Value("Afrikaans", LanguageId::Afrikaans);
    t.Value("Arabic", LanguageId::Arabic);
    t.Value("Basque", LanguageId::Basque);
    t.Value("Belarusian", LanguageId::Belarusian);
    t.Value("Bulgarian", LanguageId::Bulgarian);
    t.Value("Catalan", LanguageId::Catalan);
    t.Value("Chinese", LanguageId::Chinese);
    t.Value("Czech", LanguageId::Czech);
    t.Value("Danish", LanguageId::Danish);
    t.Value("Dutch", LanguageId::Dutch);
    t.Value("English", LanguageId::English);
    t.Value("Estonian", LanguageId::Estonian);
    t.Value("Faroese", LanguageId::Faroese);
    t.Value("Finnish", LanguageId::Finnish);
    t.Value("French", LanguageId::French);
    t.Value("German", LanguageId::German);
    t.Value("Greek", LanguageId::Greek);
    t.Value("Hebrew", LanguageId::Hebrew);
    t.Value("Hungarian", LanguageId::Hungarian);
    t.Value("Icelandic", LanguageId::Icelandic);
    t.Value("Indonesian", LanguageId::Indonesian);
    t.Value("Italian", LanguageId::Italian);
    t.Value("Japanese", LanguageId::Japanese);
    t.Value("Korean", LanguageId::Korean);
    t.Value("Latvian", LanguageId::Latvian);
    t.Value("Lithuanian", LanguageId::Lithuanian);
    t.Value("Norwegian", LanguageId::Norwegian);
    t.Value("Polish", LanguageId::Polish);
    t.Value("Portuguese", LanguageId::Portuguese);
    t.Value("Romanian", LanguageId::Romanian);
    t.Value("Russian", LanguageId::Russian);
    t.Value("SerboCroatian", LanguageId::SerboCroatian);
    t.Value("Slovak", LanguageId::Slovak);
    t.Value("Slovenian", LanguageId::Slovenian);
    t.Value("Spanish", LanguageId::Spanish);
    t.Value("Swedish", LanguageId::Swedish);
    t.Value("Thai", LanguageId::Thai);
    t.Value("Turkish", LanguageId::Turkish);
    t.Value("Ukrainian", LanguageId::Ukrainian);
    t.Value("Vietnamese", LanguageId::Vietnamese);
    t.Value("ChineseSimplified", LanguageId::ChineseSimplified);
    t.Value("ChineseTraditional", LanguageId::ChineseTraditional);
    t.Value("Hindi", LanguageId::Hindi);
    t.Value("Unknown", LanguageId::Unknown);
}

}  // namespace game
