#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "game/framework/names.h"

// What the game tells the service that its testers use. There is none yet: the log gets what they would miss.
namespace VYRGames::SnagwireSdk {

// Something that can be seen to work, declared where it happens:
//     Snagwire::Goal("A race can be lost", "...", "Stand still").Category("Racing").IsTrue(place > 1, "always first");
struct GoalBuilder {
    std::string Key, Text, Instructions;
    std::string Group = {};

    GoalBuilder& Category(std::string_view group) { return Group = group, *this; }
    void IsTrue(bool actual, std::string_view whenMissed) const;
};

namespace Snagwire {

inline GoalBuilder Goal(std::string key, std::string description, std::string instructions) {
    return {std::move(key), std::move(description), std::move(instructions)};
}
void MemoryMark(std::string_view label);  // for the course of the memory in use
inline void AddAttachmentRule(std::string_view name, std::string_view path, std::string_view pattern, int64_t maximumBytes) {
}  // files for bug reports. Nobody sends any yet

}  // namespace Snagwire
}  // namespace VYRGames::SnagwireSdk

namespace game {
using namespace VYRGames::SnagwireSdk;
}
