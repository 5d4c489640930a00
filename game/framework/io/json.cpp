#include "game/framework/io/json.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>
#include <limits>

#include "engine/types/value.h"

namespace game {
namespace {

using engine::FormatError;

constexpr int kDepth = 128;  // bodies come from the network, and each level takes stack

// Surrogates without their other half are kept apart, and are written again as they were read.
void AppendUnit(std::string& to, uint32_t unit) {
    const bool second = unit >= 0xDC00 && unit < 0xE000;
    if (second && to.size() >= 3 && uint8_t(to[to.size() - 3]) == 0xED && uint8_t(to[to.size() - 2]) >= 0xA0 &&
        uint8_t(to[to.size() - 2]) < 0xB0) {
        const uint32_t first = 0xD000 | (uint8_t(to[to.size() - 2]) & 0x3F) << 6 | (uint8_t(to.back()) & 0x3F);
        to.resize(to.size() - 3);
        const uint32_t letter = 0x10000 + ((first - 0xD800) << 10) + (unit - 0xDC00);
        to += {char(0xF0 | letter >> 18), char(0x80 | (letter >> 12 & 0x3F)), char(0x80 | (letter >> 6 & 0x3F)),
               char(0x80 | (letter & 0x3F))};
    } else if (unit < 0x80) to += char(unit);
    else if (unit < 0x800) to += {char(0xC0 | unit >> 6), char(0x80 | (unit & 0x3F))};
    else to += {char(0xE0 | unit >> 12), char(0x80 | (unit >> 6 & 0x3F)), char(0x80 | (unit & 0x3F))};
}

// Written by hand because scripts' authors read its messages as they stand here, and it takes what other readers refuse: plain
// line breaks in texts, and numbers such as "+1" and "01".
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    Json Whole() {
        Json value = Value(0);
        SkipBlanks();
        if (!Ended()) throw FormatError("Trailing characters after JSON value.");
        return value;
    }

private:
    bool Ended() const { return at_ >= text_.size(); }
    bool At(char letter) const { return !Ended() && text_[at_] == letter; }
    bool Accept(char letter) { return At(letter) && ++at_; }
    void SkipBlanks() { at_ = std::min(text_.find_first_not_of(" \t\n\r", at_), text_.size()); }

    Json Value(int depth) {
        SkipBlanks();
        if (Ended()) throw FormatError("Unexpected end of JSON.");
        if (depth > kDepth) throw FormatError("The JSON is nested too deeply.");
        switch (text_[at_]) {
            case '"': return Text();
            case '[': return Array(depth);
            case '{': return Object(depth);
            case 't': return Expect("true"), Json(true);
            case 'f': return Expect("false"), Json(false);
            case 'n': return Expect("null"), Json();
            default: return Number();
        }
    }

    void Expect(std::string_view word) {
        if (!text_.substr(at_).starts_with(word)) throw FormatError(fmt::format("Expected '{}'.", word));
        at_ += word.size();
    }

    Json Object(int depth) {
        Json::Map map;
        at_++;
        SkipBlanks();
        if (Accept('}')) return map;
        for (;;) {
            SkipBlanks();
            if (!At('"')) throw FormatError("Expected object key.");
            std::string key = Text();
            SkipBlanks();
            if (!Accept(':')) throw FormatError("Expected ':' in object.");
            map.Set(std::move(key), Value(depth + 1));
            SkipBlanks();
            if (Ended()) throw FormatError("Unterminated object.");
            if (Accept('}')) return map;
            if (!Accept(',')) throw FormatError("Expected ',' or '}' in object.");
        }
    }

    Json Array(int depth) {
        Json::List list;
        at_++;
        SkipBlanks();
        if (Accept(']')) return list;
        for (;;) {
            list.push_back(Value(depth + 1));
            SkipBlanks();
            if (Ended()) throw FormatError("Unterminated array.");
            if (Accept(']')) return list;
            if (!Accept(',')) throw FormatError("Expected ',' or ']' in array.");
        }
    }

