#include "game/framework/util/profanity_filter.h"

#include <nlohmann/json.hpp>
#include <numeric>
#include <set>
#include <sstream>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"

using namespace engine;

namespace game {
namespace {

struct ProfanityData {
    std::set<std::string> badWords;
    std::vector<std::string> replacementWords;
};

ProfanityData Load() try {
    const std::optional<Bytes> file = Assets::Read("Multiplayer/ProfanityFilter/ProfanityWords.json");
    if (!file) return Log::Error("Profanity list JSON file not found"), ProfanityData();
    const auto lists = nlohmann::json::parse(AsText(*file));
    return {lists.at("badWords"), lists.at("replacementWords")};
} catch (const std::exception& failure) {
    Log::Error(std::string("Failed to load profanity list: ") + failure.what());
    return {};
}

std::string Normalised(std::string_view word) {
    std::string plain;
    for (const unsigned char c : word)
        // Without std::tolower, which depends on the system's language
        if (c >= 'A' && c <= 'Z') plain += char(c - 'A' + 'a');
        else if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) plain += char(c);
    return plain;
}

// `choose` picks one of so many for a word.
std::string Clean(std::string_view text, auto&& choose) {
    static const ProfanityData lists = Load();
    const auto harmless = [&](std::string_view word) {
        const std::vector<std::string>& words = lists.replacementWords;
        return words.empty() ? "love" : words[std::size_t(choose(word, int(words.size())))];
    };
    std::string clean;
    std::istringstream words{std::string(text)};
    for (std::string word; words >> word;)
        clean += (clean.empty() ? "" : " ") + (lists.badWords.contains(Normalised(word)) ? harmless(word) : word);
    return clean;
}

}  // namespace

std::string LocalProfanityFilter::CleanProfanities(std::string_view text) {
    return Clean(text, [](std::string_view, int count) { return Random::Shared().Range(0, count); });
}

std::string LocalProfanityFilter::CleanName(std::string_view name) {
    return Clean(name, [](std::string_view word, int count) {
        return std::accumulate(word.begin(), word.end(), 0, [](int sum, unsigned char letter) { return sum + letter; }) %
               count;
    });
}

}  // namespace game
