#include "game/framework/qa/snagwire_runtime.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>

#include "engine/app/application.h"
#include "engine/core/date_time.h"
#include "engine/types/type.h"
#include "game/framework/core/build_info.h"
#include "game/framework/core/version.h"
#include "game/framework/qa/runtime_notes.h"
#include "game/framework/util/random_id.h"

using namespace engine;

namespace game {

RuntimeNotes& RuntimeNotes::Get() {
    static RuntimeNotes& notes = *new RuntimeNotes;  // threads may log until the very end
    return notes;
}

void SnagwireAttachmentRule::Describe(Type<SnagwireAttachmentRule>& t) {
    t.Name("VYRGames.SnagwireSdk.SnagwireConfig.AttachmentRule");
    t.Field("name", &SnagwireAttachmentRule::name);
    t.Field("path", &SnagwireAttachmentRule::path);
    t.Field("pattern", &SnagwireAttachmentRule::pattern);
    t.Field("maxBytes", &SnagwireAttachmentRule::maxBytes);
}

static void AddTags(SnagwireReport& report, const std::map<std::string, std::string>& tags) {
    for (const auto& [key, value] : tags) report.extra.Set(key, value);
}

void SnagwireRuntime::ReportBug(SnagwireReport report) {
    if (!started) return;
    if (Snagwire::BeforeSend) {
        SnagwireReportEvent event{report.type, report.title, report.description};
        Snagwire::BeforeSend(event);
        if (event.cancel) return;
        report.title = event.title, report.description = event.description;
        AddTags(report, event.tags);
    }
    receiver(std::move(report));
}

Json::Map SnagwireRuntime::Notes() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    Json::Map all{{"sessionId", SessionId()},
                  {"uptime", int64_t(DateTime::Now().SecondsSince(notes.since))},
                  {"scene", notes.scene},
                  {"version", Application::Info().version},
                  {"build", Version::Application().Full()},
                  {"buildHash", BuildInfo::Get().hash},
                  {"buildBuiltAt", BuildInfo::Get().builtAt},
                  {"tags", Json::Map::Of(notes.tags)}};
    if (!notes.userId.empty()) all.Set("userId", notes.userId);
    if (!notes.linkedSession.empty()) {
        all.Set("linkedSessionId", notes.linkedSession);
        all.Set("linkedSessionTags", Json::Map::Of(notes.linkedTags));
    }
    if (notes.clockTrip >= 0) all.Set("clockOffsetMs", notes.clockOffset);
    if (!notes.accounts.empty()) all.Set("accounts", notes.AccountList());
    if (!notes.steps.empty()) all.Set("breadcrumbs", notes.StepList());
    return all;
}

Json::Map SnagwireRuntime::Tags() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    Json::Map all = Json::Map::Of(notes.context);
    for (const auto& [key, value] : notes.tags) all.Set(key, value);
    return all;
}

uint64_t SnagwireRuntime::NotesVersion() { return RuntimeNotes::Get().version; }

void SnagwireRuntime::PushBreadcrumb(std::string_view category, std::string_view message, std::string_view data) {
    if (!started) return;
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    const auto isMark = [](const auto& step) { return step.category == "memory"; };
    if (category == "memory" && std::ranges::count_if(notes.steps, isMark) == RuntimeNotes::kMemoryMarks)
        notes.steps.erase(std::ranges::find_if(notes.steps, isMark));
    if (notes.steps.size() == RuntimeNotes::kSteps) notes.steps.pop_front();
    notes.steps.push_back({int64_t(DateTime::Now().UnixSeconds() * 1000), std::string(category), std::string(message),
                           std::string(data), notes.scene});
    notes.version++;
}

void SnagwireRuntime::SetScene(std::string_view name) {
    RuntimeNotes::Get().Change([&](RuntimeNotes& notes) { notes.scene = name; });
}
std::string SnagwireRuntime::Scene() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    return notes.scene;
}

const std::string& SnagwireRuntime::SessionId() {
    static const std::string id = RandomId();
    return id;
}

std::string SnagwireRuntime::PlayerName() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    return notes.accounts.empty() ? "" : notes.accounts.begin()->second.first;
}

void SnagwireRuntime::RecordClockSync(int64_t offset, int64_t roundTrip) {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    if (roundTrip < 0 || (notes.clockTrip >= 0 && roundTrip >= notes.clockTrip)) return;
    notes.clockOffset = offset, notes.clockTrip = roundTrip;
}

std::vector<SnagwireAttachmentRule> SnagwireRuntime::AttachmentRules() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    return notes.rules;
}

void SnagwireRuntime::SetVariables(Variables variables) {
    RuntimeNotes& notes = RuntimeNotes::Get();
    notes.Change([&](RuntimeNotes& notes) { std::swap(notes.variables, variables); });
    for (const auto& [name, before] : variables) Snagwire::SetTag("gc." + name, "");  // an empty tag is removed
    for (const auto& [name, value] : GetVariables()) Snagwire::SetTag("gc." + name, value);
}

SnagwireRuntime::Variables SnagwireRuntime::GetVariables() {
    RuntimeNotes& notes = RuntimeNotes::Get();
    const std::lock_guard lock(notes.mutex);
    return notes.variables;
}

// ---- As JSON

Json RuntimeNotes::StepList() const {
    Json::List list;
    for (const Step& step : steps) {
        Json::Map item{{"t", step.at}, {"type", "custom"}};
        for (const auto& [key, text] : {std::pair("category", &step.category), std::pair("data", &step.data),
                                        std::pair("message", &step.message), std::pair("scene", &step.scene)})
            if (!text->empty()) item.Set(key, *text);
        list.push_back(std::move(item));
    }
    return list;
}

Json RuntimeNotes::AccountList() const {
    Json::List list;
    for (const auto& [provider, account] : accounts) {
        Json::Map item{{"provider", provider}, {"username", account.first}};
        if (!account.second.empty()) item.Set("email", account.second);
        list.push_back(std::move(item));
    }
    return list;
}

}  // namespace game
