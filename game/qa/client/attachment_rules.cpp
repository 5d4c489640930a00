#include "game/qa/client/attachment_rules.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <optional>
#include <set>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/static_path.h"
#include "game/qa/reports/report_attachments.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kFolder = "snagwire_managed_attachments";
constexpr int64_t kLargestText = 1 << 20, kLargestZip = 64 << 20;
constexpr int kLeastPeriod = 5;  // seconds

struct Rule {
    std::string id, name, type, target;
    std::set<std::string, std::less<>> schedule;
    Task<> repeating = {};  // stops when the rule is destroyed
};
using RulePtr = std::shared_ptr<const Rule>;
using Rules = std::vector<std::shared_ptr<Rule>>;
Rules& All() {
    static Rules& all = *new Rules;
    return all;
}

void Warn(const Rule& rule, const std::string& why) {
    Log::Warning("[Snagwire.AttachmentRuleRunner] rule '" + rule.name + "' (" + rule.type + ") failed: " + why);
}

// ---- What a rule gives

std::string SafeFileName(std::string name) {
    for (char& c : name)
        if (!std::isalnum(uint8_t(c)) && c != '-' && c != '.' && c != '_') c = '_';
    return name.empty() ? "rule" : name;
}

Task<> Stage(RulePtr rule, const char* ending, Bytes bytes, int64_t most) {
    const std::string file = SafeFileName(rule->name) + ending;
    co_await Workers::Run([path = Files::In(Application::Info().cache / kFolder, file), bytes = std::move(bytes)] {
        std::filesystem::create_directories(path.parent_path());
        Files::Replace(path, bytes);
    });
    Snagwire::AddAttachmentRule("managed:" + rule->name, std::string("[TemporaryCachePath]/") + kFolder, file, most);
}
Task<> Stage(RulePtr rule, std::string text) {
    const Span bytes = AsBytes(text);
    return Stage(std::move(rule), ".json", Bytes(bytes.begin(), bytes.end()), kLargestText);
}

// Sends a value of the program, such as "Time:scale".
Task<> Reflect(RulePtr rule) {
    const std::size_t colon = rule->target.find(':');
    if (colon == std::string::npos || rule->target.find(':', colon + 1) != std::string::npos) co_return;
    const Json value = StaticValue(rule->target.substr(0, colon) + "." + rule->target.substr(colon + 1));
    co_await Stage(rule, value.Serialize());
}

Task<> Script(RulePtr rule) {
    const RemoteReply reply = co_await RemoteRoute::Ask(RemoteRequest("POST", "/run", rule->target));
    const Json::Map answer = Json::ParseObject(reply.body);
    if (answer.GetBool("ok")) co_await Stage(rule, answer["output"].Serialize());
    else Warn(*rule, reply.body);
}

Task<> Zip(RulePtr rule) {
    if (!rule->target.starts_with('[') || rule->target.contains("..")) co_return;
    StagedAttachments staged = co_await Workers::Run([path = rule->target] {
        return StageAttachments({{.name = "zip", .sourcePath = path, .zip = true, .maxBytes = kLargestZip}});
    });
    if (!staged.files.empty()) co_await Stage(rule, ".zip", std::move(staged.files[0].bytes), kLargestZip);
    else if (!staged.statuses.empty()) Warn(*rule, staged.statuses[0].reason);
}

constexpr std::pair<std::string_view, Task<> (*)(RulePtr)> kTypes[] = {
    {"reflect", &Reflect}, {"script", &Script}, {"zip", &Zip}};

Task<> RunOnce(std::shared_ptr<Rule> rule) {
    try {
        co_await std::ranges::find(kTypes, rule->type, [](const auto& each) { return each.first; })->second(rule);
    } catch (const std::exception& failure) {
        Warn(*rule, failure.what());
    }
}

// ---- When it does

std::set<std::string, std::less<>> SplitSchedule(std::string_view text) {
    std::set<std::string, std::less<>> all;
    while (!text.empty()) {
        std::string_view token = text.substr(0, text.find(','));
        text.remove_prefix(std::min(token.size() + 1, text.size()));
        while (token.starts_with(' ')) token.remove_prefix(1);
        while (token.ends_with(' ')) token.remove_suffix(1);
        if (!token.empty()) all.emplace(token);
    }
    return all;
}

// Seconds between two runs of the rule; 0: it isn't repeated.
int PeriodOf(const Rule& rule) {
    constexpr std::string_view kPeriodic = "periodic_";
    for (const std::string& token : rule.schedule) {
        int seconds = 0;
        const char* const end = token.data() + token.size();
        if (token.starts_with(kPeriodic) && std::from_chars(token.data() + kPeriodic.size(), end, seconds).ptr == end)
            return std::max(seconds, kLeastPeriod);
    }
    return 0;
}

// Holds the rule weakly: this task is a part of the rule, and ends with it.
Task<> Repeat(std::weak_ptr<Rule> rule, int seconds) {
    while (true) {
        co_await GameSeconds(seconds);
        if (const std::shared_ptr<Rule> still = rule.lock()) RunOnce(still).Forget();
    }
}

std::shared_ptr<Rule> ReadRule(const Json& json) {
    const Json::Map* const map = json.AsMap();
    if (!map) return nullptr;
    const auto text = [&](const char* key, const std::string& otherwise = "") {
        const std::string* const found = (*map)[key].AsText();
        return found && !found->empty() ? *found : otherwise;
    };
    const std::string id = text("id");
    auto rule = std::make_shared<Rule>(
        Rule{id, text("name", id), text("type"), text("target", text("path")), SplitSchedule(text("schedule", "startup"))});
    const bool isKnown = std::ranges::any_of(kTypes, [&](const auto& type) { return type.first == rule->type; });
    return id.empty() || !isKnown || rule->target.empty() ? nullptr : rule;
}

const StartupHook ending{Startup::Earliest, [] { Lifecycle::Unloading.Add([] { All().clear(); }).Forget(); }};

}  // namespace

void AttachmentRuleRunner::Apply(const Json& rules) {
    All().clear();
    if (!rules.AsList() || !RoleState::IsTester()) return;
    for (const Json& each : *rules.AsList()) {
        const std::shared_ptr<Rule> rule = ReadRule(each);
        if (!rule) {
            Log::Warning("[Snagwire.AttachmentRuleRunner] This is no rule: " + each.Serialize());
            continue;
        }
        std::erase_if(All(), [&](const auto& other) { return other->id == rule->id; });
        All().push_back(rule);
        if (rule->schedule.contains("startup")) RunOnce(rule).Forget();
        if (const int seconds = PeriodOf(*rule)) rule->repeating = Repeat(rule, seconds);
    }
}

Task<> AttachmentRuleRunner::RunReportTriggered() {
    for (const std::shared_ptr<Rule>& rule : Rules(All()))
        if (rule->schedule.contains("report")) co_await RunOnce(rule);
}

}  // namespace game
