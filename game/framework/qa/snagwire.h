#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/bytes.h"
#include "game/framework/qa/goals.h"

// Information for the game's testers. Any thread may call these functions. Without a service for testers they do nothing.
namespace game {

// A file that is sent with a report, or data for one.
struct SnagwireAttachment {
    std::string name = {};        // empty: the name of the file
    std::string sourcePath = {};  // a file, a folder, or a pattern: "[PersistentDataPath]/Replays/**/*.json"
    bool zip = false;
    int64_t maxBytes = 0;  // below 1: 20 MB
    std::string filename = {};
    engine::Bytes data = {};  // used instead of a file
};

// Before a report goes out, the game may change its texts, add tags, or stop it.
struct SnagwireReportEvent {
    const std::string type;
    std::string title, description;
    std::map<std::string, std::string> tags = {};
    bool cancel = false;
};

namespace Snagwire {

inline std::function<void(SnagwireReportEvent&)> BeforeSend;

using Properties = std::vector<std::pair<std::string, std::string>>;

// Screens for players who need help or wish for something. Empty while nobody is there to answer: then offer no button.
inline std::function<void()> RequestHelp, RequestFeature;

// "bug" is what a person writes. `context` travels with this report only.
void Report(std::string_view title, std::string_view description, std::string_view type = "bug",
            std::vector<SnagwireAttachment> = {}, const Properties& context = {});
// Notes a step. Reports list the last ones
void Breadcrumb(std::string_view category, std::string_view message, const Properties& data = {});

inline GoalBuilder Goal(const std::string& text) { return {text, text, ""}; }
inline GoalBuilder Goal(std::string key, std::string description, std::string instructions) {
    return {std::move(key), std::move(description), std::move(instructions)};
}
void ReportFromGoal(std::string_view goalId, std::string_view goalText, std::string_view description);
void MemoryMark(std::string_view label);  // marks this moment in the graph of used memory
inline void HintIdle() {}                 // now is a good moment for slow work

// Who is playing, and what they are doing. Empty names are ignored.
void SetTag(std::string_view key, std::string_view value);  // goes into all reports
// Travels with the events of LogDesign. An empty value removes the key
void SetContext(std::string_view key, std::string_view value);
void SetUserId(std::string_view);
void SetAccount(std::string_view provider, std::string_view userName, std::string_view email);
void LogScreen(std::string_view screenName, std::string_view previousScreen);
void LogProgression(std::string_view status, std::string_view level1, std::string_view level2);
void LogResource(std::string_view flow, std::string_view currency, int64_t amount, std::string_view itemType,
                 std::string_view itemId);  // `flow`: "source" or "sink"
void LogDesign(std::string_view eventId, const Properties&);
void EnterArea(std::string_view area);
void ExitArea(std::string_view area);
void RateArea(std::string_view area, int stars);                          // 1 to 5
void JoinLinkedSession(std::string_view linkId, const Properties& info);  // ties the reports of several players together
void LeaveLinkedSession();

// A value that the testers' service sets for all games or some machines: see config.json in server/qa. Until the service has
// answered, the values of the last start apply.
std::string GetVariable(std::string_view key, std::string_view otherwise = {});

// Files that go with reports: those of this pattern, right in the folder, the newest first.
void AddAttachmentRule(std::string_view name, std::string_view path, std::string_view pattern, int64_t maximumBytes);

}  // namespace Snagwire
}  // namespace game