    std::string Text() {
        std::string text;
        for (at_++;;) {
            const std::size_t end = text_.find_first_of("\"\\", at_);
            if (end == text_.npos || (text_[end] == '\\' && end + 1 == text_.size()))
                throw FormatError("Unterminated string.");
            text += text_.substr(at_, end - at_);
            at_ = end + 1;
            if (text_[end] == '"') return text;
            Escape(text);
        }
    }

    void Escape(std::string& text) {
        const char letter = text_[at_++];
        constexpr std::string_view kWritten = "\"\\/bfnrt", kMeant = "\"\\/\b\f\n\r\t";
        if (const std::size_t found = kWritten.find(letter); found != kWritten.npos) text += kMeant[found];
        else if (letter != 'u') throw FormatError("Bad escape sequence.");
        else {
            uint32_t unit = 0;
            const std::string_view digits = text_.substr(at_, 4);
            const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16);
            if (digits.size() < 4 || error != std::errc() || end != digits.data() + 4)
                throw FormatError("Bad unicode escape.");
            at_ += 4;
            AppendUnit(text, unit);
        }
    }

    Json Number() {
        const std::size_t end = std::min(text_.find_first_not_of("+-0123456789.eE", at_), text_.size());
        const std::string_view run = text_.substr(at_, end - at_);
        at_ = end;
        const std::string_view digits = run.starts_with('+') && !run.starts_with("+-") ? run.substr(1) : run;
        double value = 0;
        const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
        if (digits.empty() || error != std::errc() || stop != digits.data() + digits.size())
            throw FormatError(fmt::format("Invalid number '{}'.", run));
        return value;
    }

    std::string_view text_;
    std::size_t at_ = 0;
};

std::string ShortestText(auto value) { return std::isfinite(value) ? engine::Value(value).Text() : "null"; }

}  // namespace

class JsonWriter {
public:
    explicit JsonWriter(std::string& out) : out_(out) {}

    void Write(const Json& json) {
        if (const Json::Map* map = json.AsMap()) {
            WriteAll('{', *map, '}', [&](const Json::Map::Entry& each) {
                WriteString(each.first);
                out_ += ':';
                Write(each.second);
            });
        } else if (const Json::List* list = json.AsList()) {
            WriteAll('[', *list, ']', [&](const Json& each) { Write(each); });
        } else if (const std::string* text = json.AsText()) WriteString(*text);
        else if (const bool* truth = json.AsBool()) out_ += *truth ? "true" : "false";
        else if (const int64_t* whole = std::get_if<int64_t>(&json.value_)) out_ += std::to_string(*whole);
        else if (const double* real = std::get_if<double>(&json.value_)) out_ += ShortestText(*real);
        else if (const auto* number = std::get_if<Json::Short>(&json.value_)) out_ += number->text;
        else out_ += "null";
    }

private:
    void WriteAll(char begin, const auto& items, char end, auto write) {
        out_ += begin;
        bool first = true;
        for (const auto& each : items) {
            if (!std::exchange(first, false)) out_ += ',';
            write(each);
        }
        out_ += end;
    }

    void WriteString(std::string_view text) {
        constexpr std::string_view kMeant = "\"\\\b\f\n\r\t", kWritten = "\"\\bfnrt";
        out_ += '"';
        for (std::size_t i = 0; i < text.size(); i++) {
            const uint8_t byte = uint8_t(text[i]);
            const auto ahead = [&](std::size_t by) { return i + by < text.size() ? uint8_t(text[i + by]) : 0; };
            if (const std::size_t found = kMeant.find(text[i]); found != kMeant.npos) (out_ += '\\') += kWritten[found];
            else if (byte < 0x20) out_ += fmt::format("\\u{:04x}", byte);
            else if (byte == 0xC2 && ahead(1) == 0x85) out_ += "\\u0085", i++;
            else if (byte == 0xE2 && ahead(1) == 0x80 && (ahead(2) | 1) == 0xA9)
                out_ += ahead(2) == 0xA8 ? "\\u2028" : "\\u2029", i += 2;
            else if (byte == 0xED && ahead(1) >= 0xA0 && ahead(2))  // half a pair: no valid bytes can say it
                out_ += fmt::format("\\u{:04x}", 0xD000 | (ahead(1) & 0x3F) << 6 | (ahead(2) & 0x3F)), i += 2;
            else out_ += text[i];
        }
        out_ += '"';
    }

