#include "game/scripting/assistant/text.h"

#include <fmt/format.h>

#include "game/framework/util/trim.h"

namespace game::AiText {
namespace {

// How many UTF-16 units the letter has that begins here; 0 inside a letter.
int UnitsAt(char byte) {
    const auto lead = static_cast<unsigned char>(byte);
    return (lead & 0xC0) == 0x80 ? 0 : lead >= 0xF0 ? 2 : 1;
}

std::string_view Start(std::string_view text, int most) {
    int units = 0;
    for (std::size_t i = 0; i < text.size(); i++)
        if ((units += UnitsAt(text[i])) > most) return text.substr(0, i);
    return text;
}

std::string Replaced(std::string_view text, std::string_view what, std::string_view with) {
    std::string all;
    for (std::size_t at; (at = text.find(what)) != text.npos; text.remove_prefix(at + what.size()))
        all.append(text.substr(0, at)).append(with);
    return all.append(text);
}

}  // namespace

int LengthOf(std::string_view text) {
    int units = 0;
    for (const char byte : text) units += UnitsAt(byte);
    return units;
}

std::string First(std::string_view text, int most) { return std::string(Start(text, most)); }

std::string CutMarked(std::string_view text, int most) {
    const std::string_view start = Start(text, most);
    if (start.size() == text.size()) return std::string(text);
    return fmt::format("{}\n… (cut at {} characters)", start, most);
}

std::string CutWithEllipsis(std::string_view text, int most) {
    if (Start(text, most).size() == text.size()) return std::string(text);
    const std::string_view start = Start(text, most - 1);
    return std::string(start.substr(0, start.find_last_not_of(" \t\r\n\v\f") + 1)) + "…";
}

std::string ShortText(std::string_view text) {
    const std::string_view start = Start(text, 80);
    return start.size() == text.size() ? std::string(text) : std::string(start) + "…";
}

std::string CollapseSpaces(std::string_view text) {
    std::string line;
    for (const char letter : Trim(text)) {
        const bool blank = Trim({&letter, 1}).empty();
        if (!blank) line += letter;
        else if (!line.ends_with(' ')) line += ' ';
    }
    return line;
}

std::string Lowered(std::string_view text) {
    std::string lower(text);
    for (char& letter : lower)
        if (letter >= 'A' && letter <= 'Z') letter += 32;
    return lower;
}

bool EndsWith(std::string_view text, std::string_view ending) {
    return text.size() >= ending.size() && Lowered(text.substr(text.size() - ending.size())) == ending;
}

std::string EscapeTag(std::string_view text, std::string_view tag) {
    return Replaced(Replaced(text, fmt::format("</{}", tag), fmt::format("<\\/{}", tag)), "</request", "<\\/request");
}

std::string Tagged(std::string_view tag, std::string_view text) {
    return fmt::format("<{0}>\n{1}\n</{0}>\n", tag, EscapeTag(text, tag));
}

std::string EscapeAttribute(std::string_view text) {
    return Replaced(Replaced(Replaced(Replaced(text, "&", "&amp;"), "\"", "&quot;"), "<", "&lt;"), ">", "&gt;");
}

std::string PromptJson(const Json& value) { return Replaced(value.Serialize(), "<", "\\u003c"); }

const Json::Map& MapIn(const Json& value) {
    static const Json::Map none;
    return value.AsMap() ? *value.AsMap() : none;
}

std::optional<Json::Map> ReplyObject(std::string_view reply) {
    const std::size_t begin = reply.find('{'), end = reply.rfind('}');
    if (begin == reply.npos || end == reply.npos || end < begin) return std::nullopt;
    try {
        const Json value = Json::Parse(reply.substr(begin, end - begin + 1));
        return value.AsMap() ? std::optional(*value.AsMap()) : std::nullopt;
    } catch (const engine::FormatError&) {
        return std::nullopt;
    }
}

}  // namespace game::AiText
