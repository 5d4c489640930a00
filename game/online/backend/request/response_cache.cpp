#include "game/online/backend/request/response_cache.h"

#include <algorithm>

using namespace engine;

namespace game {

std::optional<Bytes> CachedHttpRequests::TryGet(const WebRequest& request, DateTime now) {
    std::erase_if(entries_, [&](const CachedHttpRequest& entry) { return entry.expires <= now; });
    const auto found = std::ranges::find(entries_, request, &CachedHttpRequest::request);
    return found == entries_.end() ? std::nullopt : std::optional(found->data);
}

void CachedHttpRequests::Add(WebRequest request, const Parse::Command& command, Bytes answer, DateTime expires) {
    std::erase_if(entries_, [&](const CachedHttpRequest& entry) { return entry.request == request; });
    CachedParseCommand described{request.url, command.method, command.data.value_or(Parse::Map())};
    entries_.push_back({std::move(request), std::move(described), std::move(answer), expires});
}

void CachedHttpRequests::Remove(const std::function<bool(const CachedParseCommand&)>& isStale) {
    std::erase_if(entries_, [&](const CachedHttpRequest& entry) { return isStale(entry.command); });
}

DateTime CachedHttpRequests::ExpiryOf(DateTime now, int cacheSeconds) {
    constexpr int64_t kMinute = 60 * DateTime::kTicksPerSecond, kDay = 24 * 60 * kMinute;
    const int64_t interval = cacheSeconds / 60 * kMinute;
    if (interval <= 0) return now;
    const int64_t ofDay = now.ticks % kDay;
    return {now.ticks - ofDay % interval + interval, true};
}

}  // namespace game
