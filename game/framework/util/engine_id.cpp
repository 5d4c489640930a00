#include "game/framework/util/engine_id.h"

#include <fmt/format.h>

#include <cstdint>
#include <ranges>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/framework/util/device_words.h"

using namespace engine;

namespace game::EngineID {
namespace {

// The names that players know their machines by depend on it.
int32_t HashOf(std::string_view text) {
    uint32_t lanes[2] = {5381, 5381};
    for (std::size_t i = 0; i < text.size(); i++) lanes[i % 2] = (lanes[i % 2] * 33) ^ uint8_t(text[i]);
    return int32_t(lanes[0] + lanes[1] * 1566083941);
}

int Choose(std::string_view text, int count) { return ((HashOf(text) % count) + count) % count; }

void Introduce() { Log::Info(fmt::format("Initialized EngineID! ID: {} | ShortID: {}", ID(), ShortID())); }
const StartupHook hook{Startup::AfterFirstScene, &Introduce};

}  // namespace

const std::string& ID() { return Application::Info().deviceId; }
std::string ShortID() { return ShortIdOf(ID()); }

std::string ShortIdOf(std::string_view id) {
    constexpr std::size_t kCut = 4;
    if (id.size() < kCut) return "InvalidShortId" + std::string(id);
    const std::string reversed(id.rbegin(), id.rend());
    return fmt::format("{}{}{}{:02}", kAdjectives[Choose(std::string_view(reversed).substr(kCut), kAdjectives.size())],
                       kColours[Choose(reversed, kColours.size())], kAnimals[Choose(id, kAnimals.size())],
                       Choose(id.substr(kCut), 100));
}

}  // namespace game::EngineID
