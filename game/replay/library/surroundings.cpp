#include "game/replay/library/surroundings.h"

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "game/data/store/database.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/generation/livery_client.h"
#include "game/online/generation/scene_pictures.h"

using namespace engine;

namespace game::ReplaySurroundings {
namespace {

constexpr int kForever = 0;
constexpr int kPatience = 60;  // seconds, for pictures that are still on their way
constexpr std::size_t kMostPictures = 100;

std::shared_ptr<const Bytes> placed;  // the players' level that was loaded last

CacheEntry KeptLevel(std::string_view digest) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayLevel(digest), kForever);
}
CacheEntry KeptPaint(std::string_view id) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayPaint(id), kForever);
}
CacheEntry KeptPicture(std::string_view key) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayPicture(key), kForever);
}
CacheEntry SkinOf(std::string_view id) { return FileCache::Get(ZOZizizaClient::TierFor(id), CacheKeys::LiverySkinKtx2(id)); }

// If the disk is full, the replay is kept without this copy.
Task<> Copy(CacheEntry from, CacheEntry to) {
    try {
        if (to.Exists()) co_return;
        if (auto content = co_await from.ReadBytesAsync()) co_await to.WriteBytesAsync(*std::move(content));
    } catch (const std::exception& e) {
        Log::Warning("[Replay] " + to.key + " could not be kept: " + e.what());
    }
}

Task<> CopyOnceThere(CacheEntry from, CacheEntry to) {
    for (int second = 0; second < kPatience && !from.Exists() && !to.Exists(); second++) co_await RealSeconds(1);
    co_await Copy(std::move(from), std::move(to));
}

// The truck's paint. Empty if it has none, or if the truck can't be built again.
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

void LevelIsPlaced(Bytes level) {
    placed = std::make_shared<const Bytes>(std::move(level));
    ScenePictures::keys.clear();
}

void TakeLevel(StoredReplay& row, Span bytes) {
    row.keptLevel = Sha256(bytes);
    if (const CacheEntry level = KeptLevel(row.keptLevel); !level.Exists()) level.WriteBytes(bytes);
}

std::optional<Level> Loaded() {
    if (!placed) return {};
    return Level{placed, {ScenePictures::keys.begin(), ScenePictures::keys.end()}};
}

void KeepLevel(StoredReplay& row, const Level& level) {
    if (!row.keptPictures.empty()) return;
    if (row.keptLevel.empty()) TakeLevel(row, *level.content);
    // The level that is loaded isn't that of the replay, which came from another machine.
    else if (row.keptLevel != Sha256(*level.content)) return;
    for (const std::string& key : level.pictures)  // these names come from other players
        if (row.keptPictures.size() < kMostPictures && Files::IsPlainName(key)) row.keptPictures.push_back(key);
    for (const std::string& key : row.keptPictures)
        CopyOnceThere(FileCache::Get(CacheTier::Temporary, key), KeptPicture(key)).Forget();
}

void KeepPaint(const ReplayRecording& recording, StoredReplay& row) {
    row.keptPaint = PaintOf(recording);
    for (const std::string& paint : row.keptPaint) Copy(SkinOf(paint), KeptPaint(paint)).Forget();
}

void LetGo(const StoredReplay& gone) {
    RecordStore* const store = Database::ObjectDb();
    if (!store) return;
    const auto release = [&](const std::string& name, const std::string& key, auto isNamedBy) {
        if (!name.empty() && !store->First<StoredReplay>(isNamedBy)) FileCache::Release(key);
    };
    release(gone.keptLevel, CacheKeys::ReplayLevel(gone.keptLevel),
            [&](const StoredReplay& other) { return other.keptLevel == gone.keptLevel; });
    for (const std::string& paint : gone.keptPaint)
        release(paint, CacheKeys::ReplayPaint(paint),
                [&](const StoredReplay& other) { return std::ranges::count(other.keptPaint, paint) > 0; });
    for (const std::string& picture : gone.keptPictures)
        release(picture, CacheKeys::ReplayPicture(picture),
                [&](const StoredReplay& other) { return std::ranges::count(other.keptPictures, picture) > 0; });
}

Task<std::optional<Bytes>> LevelOf(StoredReplay replay) {
    if (replay.keptLevel.empty()) co_return std::nullopt;
    for (const std::string& key : replay.keptPictures)
        co_await Copy(KeptPicture(key), FileCache::Get(CacheTier::Temporary, key));
    co_return co_await KeptLevel(replay.keptLevel).ReadBytesAsync();
}

Task<std::optional<Bytes>> LevelToSend(StoredReplay replay) {
    if (replay.keptLevel.empty()) co_return std::nullopt;
    co_return co_await KeptLevel(replay.keptLevel).ReadBytesAsync();
}

Task<> BringPaintBack(ReplayRecording::Shared recording) {
    for (const std::string& paint : PaintOf(*recording)) co_await Copy(KeptPaint(paint), SkinOf(paint));
}

}  // namespace game::ReplaySurroundings
