#include "game/scripting/ide/request.h"

#include <charconv>

namespace game {
namespace {

std::string InCase(std::string_view text, char first) {  // 'A' or 'a': letters of that case become the other
    std::string changed(text);
    for (char& letter : changed)
        if (letter >= first && letter < first + 26) letter ^= 32;
    return changed;
}

std::string Decode(std::string_view text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); i++) {
        uint8_t byte = 0;
        const std::string_view digits = text.substr(std::min(i + 1, text.size()), 2);
        const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
        if (text[i] == '%' && digits.size() == 2 && error == std::errc() && end == digits.data() + 2) {
            plain += char(byte);
            i += 2;
        } else plain += text[i] == '+' ? ' ' : text[i];
    }
    return plain;
}

}  // namespace

IdeRequest IdeRequest::Make(std::string_view method, std::string_view target, std::string_view body) {
    const std::size_t mark = std::min(target.find('?'), target.size());
    IdeRequest request{InCase(method, 'a'), Decode(target.substr(0, mark)), {}, std::string(body)};
    if (request.path.empty()) request.path = "/";
    if (mark == target.size()) return request;
    for (const auto part : std::views::split(target.substr(mark + 1), '&')) {
        const std::string_view pair(part);
        const std::size_t middle = std::min(pair.find('='), pair.size());
        if (!pair.empty())
            request.query[InCase(Decode(pair.substr(0, middle)), 'A')] =
                Decode(pair.substr(std::min(middle + 1, pair.size())));
    }
    return request;
}

std::string IdeRequest::QueryValue(const std::string& name) const {
    const auto found = query.find(name);
    return found == query.end() ? "" : found->second;
}

IdeReply IdeReply::Of(const Json& value, int status) {
    return {status, "application/json; charset=utf-8", value.Serialize()};
}
IdeReply IdeReply::Error(int status, std::string_view message) { return Of(Json::Map{{"error", message}}, status); }

}  // namespace game
