#include "game/qa/remote/remote_route.h"

#include <strings.h>
#include <charconv>

#include <algorithm>

#include "engine/core/error.h"

using namespace engine;

namespace game {
namespace {

const RemoteRoute* first = nullptr;

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); i++) {
        int code = 0;
        const char* const digits = text.data() + i + 1;
        if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2)
            plain += char(code), i += 2;
        else plain += text[i];
    }
    return plain;
}

bool SameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace

// ---- The request

RemoteRequest::RemoteRequest(std::string method, std::string_view target, std::string body)
    : method(std::move(method)), path(target.substr(0, target.find('?'))), body(std::move(body)) {
    for (std::string_view rest = target.substr(std::min(path.size() + 1, target.size())); !rest.empty();) {
        const std::string_view pair = rest.substr(0, rest.find('&'));
        rest.remove_prefix(std::min(pair.size() + 1, rest.size()));
        const std::size_t equals = std::min(pair.find('='), pair.size());
        query_.emplace_back(Unescaped(pair.substr(0, equals)), Unescaped(pair.substr(std::min(equals + 1, pair.size()))));
    }
    if (path.starts_with("/settings/")) path.erase(path.find_last_not_of('/') + 1);
    // with these, the body may be anything, and not only JSON
    static constexpr std::string_view kTexts[] = {"/files/", "/run", "/diagnose", "/perf/methods"};
    const bool isText = std::ranges::any_of(kTexts, [&](std::string_view start) { return path.starts_with(start); });
    if (isText || !this->body.starts_with('{')) return;
    try {
        json_ = Json::ParseObject(this->body);
    } catch (const FormatError&) {
        if (path != "/action") throw;  // which tells by itself what is wrong
    }
}

bool RemoteRequest::Has(std::string_view key) const {
    return json_.Has(key) || std::ranges::any_of(query_, [&](const auto& pair) { return SameName(pair.first, key); });
}

std::string RemoteRequest::Text(std::string_view key, std::string_view otherwise) const {
    for (const auto& [name, value] : query_)
        if (SameName(name, key)) return value;
    const Json& member = json_[key];
    if (const std::string* const text = member.AsText()) return *text;
    return member.IsNull() ? std::string(otherwise) : member.Serialize();
}

double RemoteRequest::Number(std::string_view key, double otherwise) const {
    const std::string text = Text(key);
    double number = otherwise;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() && std::abs(number) < 1e15 ? number : otherwise;
}

bool RemoteRequest::Flag(std::string_view key, bool otherwise) const {
    const std::string text = Text(key);
    return text.empty() ? otherwise : text == "true" || text == "True" || text == "1";
}

Json RemoteRequest::Member(std::string_view key) const {
    if (json_.Has(key) || !Has(key)) return json_[key];
    return Text(key);
}

// ---- The routes

RemoteRoute::RemoteRoute(std::string_view name, Answer answer)
    : name_(name), answer_(answer), next_(std::exchange(first, this)) {}
RemoteRoute::RemoteRoute(std::string_view name, SlowAnswer answer)
    : name_(name), slowAnswer_(answer), next_(std::exchange(first, this)) {}

const RemoteRoute* RemoteRoute::Find(std::string_view method, std::string_view path) {
    const std::string name = std::string(method) + " " + std::string(path);
    const RemoteRoute* route = first;
    while (route && route->name_ != name) route = route->next_;
    return route;
}

Task<RemoteReply> RemoteRoute::Ask(RemoteRequest request) {
    const RemoteRoute* const route = Find(request.method, request.path);
    if (!route) {
        std::string problem = "Unknown path: " + request.path;
        for (const char* other : {"GET", "POST"})
            if (Find(other, request.path)) problem += std::string(". It takes ") + other;
        co_return {Json::Map{{"error", problem}}, 404};
    }
    std::string failure;
    int status = 500;
    try {
        if (route->answer_) co_return route->answer_(request);
        co_return co_await route->slowAnswer_(std::move(request));
    } catch (const ArgumentError& error) {
        failure = error.what(), status = 400;
    } catch (const std::exception& error) {
        failure = error.what();
    }
    co_return {Json::Map{{"ok", false}, {"error", failure}}, status};
}

Json RemoteRoute::List() {
    std::vector<std::string_view> names;
    for (const RemoteRoute* route = first; route; route = route->next_) names.push_back(route->name_);
    std::ranges::sort(names, {}, [](std::string_view name) { return name.substr(name.find('/')); });
    return Json::List(names.begin(), names.end());
}

}  // namespace game
