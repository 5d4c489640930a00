#include "game/online/backend/request/conversion.h"

#include <fmt/format.h>
#include <strings.h>

#include <charconv>

#include "game/framework/util/trim.h"

using engine::Parse::Data;

namespace game::Conversion {
namespace {

template <class T> Data Parsed(std::string_view text) {
    T number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? Data(number) : Data();
}

Data NumberIn(const std::string& text) {
    if (strcasecmp(text.c_str(), "true") == 0) return 1;
    if (strcasecmp(text.c_str(), "false") == 0) return 0;
    const Data whole = Parsed<int64_t>(text);
    return whole ? whole : Parsed<double>(text);
}

}  // namespace

Data AsNumber(const Data& value) {
    switch (value.GetKind()) {
        case Data::Kind::Int:
        case Data::Kind::Double: return value;
        case Data::Kind::Bool: return int(value.Bool());
        case Data::Kind::Text: return NumberIn(std::string(Trim(value.Text())));
        default: return {};
    }
}

std::string TextOf(const Data& value) {
    switch (value.GetKind()) {
        case Data::Kind::Bool: return value.Bool() ? "True" : "False";
        case Data::Kind::Int: return std::to_string(value.Long());
        case Data::Kind::Double: return fmt::format("{}", value.Number());
        case Data::Kind::Date: return value.To<engine::DateTime>()->Text();
        default: return value.Text();
    }
}

}  // namespace game::Conversion
