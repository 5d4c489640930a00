#include "game/online/generation/generic_images.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/net/web.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/files.h"
#include "game/online/generation/downloads.h"
#include "game/online/generation/scene_pictures.h"

using namespace engine;

namespace game::AIGenericClient {
namespace {

CacheEntry PictureOf(const std::string& id) { return FileCache::Get(CacheTier::Temporary, CacheKeys::AiKtx2(id)); }
CacheEntry ThumbOf(const std::string& id) { return FileCache::Get(CacheTier::Temporary, CacheKeys::AiThumb(id), 7); }

// Only JPEGs. Null: it is none, or damaged.
Ref<Texture> DecodeThumb(const Bytes& bytes, const std::string& id) {
    if (!AsText(bytes).starts_with("\xFF\xD8\xFF")) return nullptr;
    Texture& texture = Texture::Create("thumb_" + id, 1, 1);
    if (texture.Load(bytes)) {
        texture.Upload(true);
        return &texture;
    }
    Destroy(&texture);
    return nullptr;
}

Task<TextureResponse> Download(std::string id, std::string url, Cancel cancel, unsigned mipLevel) {
    const Response<Bytes> file = co_await Downloads::Get(url, cancel);
    if (!file.Success()) co_return Error("KTX2 download failed: " + ParseUtil::WhyFailed(file));
    if (!Ktx2Texture::IsLikelyKtx2(file.Value())) co_return Error("KTX2 payload invalid for " + id);
    const Ref<Texture> texture = co_await Ktx2Texture::LoadAsync(file.Value(), "generic_" + id, cancel, mipLevel);
    if (!texture) co_return Error("KTX2 decode failed for " + id);
    co_await Downloads::Keep(PictureOf(id), file.Value());
    co_return texture;
}

// Null if there is none.
Task<Ref<Texture>> FromDisk(std::string id, Cancel cancel, unsigned mipLevel) {
    const CacheEntry entry = PictureOf(id);
    if (!entry.Exists()) co_return nullptr;
    const Ref<Texture> texture = co_await Ktx2Texture::LoadAsync(entry, "generic_" + id, cancel, mipLevel);
    if (!texture && !cancel.Requested()) entry.Delete();
    co_return texture;
}

Task<TextureResponse> FromServer(std::string id, std::string directUrl, Cancel cancel, unsigned mipLevel) {
    if (!directUrl.empty()) {
        auto texture = co_await Download(id, directUrl, cancel, mipLevel);
        if (texture.Success() || cancel.Requested()) co_return texture;
    }
    const std::string url = co_await Downloads::Ensure("AI_EnsureGenericGpu", id, "ktx2", cancel);
    if (url.empty()) co_return Error("KTX2 unavailable for generic event " + id);
    co_return co_await Download(id, url, cancel, mipLevel);
}

Ref<Texture> CachedThumb(const std::string& id) {
    const std::optional<Bytes> bytes = Downloads::IsSure(ThumbOf(id)) ? ThumbOf(id).ReadBytes() : std::nullopt;
    return bytes ? DecodeThumb(*bytes, id) : nullptr;
}

Task<TextureResponse> ShowThumb(std::string id, Bytes bytes) {
    const Ref<Texture> texture = DecodeThumb(bytes, id);
    if (!texture) co_return Error("Thumb decode failed for " + id);
    if (!id.empty()) co_await Downloads::Keep(ThumbOf(id), std::move(bytes));
    co_return texture;
}

}  // namespace

Task<TextureResponse> LoadEventTexture(EventRef event, Cancel cancel, unsigned mipLevel) {
    if (!event || event->Id().empty()) co_return Error("Event has no id");
    co_return co_await LoadKtx2(event->Id(), std::move(cancel), mipLevel, event->resultImageKtx2().url);
}

Task<TextureResponse> LoadKtx2(std::string id, Cancel cancel, unsigned mipLevel, std::string directUrl) {
    if (cancel.Requested()) co_return Cancelled();
    if (id.empty()) co_return Error("eventId is required");
    ScenePictures::keys.insert(CacheKeys::AiKtx2(id));
    const bool isSure = Downloads::IsSure(PictureOf(id));
    if (isSure)
        if (const Ref<Texture> known = co_await FromDisk(id, cancel, mipLevel)) co_return known;
    if (cancel.Requested()) co_return Cancelled();
    const CancelSource limit({cancel}, isSure ? 0 : Downloads::kPatience);
    auto loaded = co_await FromServer(id, std::move(directUrl), limit.Token(), mipLevel);
    if (loaded.Success() || isSure || cancel.Requested()) co_return loaded;
    const Ref<Texture> doubtful = co_await FromDisk(id, cancel, mipLevel);
    co_return doubtful ? TextureResponse(doubtful) : loaded;
}

Task<TextureResponse> LoadThumb(EventRef event, Cancel cancel, bool allowBake) {
    if (!event || event->Id().empty()) co_return Error("Event has no id");
    auto thumb = co_await LoadThumbFromFile(event->resultImageThumb(), event->Id(), cancel);
    if (thumb.Success()) co_return thumb;
    co_return co_await LoadThumb(event->Id(), cancel, allowBake);
}

Task<TextureResponse> LoadThumb(std::string id, Cancel cancel, bool allowBake) {
    if (id.empty()) co_return Error("eventId is required");
    if (const Ref<Texture> cached = CachedThumb(id)) co_return cached;
    if (!allowBake) co_return Error("Thumb not cached for " + id + " (bake disabled)");
    const std::string url = co_await Downloads::Ensure("AI_EnsureGenericGpu", id, "thumb", cancel);
    if (url.empty()) co_return Error("Thumb unavailable for generic event " + id);
    co_return co_await LoadThumbFromUrl(url, id, cancel);
}

Task<TextureResponse> LoadThumbFromFile(Parse::File file, std::string id, Cancel cancel) {
    if (id.empty()) co_return Error("eventId is required");
    if (const Ref<Texture> cached = CachedThumb(id)) co_return cached;
    if (file.url.empty()) co_return Error("No thumb file for " + id);
    co_return co_await LoadThumbFromUrl(file.url, id, cancel);
}

Task<TextureResponse> LoadThumbFromUrl(std::string url, std::string id, Cancel cancel) {
    if (url.empty()) co_return Error("url is required");
    const Response<Bytes> file = co_await Downloads::Get(url, cancel);
    if (cancel.Requested()) co_return Error("Thumb load cancelled");
    if (!file.Success()) co_return Error("Thumb download failed: " + ParseUtil::WhyFailed(file));
    co_return co_await ShowThumb(id, file.Value());
}

Task<std::string> BringIfLost(std::string id, std::string kind) {
    const auto there = co_await ParseUtil::CallWithin<Parse::Map>(
        20, "AI_EnsureGenericGpu", {{"eventId", id}, {"format", "ktx2"}}, {}, CloudFuncOptions::NoRetry);
    if (there.Success()) co_return id;
    const BackendFault* const fault = ParseUtil::FindParseException(there.Exception());
    auto picture = co_await PictureOf(id).ReadBytesAsync();
    if (!fault || fault->Code() != Parse::Code::ValidationFailed || !picture) co_return "";
    const auto brought = co_await ParseUtil::CallWithin<Parse::Map>(
        120, "AI_BringPicture", {{"id", id}, {"kind", kind}, {"picture", *picture}}, {}, CloudFuncOptions::NoRetry);
    const std::string now = brought.Value()["objectId"].Text();
    if (Downloads::IsNeededElsewhere(CacheKeys::AiKtx2(now))) co_return "";  // so it is no copy
    if (now.empty()) Log::Warning("[AIGenericClient] " + id + " stays here: " + ParseUtil::WhyFailed(brought));
    else co_await Downloads::Keep(PictureOf(now), *std::move(picture));
    co_return now;
}

}  // namespace game::AIGenericClient
