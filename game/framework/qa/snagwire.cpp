#include "game/framework/qa/snagwire.h"

#include <fstream>

#include "engine/core/log.h"
#include "game/framework/qa/runtime_notes.h"

using namespace engine;

namespace game {

namespace Snagwire {
namespace {

using Texts = std::map<std::string, std::string>;

void Put(Texts& texts, std::string_view key, std::string_view value) {
    if (value.empty()) texts.erase(std::string(key));
    else texts[std::string(key)] = value;
}

// Some notes are set several times a second, so only changes are passed on.
void Put(Texts RuntimeNotes::* texts, std::string_view key, std::string_view value) {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    const auto known = (notes.*texts).find(std::string(key));
    if (known == (notes.*texts).end() ? value.empty() : known->second == value) return;
    Put(notes.*texts, key, value);
    notes.version++;
}

// "mode=drag trucks=4"
std::string InOneLine(const Properties& data) {
    std::string line;
    for (const auto& [key, value] : data) line += (line.empty() ? "" : " ") + key + "=" + value;
    return line;
}

// Events aren't analysed anywhere. They are noted as steps, which reports list.
void LogTypedEvent(std::string_view type, std::string_view name, const Json::Map& event) {
    SnagwireRuntime::PushBreadcrumb(type, name, event.IsEmpty() ? "" : Json(event).Serialize());
}

// Pages in use, of 4 KiB, as the kernel counts them.
int MegabytesInUse() {
    int64_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return int(resident >> 8);
}

}  // namespace

// ---- Reports

void Report(std::string_view title, std::string_view description, std::string_view type,
            std::vector<SnagwireAttachment> attachments, const Properties& context) {
    SnagwireReport report{std::string(type), std::string(title), std::string(description)};
    report.attachments = std::move(attachments);
    for (const auto& [key, value] : context) report.extra.Set(key, value);
    SnagwireRuntime::ReportBug(std::move(report));
}

void ReportFromGoal(std::string_view goalId, std::string_view goalText, std::string_view description) {
    const std::string title = goalText.empty() ? "QA goal report" : "Goal: " + std::string(goalText);
    Report(title, description, "bug", {}, {{"qz.goalId", std::string(goalId)}});
}

void Breadcrumb(std::string_view category, std::string_view message, const Properties& data) {
    SnagwireRuntime::PushBreadcrumb(category, message, InOneLine(data));
}

void MemoryMark(std::string_view label) {
    if (SnagwireRuntime::started) SnagwireRuntime::PushBreadcrumb("memory", label, std::to_string(MegabytesInUse()) + " MB");
}

// ---- Who plays

void SetTag(std::string_view key, std::string_view value) {
    if (!key.empty()) Put(&RuntimeNotes::tags, key, value);
}
void SetContext(std::string_view key, std::string_view value) {
    if (!key.empty()) Put(&RuntimeNotes::context, key, value);
}
void SetUserId(std::string_view id) {
    RuntimeNotes::Get().Change([&](RuntimeNotes& notes) { notes.userId = id; });
}
void SetAccount(std::string_view provider, std::string_view userName, std::string_view email) {
    if (provider.empty() || userName.empty()) return;
    RuntimeNotes::Get().Change(
        [&](RuntimeNotes& notes) { notes.accounts[std::string(provider)] = {std::string(userName), std::string(email)}; });
}

// ---- What the player does

void LogScreen(std::string_view screenName, std::string_view previousScreen) {
    if (screenName.empty()) return;
    Json::Map event{{"screenName", screenName}};
    if (!previousScreen.empty()) event.Set("previousScreen", previousScreen);
    LogTypedEvent("screen_view", screenName, event);
}

void LogProgression(std::string_view status, std::string_view level1, std::string_view level2) {
    if (status.empty() || level1.empty()) return;
    const std::string path = std::string(level1) + (level2.empty() ? "" : "/") + std::string(level2);
    LogTypedEvent("progression", path, {{"progStatus", status}, {"progPath", path}});
}

void LogResource(std::string_view flow, std::string_view currency, int64_t amount, std::string_view itemType,
                 std::string_view itemId) {
    if (flow.empty() || currency.empty()) return;
    Json::Map event{{"resourceFlow", flow}, {"currency", currency}, {"amountMicros", amount * 1'000'000}};
    if (!itemType.empty()) event.Set("itemType", itemType);
    if (!itemId.empty()) event.Set("itemId", itemId);
    LogTypedEvent("resource", currency, event);
}

void LogDesign(std::string_view eventId, const Properties& properties) {
    if (eventId.empty() || !SnagwireRuntime::started) return;
    Json::Map event{{"name", eventId}}, given;
    for (const auto& [key, value] : properties) given.Set(key, value);
    if (!given.IsEmpty()) event.Set("properties", given);
    {
        RuntimeNotes& notes = RuntimeNotes::Get();
        const std::lock_guard lock(notes.mutex);
        if (!notes.context.empty()) event.Set("context", Json::Map::Of(notes.context));
    }
    LogTypedEvent("design", eventId, event);
}

void EnterArea(std::string_view area) {
    if (!area.empty()) LogTypedEvent("area", area, {{"areaAction", "enter"}});
}
void ExitArea(std::string_view area) { LogTypedEvent("area", area, {{"areaAction", "exit"}}); }
void RateArea(std::string_view area, int stars) {
    if (!area.empty() && stars >= 1 && stars <= 5)
        LogTypedEvent("area", area, {{"areaAction", "rate"}, {"area", area}, {"score", stars}});
}

// ---- Playing together

void JoinLinkedSession(std::string_view linkId, const Properties& info) {
    if (linkId.empty()) return;
    RuntimeNotes::Get().Change([&](RuntimeNotes& notes) {
        notes.linkedSession = linkId;
        for (const auto& [key, value] : info) Put(notes.linkedTags, key, value);
    });
    Breadcrumb("linked-session", "joined " + std::string(linkId));
    if (SnagwireRuntime::started && SnagwireRuntime::linked) SnagwireRuntime::linked(std::string(linkId), info);
}

void LeaveLinkedSession() {
    Breadcrumb("linked-session", "left");
    RuntimeNotes::Get().Change([&](RuntimeNotes& notes) {
        notes.linkedSession.clear();
        notes.linkedTags.clear();
    });
}

std::string GetVariable(std::string_view key, std::string_view otherwise) {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    const auto found = notes.variables.find(std::string(key));
    return found == notes.variables.end() ? std::string(otherwise) : found->second;
}

void AddAttachmentRule(std::string_view name, std::string_view path, std::string_view pattern, int64_t maximumBytes) {
    if (path.empty() || pattern.empty()) return;
    const SnagwireAttachmentRule rule{std::string(name.empty() ? "rule" : name), std::string(path), std::string(pattern),
                                      maximumBytes};
    RuntimeNotes::Get().Change([&](RuntimeNotes& notes) {
        std::erase_if(notes.rules, [&](const auto& old) { return old.name == rule.name && old.path == rule.path; });
        notes.rules.push_back(rule);
    });
}

}  // namespace Snagwire
}  // namespace game
