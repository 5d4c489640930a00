#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// What the game tells the service that its testers use. There is none yet: the log gets what they would miss.
namespace game {

// Something that can be seen to work, declared where it happens:
//     Snagwire::Goal("A race can be lost", "...", "Stand still").Category("Racing").IsTrue(place > 1, "always first");
struct GoalBuilder {
    std::string key, text, instructions;
    std::string group = {};

    GoalBuilder& Category(std::string_view group) { return this->group = group, *this; }
    void IsTrue(bool actual, std::string_view whenMissed) const;
};

namespace Snagwire {

inline GoalBuilder Goal(std::string key, std::string description, std::string instructions) {
    return {std::move(key), std::move(description), std::move(instructions)};
}
void MemoryMark(std::string_view label);  // for the course of the memory in use
inline void HintIdle() {}                 // now is a good moment for slow work

// Who plays, and what he does. Empty names are passed over.
using Properties = std::vector<std::pair<std::string, std::string>>;
void SetContext(std::string_view key, std::string_view value);  // travels with reports; an empty value takes it out
inline void SetUserId(std::string_view) {}
inline void SetAccount(std::string_view provider, std::string_view userName, std::string_view email) {}
void LogScreen(std::string_view screenName, std::string_view previousScreen);
void LogProgression(std::string_view status, std::string_view level1, std::string_view level2);
void LogDesign(std::string_view eventId, const Properties&);
void EnterArea(std::string_view area);
void ExitArea(std::string_view area);
void RateArea(std::string_view area, int stars);  // 1 to 5
void JoinLinkedSession(std::string_view linkId, const Properties& info);
void LeaveLinkedSession();

inline void AddAttachmentRule(std::string_view name, std::string_view path, std::string_view pattern, int64_t maximumBytes) {
}  // files for bug reports. Nobody sends any yet

}  // namespace Snagwire
}  // namespace game
