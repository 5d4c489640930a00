#include "game/online/generation/downloads.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/web.h"
#include "game/framework/cache/needed_files.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::Downloads {

Task<Response<Bytes>> Get(std::string url, Cancel cancel) {
    WebReply reply = co_await Web::Send({.url = std::move(url), .limit = 30, .foreign = true}, cancel);
    if (reply.end == WebEnd::Ok) co_return std::move(reply.body);
    if (reply.end == WebEnd::Cancelled) co_return Cancelled();
    co_return WebRequestError(reply);
}

bool IsNeededElsewhere(std::string_view key) {
    return std::ranges::any_of(NeededFiles::OwnersOf(key), [](const std::string& owner) {
        const std::string server = Ownership::ServerOf(owner);
        return !server.empty() && server != Ownership::ServerHere();
    });
}
bool MayReplace(const CacheEntry& entry) {
    return !entry.Exists() || entry.From() == FileCache::place || !IsNeededElsewhere(entry.key);
}

Task<> Keep(CacheEntry entry, Bytes content) {
    if (!MayReplace(entry)) co_return;
    try {
        co_await entry.WriteBytesAsync(std::move(content));
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[Downloads] {} is not kept: {}", entry.key, error.what()));
    }
}

bool IsSure(const CacheEntry& entry) {
    const std::string from = entry.From(), home = Ownership::ServerOf(Ownership::Player());
    const bool isVisiting = !home.empty() && home != Ownership::ServerHere();
    return from.empty() || FileCache::place.empty() || from == FileCache::place || isVisiting;
}

Task<std::string> Ensure(std::string function, std::string eventId, std::string format, Cancel cancel, bool rebake) {
    Parse::Map parameters{{"eventId", eventId}, {"format", format}};
    if (rebake) parameters.Set("rebake", true);
    const auto answer = co_await ParseUtil::CallWithin<Parse::Map>(
        45, function, std::move(parameters), cancel, CloudFuncOptions::NoRetry | CloudFuncOptions::ExpectScriptErrors);
    if (answer.Success()) co_return answer.Value()["gpuUrl"].Text();
    if (!cancel.Requested())
        Log::Warning(
            fmt::format("[Downloads] {} ({}) failed ({}): {}", function, format, eventId, ParseUtil::WhyFailed(answer)));
    co_return std::string();
}

}  // namespace game::Downloads
