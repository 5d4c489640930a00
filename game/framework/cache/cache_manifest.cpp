#include "game/framework/cache/cache_manifest.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "game/framework/cache/file_cache.h"

using namespace engine;
using Json = nlohmann::ordered_json;

namespace game {

void CacheManifest::Load(Path file) {
    file_ = std::move(file);
    records_.clear();
    changes_ = 0;
    try {
        const std::optional<Bytes> text = Files::Read(file_);
        if (!text) return;
        for (const Json& entry : Json::parse(AsText(*text)).at("entries"))
            records_[entry.at("key").get<std::string>()] = {.lastAccessTicks = entry.at("lastAccessTicks"),
                                                            .tier = CacheTier(entry.at("tier").get<int>()),
                                                            .expireGameDay = entry.at("expireGameDay"),
                                                            .from = entry.value("from", "")};
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] Manifest load failed: {}", failure.what()));
    }
}

void CacheManifest::Save() {
    Json entries = Json::array();
    for (const auto& [key, record] : records_) {
        entries.push_back({{"key", key},
                           {"lastAccessTicks", record.lastAccessTicks},
                           {"tier", int(record.tier)},
                           {"expireGameDay", record.expireGameDay}});
        if (!record.from.empty()) entries.back()["from"] = record.from;
    }
    // A key that is no UTF-8 must not keep all others from being saved.
    const std::string text = Json{{"entries", entries}}.dump(-1, ' ', false, Json::error_handler_t::replace);
    try {
        Files::Replace(file_, AsBytes(text));
        changes_ = 0;
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] Manifest save failed: {}", failure.what()));
    }
}

void CacheManifest::Flush() {
    if (changes_ > 0) Save();
}

CacheRecord CacheManifest::Find(std::string_view key) const {
    const auto found = records_.find(key);
    return found == records_.end() ? CacheRecord{} : found->second;
}

void CacheManifest::Set(std::string_view key, const CacheRecord& record) {
    records_.insert_or_assign(std::string(key), record);
    Changed();
}

void CacheManifest::Remove(std::string_view key) {
    const auto found = records_.find(key);
    if (found == records_.end()) return;
    records_.erase(found);
    Changed();
}

void CacheManifest::Changed() {
    constexpr int kMost = 25;
    if (++changes_ >= kMost) Save();
}

}  // namespace game
