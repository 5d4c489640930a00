#include "game/driving/livery/livery_texture_cache.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "game/framework/platform/platform.h"
#include "game/framework/util/trim.h"
#include "game/shell/services/game_config.h"

using namespace engine;

namespace game {
namespace LiveryTextureCache {
namespace {

struct Entry {
    TextureRef texture;
    int refs = 0;
};
std::map<std::string, Entry> entries;
std::map<std::string, Promise<TextureRef>> pending;

}  // namespace

std::string Key(std::string_view eventId, unsigned mipLevel) {
    return mipLevel ? fmt::format("{}@{}", eventId, mipLevel) : std::string(eventId);
}

TextureRef TryAcquire(const std::string& key) {
    const auto found = entries.find(key);
    if (found == entries.end()) return nullptr;
    if (found->second.texture) {
        found->second.refs++;
        return found->second.texture;
    }
    entries.erase(found);
    return nullptr;
}

std::optional<Promise<TextureRef>> TryGetPending(const std::string& key) {
    const auto found = pending.find(key);
    return found == pending.end() ? std::nullopt : std::optional(found->second);
}

void BeginLoad(const std::string& key) { pending.try_emplace(key); }

TextureRef EndLoad(const std::string& key, TextureRef decoded) {
    const auto load = pending.extract(key);
    if (decoded) {
        Entry& entry = entries[key];
        if (!entry.texture) entry = {decoded};
        else if (entry.texture != decoded) Destroy(decoded.Get());
        entry.refs++;
        decoded = entry.texture;
    }
    if (load) load.mapped().TrySet(decoded);
    return decoded;
}

void Release(const std::string& key, const TextureRef& texture) {
    if (!texture) return;
    const auto found = entries.find(key);
    if (found == entries.end() || found->second.texture != texture) return Destroy(texture.Get());
    found->second.refs = std::max(found->second.refs - 1, 0);
}

void TrimUnreferenced() {
    std::erase_if(entries, [](const auto& known) {
        const Entry& entry = known.second;
        if (entry.refs > 0 && entry.texture) return false;
        Destroy(entry.texture.Get());
        return true;
    });
}

}  // namespace LiveryTextureCache

bool LiveryDisplayPolicy::ShowCustomLiveries() {
    std::string hidden = GameConfig::GetString("LIVERIES_DISABLED_PLATFORMS", "") + ",";
    for (std::size_t at = 0, end; (end = hidden.find(',', at)) != hidden.npos; at = end + 1) {
        constexpr std::string_view kThis = "linux";
        const std::string_view listed = Trim(std::string_view(hidden).substr(at, end - at));
        if (std::ranges::equal(listed, kThis, {}, [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }))
            return false;
    }
    return Platform::ShowCustomLiveries();
}

}  // namespace game
