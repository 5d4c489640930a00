#include "game/framework/util/engine_id.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdint>
#include <span>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/framework/util/device_words.h"

using namespace engine;

namespace game::EngineID {
namespace {

// Never change this: the names by which players know their machines depend on it.
int32_t HashOf(std::string_view text) {
    uint32_t lanes[2] = {5381, 5381};
    for (std::size_t i = 0; i < text.size(); i++) lanes[i % 2] = (lanes[i % 2] * 33) ^ uint8_t(text[i]);
    return int32_t(lanes[0] + lanes[1] * 1566083941);
}

int Choose(std::string_view text, int count) { return ((HashOf(text) % count) + count) % count; }

// The tables hold what no player wants to be called, and what would insult others beside a colour: words for peoples, faiths,
// bodies, illnesses and sex. They can't leave the tables, or machines that are known by their id would get another one.
constexpr std::string_view kNoNames[] = {
    // sorted
    // clang-format off
    "Abnormal", "Abusive", "Addicted", "Alcoholic", "Alluring", "Ape", "Baboon", "Barbarous", "Bawdy", "Chimpanzee", "Chunky",
    "Cloistered", "Cockroach", "Demonic", "Deranged", "Devilish", "Disgusting", "Drunk", "Dysfunctional", "Elderly", "Erect",
    "Fanatical", "Godly", "Gorilla", "Hallowed", "Hateful", "Heavenly", "Homeless", "Human", "Idiotic", "Ill", "Jobless",
    "Lame", "Lewd", "Limping", "Louse", "Macho", "Male", "Mandrill", "Maniacal", "Moaning", "Monkey", "Mute", "Nappy",
    "Naughty", "Obeisant", "Obscene", "Pale", "Penitent", "Petite", "Phobic", "Psychotic", "Puny", "Racial", "Repulsive",
    "Righteous", "Scandalous", "Scrawny", "Sick", "Skinny", "Sordid", "Spiritual", "Statuesque", "Stereotyped", "Stupid",
    "Taboo", "Toothsome", "Ugliest", "Ugly", "Unhealthy", "Unsightly", "Uppity", "Vagabond", "Voiceless", "Vulgar",
    "Worthless", "Xenophobic"
    // clang-format on
};

// The word itself, or the first one behind it that can be in a name.
std::string_view Kind(std::span<const std::string_view> words, int at) {
    while (std::ranges::binary_search(kNoNames, words[std::size_t(at)])) at = (at + 1) % int(words.size());
    return words[std::size_t(at)];
}
std::string_view Any(std::span<const std::string_view> words, int at) { return words[std::size_t(at)]; }

std::string Describe(std::string_view id, std::string_view (*word)(std::span<const std::string_view>, int)) {
    constexpr std::size_t kCut = 4;
    if (id.size() < kCut) return "InvalidShortId" + std::string(id);
    const std::string reversed(id.rbegin(), id.rend());
    return fmt::format("{}{}{}{:02}",
                       word(kAdjectives, Choose(std::string_view(reversed).substr(kCut), int(kAdjectives.size()))),
                       word(kColours, Choose(reversed, int(kColours.size()))),
                       word(kAnimals, Choose(id, int(kAnimals.size()))), Choose(id.substr(kCut), 100));
}

void Introduce() { Log::Info(fmt::format("Initialized EngineID! ID: {} | ShortID: {}", ID(), ShortID())); }
const StartupHook hook{Startup::AfterFirstScene, &Introduce};

}  // namespace

const std::string& ID() { return Application::Info().deviceId; }
std::string ShortID() { return ShortIdOf(ID()); }

std::string ShortIdOf(std::string_view id) { return Describe(id, &Any); }

std::string PlayerName() { return PlayerNameOf(ID()); }
std::string PlayerNameOf(std::string_view id) { return Describe(id, &Kind); }

}  // namespace game::EngineID
