#include "game/framework/util/scoring.h"

#include <fmt/format.h>
#include <map>

#include "engine/core/log.h"

namespace game {

using Ids = std::map<std::string, std::string, std::less<>>;

// The game is not registered with a service yet, so the ids are its own: numbered in this order. Add new ones at the end.
static Ids NumberIds() {
    Ids ids;
    const auto add = [&](std::string key) { ids.emplace(std::move(key), fmt::format("GravelmawScoring{:02}", ids.size())); };
    const auto addLevels = [&](int first, int last) {
        for (const char* event : {"DRAG", "FREESTYLE"})
            for (int level = first; level <= last; level++) add(fmt::format("{}_{}", event, level));
    };
    addLevels(1, 28);
    for (const char* key : {"TOTAL_FREESTYLE", "TOTAL_DRAG", "LOSEWHEELS", "ONEMILLION", "FIRSTREPAIR", "FIRSTDAMAGE",
                            "OWN1000", "OWN5", "200SLAP", "200AIR", "100DRIFT", "LEVELS"})
        add(key);
    addLevels(29, 32);
    addLevels(33, 40);
    return ids;
}

std::string Scoring::GetKey(std::string_view key) {
    static const Ids ids = NumberIds();
    if (const auto found = ids.find(key); found != ids.end()) return found->second;
    engine::Log::Error(fmt::format("Unable to locate Scoring.GetKey({})", key));
    return {};
}

}  // namespace game
