#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/list.h"
#include "engine/core/task.h"

namespace engine {

// A place with a relay.
struct Region {
    std::string key;
    std::string address;  // "host:port"; empty: inside this process, so nobody else can join
};

struct RegionPing {
    std::string region;
    int milliseconds = 0;
};

namespace Regions {

inline std::vector<Region> all{{"local", ""}};  // the game may name others before it starts a session

std::optional<Region> Find(std::string_view key);  // empty: the first
Task<List<RegionPing>> Measure();                  // only contains regions that answer within a few seconds

}  // namespace Regions
}  // namespace engine
