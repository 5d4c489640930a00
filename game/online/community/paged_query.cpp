#include "game/online/community/paged_query.h"

#include <cxxabi.h>
#include <fmt/format.h>

#include <charconv>
#include <ranges>

#include "engine/net/base64.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {

PageToken PageToken::End() {
    PageToken end;
    end.end_ = true;
    return end;
}

std::string PageToken::ToString() const {
    return fmt::format("<PageToken:{}>", end_ ? "End" : token().empty() ? "Start" : token());
}

std::string QueryTypeName(const std::type_info& type) {
    const std::unique_ptr<char, void (*)(void*)> full(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                      &std::free);
    std::string_view name = full ? full.get() : type.name();
    name = name.substr(0, name.find('<'));
    return std::string(name.substr(name.rfind(':') + 1));
}

namespace LocalPaging {

constexpr std::string_view kMarker = "$F8F00B4D", kOffset = "offset=";

std::string TokenData::Encode() const { return ToBase64(AsBytes(fmt::format("{}|{}{}", kMarker, kOffset, offset))); }

TokenData TokenData::Decode(std::string_view encoded) {
    const std::optional<Bytes> bytes = FromBase64(encoded);
    if (!bytes) throw ArgumentError("The page cursor cannot be read.", "cursor");
    TokenData data;
    if (!AsText(*bytes).starts_with(kMarker)) return data;
    for (const auto piece : std::views::split(AsText(*bytes), '|')) {
        const std::string_view field(piece);
        if (!field.starts_with(kOffset) || field.size() == kOffset.size()) continue;
        const char* const end = field.data() + field.size();
        const auto read = std::from_chars(field.data() + kOffset.size(), end, data.offset);
        if (read.ec != std::errc() || read.ptr != end) data.offset = 0;
    }
    return data;
}

Response<> CancelledFailure(ErrorDisplayOptions options) {
    const Response<> failure = Cancelled();
    if (Has(options, ErrorDisplayOptions::Canceled)) DialogUtil::ShowErrorDialog(failure);
    return failure;
}

Response<> PastEndFailure(ErrorDisplayOptions options, std::string_view query, int size, int count) {
    const Response<> failure = InvalidOperation("Page cursor is at end.");
    if (Has(options, ErrorDisplayOptions::AllOthers))
        DialogUtil::ShowReportableError(failure.Exception(),
                                        fmt::format("{} queried past end; page size {}, count {}", query, size, count));
    return failure;
}

}  // namespace LocalPaging
}  // namespace game