    std::string& out_;
};

Json::Json(float value) : value_(Short{ShortestText(value)}) {}

Json Json::Parse(std::string_view text) { return text.empty() ? Json() : Reader(text).Whole(); }

Json::Map Json::ParseObject(std::string_view text) {
    const Json value = Parse(text);
    return value.AsMap() ? *value.AsMap() : Map();
}

std::string Json::Serialize() const {
    std::string out;
    out.reserve(256);
    JsonWriter(out).Write(*this);
    return out;
}

std::optional<double> Json::AsNumber() const {
    if (const double* real = std::get_if<double>(&value_)) return *real;
    if (const int64_t* whole = std::get_if<int64_t>(&value_)) return double(*whole);
    if (const Short* number = std::get_if<Short>(&value_)) return Parse(number->text).AsNumber();
    return std::nullopt;
}

Json::Map& Json::Map::Set(std::string key, Json value) {
    if (const Json* known = Find(key)) return const_cast<Json&>(*known) = std::move(value), *this;
    if (entries_.size() == kSearched)
        for (std::size_t i = 0; i < kSearched; i++) index_[entries_[i].first] = i;
    if (entries_.size() >= kSearched) index_[key] = entries_.size();
    entries_.emplace_back(std::move(key), std::move(value));
    return *this;
}

const Json* Json::Map::Find(std::string_view key) const {
    if (!index_.empty()) {
        const auto found = index_.find(std::string(key));
        return found == index_.end() ? nullptr : &entries_[found->second].second;
    }
    for (const Entry& each : entries_)
        if (each.first == key) return &each.second;
    return nullptr;
}

const Json& Json::Map::operator[](std::string_view key) const {
    static const Json none;
    const Json* found = Find(key);
    return found ? *found : none;
}

std::optional<std::string> Json::Map::GetText(std::string_view key) const {
    const std::string* text = (*this)[key].AsText();
    return text ? std::optional(*text) : std::nullopt;
}

std::string Json::Map::GetString(std::string_view key, std::string_view fallback) const {
    return GetText(key).value_or(std::string(fallback));
}

int Json::Map::GetInt(std::string_view key, int fallback) const {
    const Json& value = (*this)[key];
    if (const std::optional<double> number = value.AsNumber())
        return int(std::clamp(*number, double(std::numeric_limits<int>::min()), double(std::numeric_limits<int>::max())));
    if (const std::string* text = value.AsText()) {
        const std::size_t first = text->find_first_not_of(" \t\r\n"), last = text->find_last_not_of(" \t\r\n");
        if (first == text->npos) return fallback;
        const char *begin = text->data() + first + ((*text)[first] == '+'), *end = text->data() + last + 1;
        int whole = 0;
        if (const auto [stop, error] = std::from_chars(begin, end, whole); error == std::errc() && stop == end) return whole;
    }
    return fallback;
}

int64_t Json::Map::GetLong(std::string_view key) const {
    constexpr double kMost = 9007199254740992.0;  // above this, a double can't hold every whole number
    return int64_t(std::clamp((*this)[key].AsNumber().value_or(0), -kMost, kMost));
}

bool Json::Map::GetBool(std::string_view key, bool fallback) const {
    const bool* value = (*this)[key].AsBool();
    return value ? *value : fallback;
}

}  // namespace game
