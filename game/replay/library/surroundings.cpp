#include "game/replay/library/surroundings.h"

#include <algorithm>

#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "game/data/store/database.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::ReplaySurroundings {
namespace {

constexpr int kForever = 0;

CacheEntry KeptLevel(std::string_view digest) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayLevel(digest), kForever);
}
CacheEntry KeptPaint(std::string_view id) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayPaint(id), kForever);
}
CacheEntry SkinOf(std::string_view id) { return FileCache::Get(ZOZizizaClient::TierFor(id), CacheKeys::LiverySkinKtx2(id)); }

// A full disk costs the copy, not the replay.
Task<> Copy(CacheEntry from, CacheEntry to) {
    try {
        if (to.Exists()) co_return;
        if (auto content = co_await from.ReadBytesAsync()) co_await to.WriteBytesAsync(*std::move(content));
    } catch (const std::exception& e) {
        Log::Warning("[Replay] " + to.key + " could not be kept: " + e.what());
    }
}

// Empty also for a truck that can't be built again.
std::string PaintOf(const ReplayTruck& truck) try {
    return truck.payload ? DeserializeSpawnPayload(*truck.payload).liveryEventObjectId : "";
} catch (const FormatError&) {
    return "";
}

std::vector<std::string> PaintOf(const ReplayRecording& recording) {
    std::vector<std::string> paint;
    for (const ReplayTruck& truck : recording.trucks)
        if (std::string id = PaintOf(truck); !id.empty() && !std::ranges::count(paint, id)) paint.push_back(std::move(id));
    return paint;
}

}  // namespace

void KeepLevel(StoredReplay& row) {
    if (!placedLevel || !row.keptLevel.empty()) return;
    row.keptLevel = Sha256(*placedLevel);
    if (const CacheEntry level = KeptLevel(row.keptLevel); !level.Exists()) level.WriteBytes(*placedLevel);
}

void KeepPaint(const ReplayRecording& recording, StoredReplay& row) {
    row.keptPaint = PaintOf(recording);
    for (const std::string& paint : row.keptPaint) Copy(SkinOf(paint), KeptPaint(paint)).Forget();
}

void LetGo(const StoredReplay& gone) {
    RecordStore* const store = Database::ObjectDb();
    if (!store) return;
    const auto isNamed = [&](auto names) { return store->First<StoredReplay>(names).has_value(); };
    if (const std::string& level = gone.keptLevel;
        !level.empty() && !isNamed([&](const StoredReplay& other) { return other.keptLevel == level; }))
        FileCache::Release(CacheKeys::ReplayLevel(level));
    for (const std::string& paint : gone.keptPaint)
        if (!isNamed([&](const StoredReplay& other) { return std::ranges::count(other.keptPaint, paint) > 0; }))
            FileCache::Release(CacheKeys::ReplayPaint(paint));
}

Task<std::optional<Bytes>> LevelOf(StoredReplay replay) {
    if (replay.keptLevel.empty()) co_return std::nullopt;
    co_return co_await KeptLevel(replay.keptLevel).ReadBytesAsync();
}

Task<> BringPaintBack(ReplayRecording::Shared recording) {
    for (const std::string& paint : PaintOf(*recording)) co_await Copy(KeptPaint(paint), SkinOf(paint));
}

}  // namespace game::ReplaySurroundings
