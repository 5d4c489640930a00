#include "game/scripting/assistant/checks.h"

#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/text.h"

namespace game {
namespace {

using namespace AiText;
using Problem = std::string;  // "": there is no problem

constexpr std::string_view kOps[]{"create", "tweak", "fix", "explain", "adjust", "style", "clarify"};

constexpr bool IsLower(char c) { return c >= 'a' && c <= 'z'; }
constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
// true for letters of any alphabet
constexpr bool IsLetter(char c) { return IsLower(c) || (c >= 'A' && c <= 'Z') || c < 0; }

bool IsKind(std::string_view id) {
    return id.size() <= 32 && IsLower(id[0]) &&
           std::ranges::all_of(id, [](char c) { return IsLower(c) || IsDigit(c) || c == '_' || c == '-'; });
}

bool IsCapability(std::string_view id) {  // like "two-words"
    return !id.empty() && id.size() <= 32 && !id.starts_with('-') && !id.ends_with('-') && !id.contains("--") &&
           std::ranges::all_of(id, [](char c) { return IsLower(c) || IsDigit(c) || c == '-'; });
}

std::string Trimmed(const Json::Map& map, std::string_view key) { return std::string(Trim(map.GetString(key))); }

Problem CheckClarifying(const Json::Map& map, AiCheckedRequest& to) {
    if (const Json& round = map["round"]; !round.IsNull()) {
        const double number = round.AsNumber().value_or(0);
        if (!(number >= 1 && number <= AiChecks::MaxRound) || number != int(number))
            return fmt::format("round must be 1 to {}.", AiChecks::MaxRound);
        to.round = int(number);
    }
    to.language = Trimmed(map, "language");
    if (LengthOf(to.language) > 32 ||
        !std::ranges::all_of(to.language, [](char c) { return IsLetter(c) || c == ' ' || c == '-' || c == '_'; }))
        return "language must be a language name or code.";

    const Json& answers = map["answers"];
    if (answers.IsNull()) return "";
    if (!answers.AsList() || answers.AsList()->size() > AiChecks::MaxAnswers)
        return fmt::format("answers must be an array of at most {} {{question, answer?}} or {{message}}.",
                           AiChecks::MaxAnswers);
    for (const Json& each : *answers.AsList()) {
        const Json::Map& item = MapIn(each);
        const std::string question = Trimmed(item, "question"), answer = Trimmed(item, "answer"),
                          message = Trimmed(item, "message");
        const bool fits = message.empty() ? !question.empty() : question.empty() && answer.empty();
        const int longest = std::max({LengthOf(question), LengthOf(answer), LengthOf(message)});
        if (!fits || longest > AiChecks::MaxAnswerChars)
            return fmt::format("answers[] is a question with an optional answer, or a message, each at most {} characters.",
                               AiChecks::MaxAnswerChars);
        to.answers.push_back({question, message.empty() ? answer : message});
    }
    return "";
}

Problem CheckHistory(const Json::Map& map, AiCheckedRequest& to) {
    if (const Json& notes = map["notes"]; !notes.IsNull()) {
        if (!notes.AsText()) return "notes must be a string.";
        to.notes = First(*notes.AsText(), AiChecks::MaxNotesChars);
    }
    const Json& recent = map["recent"];
    if (recent.IsNull()) return "";
    if (!recent.AsList() || recent.AsList()->size() > AiChecks::MaxRecent)
        return fmt::format("recent must be an array of at most {} {{prompt, op?, summary?}}.", AiChecks::MaxRecent);
    for (const Json& each : *recent.AsList()) {
        const Json::Map& item = MapIn(each);
        if (!item.GetText("prompt")) return "recent[] is {prompt, op?, summary?}.";
        const std::string op = item.GetString("op");
        to.recent.push_back({AiChecks::IsOperation(op) ? op : "",
                             CutWithEllipsis(Trimmed(item, "prompt"), AiChecks::MaxPromptChars),
                             CutWithEllipsis(Trimmed(item, "summary"), AiChecks::MaxSummaryChars)});
    }
    return "";
}

Problem CheckErrors(const Json::Map& map, AiCheckedRequest& to) {
    const Json::List* const errors = map["errors"].AsList();
    if (!errors) return "";
    if (errors->size() > AiChecks::MaxErrors) return fmt::format("errors has more than {} entries.", AiChecks::MaxErrors);
    to.errors.emplace();
    for (const Json& each : *errors)
        if (each.AsText()) to.errors->push_back(First(*each.AsText(), 300));
    return "";
}

Problem CheckProperties(const Json::Map& map, AiCheckedRequest& to) {
    const Json& properties = map["properties"];
    const Json::List* const list = properties.AsList();
    if (!list || list->empty() || list->size() > AiChecks::MaxProperties)
        return fmt::format("properties is required for adjust: 1 to {} of {{name, type, min?, max?, help?, value?}}.",
                           AiChecks::MaxProperties);
    for (const Json& each : *list) {
        const std::string name = MapIn(each).GetString("name");
        if (name.empty() || LengthOf(name) > 64 || LengthOf(MapIn(each).GetString("type")) > 32 ||
            !std::ranges::all_of(name, [](char c) { return IsLetter(c) || IsDigit(c) || c == '_'; }))
            return "properties[].name must be a field name and type at most 32 characters.";
    }
    if (LengthOf(properties.Serialize()) > 16000) return "properties is too large.";
    to.properties = *list;
    return "";
}

Problem CheckCapabilities(const Json::Map& map, AiCheckedRequest& to) {
    const Json& capabilities = map["capabilities"];
    if (capabilities.IsNull()) return "";
    if (!capabilities.AsList()) return "capabilities must be an array of strings.";
    const Json::List& list = *capabilities.AsList();
    if (list.size() > AiChecks::MaxCapabilities ||
        !std::ranges::all_of(list, [](const Json& each) { return each.AsText() && IsCapability(*each.AsText()); }))
        return fmt::format("capabilities must be at most {} lower-case-kebab ids.", AiChecks::MaxCapabilities);
    for (const Json& each : list) to.capabilities.push_back(*each.AsText());
    return "";
}

Problem CheckDevice(const Json::Map& map, AiCheckedRequest& to) {
    const Json& device = map["device"];
    if (device.IsNull()) return "";
    if (!device.AsMap() || LengthOf(device.Serialize()) > AiChecks::MaxDeviceChars)
        return fmt::format("device must be a JSON object of at most {} characters.", AiChecks::MaxDeviceChars);
    to.device = *device.AsMap();
    return "";
}

Problem CheckWords(const Json::Map& map, AiCheckedRequest& to) {
    to.kind = map.GetString("kind"), to.code = map.GetString("code");
    to.prompt = Trimmed(map, "prompt"), to.path = Trimmed(map, "path");
    to.summary = First(map.GetString("summary"), AiChecks::MaxSummaryChars);

    if (!AiChecks::IsOperation(to.op)) return fmt::format("op must be one of {}.", fmt::join(kOps, ", "));
    if (!to.kind.empty() && !IsKind(to.kind)) return "kind must be a lowercase identifier.";
    if (!map["ui"].IsNull() && !map["ui"].AsBool()) return "ui must be true or false.";
    to.ui = map.GetBool("ui");
    if (to.ui && to.op != "create" && to.op != "tweak") return "ui is only for create and tweak.";
    if (to.prompt.empty() && to.op != "fix" && to.op != "explain") return fmt::format("prompt is required for {}.", to.op);
    if (LengthOf(to.prompt) > AiChecks::MaxPromptChars)
        return fmt::format("prompt is longer than {} characters.", AiChecks::MaxPromptChars);
    if (LengthOf(to.code) > AiChecks::MaxCodeChars)
        return fmt::format("code is longer than {} characters.", AiChecks::MaxCodeChars);
    if (!to.path.empty() && !AiChecks::IsWorkspacePath(to.path))
        return fmt::format("path must be a relative workspace path (max {} characters).", AiChecks::MaxPathChars);
    if (to.path.empty() && to.op != "create" && to.op != "clarify") return fmt::format("path is required for {}.", to.op);
    return "";
}

}  // namespace

std::expected<AiCheckedRequest, std::string> AiChecks::Check(const Json& request) {
    if (!request.AsMap()) return std::unexpected("The body must be a JSON object.");
    const Json::Map& map = *request.AsMap();
    AiCheckedRequest checked{.op = map.GetString("op")};
    Problem problem = CheckWords(map, checked);
    const auto next = [&](Problem (*check)(const Json::Map&, AiCheckedRequest&), bool applies = true) {
        if (problem.empty() && applies) problem = check(map, checked);
    };
    next(CheckClarifying, checked.op == "clarify");
    next(CheckHistory);
    next(CheckErrors);
    next(CheckProperties, checked.op == "adjust");
    next(CheckCapabilities);
    next(CheckDevice, checked.op == "style" || checked.ui);
    if (!problem.empty()) return std::unexpected(std::move(problem));
    return checked;
}

bool AiChecks::IsOperation(std::string_view name) { return std::ranges::count(kOps, name); }
bool AiChecks::IsWriting(std::string_view op) { return op == "create" || op == "tweak" || op == "fix" || op == "style"; }

bool AiChecks::IsWorkspacePath(std::string_view path) {
    const auto isForeign = [](char c) { return c == '\\' || c == ':' || (c >= 0 && c < ' ') || c == 127; };
    return !path.empty() && LengthOf(path) <= MaxPathChars && std::ranges::none_of(path, isForeign) &&
           std::ranges::none_of(std::views::split(path, '/'), [](const auto& range) {
               const std::string_view part(range);
               return part.empty() || part == "." || part == "..";
           });
}

}  // namespace game
