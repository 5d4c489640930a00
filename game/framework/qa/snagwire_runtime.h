#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object.h"
#include "game/framework/io/json.h"
#include "game/framework/qa/snagwire.h"

// Everything that the game has reported through Snagwire, for the code that makes reports of it. Any thread.
namespace game {

struct SnagwireReport {
    std::string type, title, description;
    Json::Map extra = {};  // become tags of the report
    std::vector<SnagwireAttachment> attachments = {};
    engine::Ref<engine::Object> about = {};  // the object whose state is added to the report
};

struct SnagwireAttachmentRule {
    std::string name = "saves", path = "[PersistentDataPath]", pattern = "*";
    int64_t maxBytes = 1 << 20;

    static void Describe(engine::Type<SnagwireAttachmentRule>&);
};

namespace SnagwireRuntime {

inline std::atomic<bool> started = false;  // true: somebody receives reports. Before that, steps and events are dropped
// Set both before `started`.
inline std::function<void(SnagwireReport)> receiver;
inline std::function<void(std::string id, Snagwire::Properties)> linked;  // the player is with others now

// Sends a report. All reports go through this function.
void ReportBug(SnagwireReport);

// Tags, the last 128 steps, the scene, the player and the session, by the names that they have in a report.
Json::Map Notes();
Json::Map Tags();         // includes the context. If both have a key, the tag counts
uint64_t NotesVersion();  // grows with each change

void PushBreadcrumb(std::string_view category, std::string_view message, std::string_view data);
void SetScene(std::string_view name);
std::string Scene();
const std::string& SessionId();  // new for each run of the game
std::string PlayerName();        // the name of the player's account; empty without one

// How far the service's clock is ahead of this machine's, and how long the question was under way; both in ms. Of several
// answers the quickest counts. Reports tell it, so that those of several machines can be put in order.
void RecordClockSync(int64_t offset, int64_t roundTrip);

std::vector<SnagwireAttachmentRule> AttachmentRules();

using Variables = std::map<std::string, std::string>;
void SetVariables(Variables);  // for Snagwire::GetVariable; reports carry them as "gc.NAME"
Variables GetVariables();

}  // namespace SnagwireRuntime
}  // namespace game
