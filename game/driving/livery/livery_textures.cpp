#include "game/driving/livery/livery_textures.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/downloads.h"
#include "game/online/generation/generic_images.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::ZOZizizaClient {

static CacheEntry SkinOf(std::string_view id) { return FileCache::Get(TierFor(id), CacheKeys::LiverySkinKtx2(id)); }

// Whether this server has given the paint its id, and not the one of the player whose truck wears it.
static bool IsFromHere(std::string_view id) {
    return !Database::IsLiveryOwnedByEventId(id) ||
           Ownership::ServerOf(Database::LiveryAccount()) == Ownership::ServerHere();
}
// Another server may have given its own picture the id of one from here. So what came from there is only shown if this server
// doesn't have it.
static bool IsSure(std::string_view id) {
    const std::string from = SkinOf(id).From();
    return from.empty() || FileCache::place.empty() || from == FileCache::place || !IsFromHere(id);
}

static Task<> Keep(std::string id, Bytes picture) {
    const CacheEntry skin = SkinOf(id);
    // What is persistent belongs to somebody on this machine.
    const bool isOthers = skin.IsPersistent() && !Database::IsLiveryOwnedByEventId(id);
    if (!skin.Exists() || (IsFromHere(id) && !isOthers)) co_await Downloads::Keep(skin, std::move(picture));
}

static constexpr int kAttempts = 3;
static constexpr float kPause = 0.6f;  // seconds between two tries; each pause is longer

static void ThrowIfCancelled(const Cancel& cancel) {
    if (cancel.Requested()) throw Cancelled();
}

// Bodies are laid out on a square: a picture of another shape was not made for one.
static TextureRef IfSquare(TextureRef texture, const std::string& id) {
    if (!texture || texture->Width() == texture->Height()) return texture;
    Log::Warning(
        fmt::format("[ZOZizizaClient] Livery {} is {} x {}, not a square", id, texture->Width(), texture->Height()));
    Destroy(texture.Get());
    return nullptr;
}

bool HasCachedLiveryTexture(std::string_view id) { return !id.empty() && SkinOf(id).Exists(); }

Task<TextureRef> LoadLiveryTextureFromCache(std::string id, Cancel cancel, unsigned mipLevel) {
    if (cancel.Requested() || !HasCachedLiveryTexture(id)) co_return nullptr;
    const CacheEntry entry = SkinOf(id);
    const TextureRef texture =
        IfSquare(co_await Ktx2Texture::LoadAsync(entry, fmt::format("livery_{}_cache", id), cancel, mipLevel), id);
    if (!texture && !cancel.Requested()) {
        Log::Warning(fmt::format("[ZOZizizaClient] Cached livery KTX2 failed to decode for {} — evicting", id));
        entry.Delete();
    }
    co_return texture;
}

// Only a picture that can be read is kept. If the disk is full, the picture is still shown, but not kept.
Task<TextureRef> LoadLiveryKtx2(std::string id, std::string url, Cancel cancel, unsigned mipLevel) {
    if (id.empty() || url.empty()) co_return nullptr;
    if (IsSure(id))
        if (const TextureRef cached = co_await LoadLiveryTextureFromCache(id, cancel, mipLevel)) co_return cached;
    ThrowIfCancelled(cancel);
    const Response<Bytes> file = co_await Downloads::Get(url, cancel);
    ThrowIfCancelled(cancel);
    if (!file.Success()) {
        Log::Warning(
            fmt::format("[ZOZizizaClient] Direct KTX2 URL download failed for {}: {}", id, ParseUtil::WhyFailed(file)));
        co_return nullptr;
    }
    if (!Ktx2Texture::IsLikelyKtx2(file.Value())) co_return nullptr;
    const TextureRef texture =
        IfSquare(co_await Ktx2Texture::LoadAsync(file.Value(), fmt::format("livery_{}_url", id), cancel, mipLevel), id);
    if (texture) co_await Keep(id, file.Value());
    if (cancel.Requested()) Destroy(texture.Get());
    ThrowIfCancelled(cancel);
    co_return texture;
}

Task<Response<TextureRef>> LoadLiveryTexture(std::string id, std::string resultFileUrl, Cancel cancel, unsigned mipLevel) {
    if (id.empty()) co_return Error("Event objectId is required");
    if (IsSure(id))
        if (const TextureRef cached = co_await LoadLiveryTextureFromCache(id, cancel, mipLevel)) co_return cached;
    ThrowIfCancelled(cancel);
    if (const TextureRef direct = co_await LoadLiveryKtx2(id, resultFileUrl, cancel, mipLevel)) co_return direct;
    const LiveryResponse event = co_await GetEvent(id, cancel);
    if (!event.Success()) co_return event.Typeless();
    co_return co_await LoadLiveryTexture(event.Value(), cancel, mipLevel);
}

Task<Response<TextureRef>> LoadLiveryTexture(std::shared_ptr<ZOZizizaEvent> event, Cancel cancel, unsigned mipLevel) {
    if (!event) throw NullArgument("liveryEvent");
    ThrowIfCancelled(cancel);
    const std::string id = event->Id();
    const std::vector<std::string> urls{event->TransientKtx2Url, event->resultFileKtx2().url};
    const bool hasAny = std::ranges::any_of(urls, [](const std::string& url) { return !url.empty(); });
    // Several tries, so that a short break of the connection doesn't cost the paint
    for (int attempt = 0; attempt < (hasAny ? kAttempts : 0); attempt++) {
        if (attempt > 0) co_await RealSeconds(kPause * float(attempt), cancel);
        for (const std::string& url : urls)
            if (const TextureRef texture = co_await LoadLiveryKtx2(id, url, cancel, mipLevel)) co_return texture;
    }
    const std::string url = co_await EnsureKtx2Url(id, cancel);
    ThrowIfCancelled(cancel);
    if (url.empty()) co_return Error("KTX2 unavailable for livery " + id);
    if (const TextureRef texture = co_await LoadLiveryKtx2(id, url, cancel, mipLevel)) co_return texture;
    co_return Error("livery " + id + " KTX2 download/decode failed");
}

Task<std::string> EnsureKtx2Url(std::string id, Cancel cancel, bool rebake) {
    return Downloads::Ensure("AI_EnsureLiveryGpu", std::move(id), "ktx2", std::move(cancel), rebake);
}

Task<> EnsureLiveryKtx2UrlForTruck(int truckOID, Cancel cancel) {
    const std::string id = Database::GetLiveryEventObjectId(truckOID);
    const auto isMissing = [&] {
        return Database::GetLiveryEventObjectId(truckOID) == id && Database::GetLiveryKtx2Url(truckOID).empty();
    };
    if (id.empty() || !isMissing()) co_return;
    const std::string url = co_await EnsureKtx2Url(id, std::move(cancel));
    if (!url.empty() && isMissing()) Database::SetLiveryKtx2Url(truckOID, url);
}

Task<TextureRef> LoadLiveryThumb(std::string id, Parse::File thumbFile, Cancel cancel, bool allowBake) {
    if (id.empty()) co_return nullptr;
    const auto thumb = co_await AIGenericClient::LoadThumbFromFile(thumbFile, id, cancel);
    if (thumb.Success() || !allowBake) co_return thumb.Value();
    const std::string url = co_await Downloads::Ensure("AI_EnsureLiveryGpu", id, "thumb", cancel);
    co_return url.empty() ? nullptr : (co_await AIGenericClient::LoadThumbFromUrl(url, id, cancel)).Value();
}

}  // namespace game::ZOZizizaClient
