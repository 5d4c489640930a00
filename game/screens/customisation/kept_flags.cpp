#include "game/screens/customisation/kept_flags.h"

#include "engine/core/log.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/online/generation/downloads.h"

using namespace engine;

namespace game::KeptFlags {
namespace {

constexpr int kVersion = 1;

// Stored on players' disks in this form, so it must not change.
struct AIFlagCacheMeta {
    int version = 0;
    bool hasRects = false;
    float frontX = 0, frontY = 0, frontZ = 0, frontW = 0, backX = 0, backY = 0, backZ = 0, backW = 0;

    static void Describe(Type<AIFlagCacheMeta>& t) {
        using T = AIFlagCacheMeta;
        t.Name("AIFlagCacheMeta");
        t.Field("version", &T::version);
        t.Field("hasRects", &T::hasRects);
        t.Field("frontX", &T::frontX), t.Field("frontY", &T::frontY);
        t.Field("frontZ", &T::frontZ), t.Field("frontW", &T::frontW);
        t.Field("backX", &T::backX), t.Field("backY", &T::backY);
        t.Field("backZ", &T::backZ), t.Field("backW", &T::backW);
    }
};

CacheEntry PictureOf(const std::string& id) { return FileCache::Get(CacheTier::Persistent, CacheKeys::AiFlagKtx2(id)); }
CacheEntry SidesEntry(const std::string& id) { return FileCache::Get(CacheTier::Persistent, CacheKeys::AiFlagMeta(id)); }

}  // namespace

bool IsSure(const std::string& id) { return Downloads::IsSure(PictureOf(id)); }

Task<Ref<Texture>> Load(std::string id, Cancel cancel) {
    const CacheEntry entry = PictureOf(id);
    if (!entry.Exists()) co_return nullptr;
    const Ref<Texture> texture = co_await Ktx2Texture::LoadAsync(entry, "aiFlag", cancel, 0, true);
    if (!texture && !cancel.Requested()) FileCache::Release(entry.key), FileCache::Release(CacheKeys::AiFlagMeta(id));
    co_return texture;
}

Sides SidesOf(const std::string& id) {
    const auto json = SidesEntry(id).ReadBytes();
    if (!json) return {};
    try {
        const auto kept = FromJson<AIFlagCacheMeta>(AsText(*json));
        if (kept.version == kVersion && kept.hasRects)
            return {{kept.frontX, kept.frontY, kept.frontZ, kept.frontW},
                    {kept.backX, kept.backY, kept.backZ, kept.backW},
                    true};
    } catch (const std::exception&) {
        FileCache::Release(CacheKeys::AiFlagMeta(id));
    }
    return {};
}

Task<> Keep(std::string id) {
    const CacheEntry loaded = FileCache::Get(CacheTier::Temporary, CacheKeys::AiKtx2(id));
    if (!Downloads::IsSure(loaded)) co_return;
    auto picture = co_await loaded.ReadBytesAsync();
    if (picture) co_await Downloads::Keep(PictureOf(id), *std::move(picture));
}

void KeepSides(const std::string& id, const Sides& sides) {
    const auto& [front, back, told] = sides;
    const AIFlagCacheMeta meta{kVersion, told, front.x, front.y, front.z, front.w, back.x, back.y, back.z, back.w};
    try {
        SidesEntry(id).WriteBytes(AsBytes(ToJson(meta)));
    } catch (const std::exception& error) {
        Log::Warning("[Reward_Flag] Failed to cache AI flag metadata " + id + ": " + error.what());
    }
}

}  // namespace game::KeptFlags
