#include "game/framework/qa/snagwire.h"

#include <fmt/ranges.h>

#include "engine/core/log.h"

using namespace engine;

namespace game {

void GoalBuilder::IsTrue(bool actual, std::string_view whenMissed) const {
    if (!actual) Log::Warning("[Snagwire] " + key + ": " + std::string(whenMissed));
}

void Snagwire::MemoryMark(std::string_view label) { Log::Info("[Snagwire] memory mark: " + std::string(label)); }

static void Note(std::string_view what, std::string_view name, std::string_view details = {}) {
    if (!name.empty()) Log::Info(fmt::format("[Snagwire] {}: {}{}{}", what, name, details.empty() ? "" : " ", details));
}

void Snagwire::SetContext(std::string_view key, std::string_view value) { Note("context", key, value); }
void Snagwire::LogScreen(std::string_view screenName, std::string_view previousScreen) {
    Note("screen", screenName, previousScreen);
}
void Snagwire::LogProgression(std::string_view status, std::string_view level1, std::string_view level2) {
    Note(status, level1, level2);
}
void Snagwire::LogDesign(std::string_view eventId, const Properties& properties) {
    Note("design", eventId, fmt::format("{}", properties));
}
void Snagwire::EnterArea(std::string_view area) { Note("enter", area); }
void Snagwire::ExitArea(std::string_view area) { Note("exit", area); }
void Snagwire::RateArea(std::string_view area, int stars) {
    if (stars >= 1 && stars <= 5) Note("rate", area, std::to_string(stars));
}
void Snagwire::JoinLinkedSession(std::string_view linkId, const Properties& info) {
    Note("join", linkId, fmt::format("{}", info));
}
void Snagwire::LeaveLinkedSession() { Note("leave", "linked-session"); }

}  // namespace game
