#include "game/framework/util/profanity_filter.h"

#include <nlohmann/json.hpp>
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
        if (c >= 'A' && c <= 'Z') plain += char(c - 'A' + 'a');  // whatever the system's language makes of them
        else if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) plain += char(c);
    return plain;
}

}  // namespace

std::string LocalProfanityFilter::CleanProfanities(std::string_view text) {
    static const ProfanityData lists = Load();
    const auto harmless = [](const std::vector<std::string>& words) {
        return words.empty() ? "love" : words[std::size_t(Random::Shared().Range(0, int(words.size())))];
    };
    std::string clean;
    std::istringstream words{std::string(text)};
    for (std::string word; words >> word;)
        clean += (clean.empty() ? "" : " ") +
                 (lists.badWords.contains(Normalised(word)) ? harmless(lists.replacementWords) : word);
    return clean;
}

}  // namespace game
