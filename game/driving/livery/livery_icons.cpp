#include "game/driving/livery/livery_icons.h"

#include <fmt/format.h>

#include <map>

#include "engine/core/log.h"
#include "engine/render/halved.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/data/livery/livery_trucks.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/util/budgets.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/generation/downloads.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::ZOZizizaClient {
namespace {

std::map<std::string, Bytes> pendingAdminIcons;  // by event, until the backend has confirmed them
bool isReconciling = false;

CacheEntry IconEntry(std::string_view id) { return FileCache::Get(TierFor(id), CacheKeys::LiveryThumb(id)); }
CacheEntry IconHdEntry(std::string_view id) { return FileCache::Get(TierFor(id), CacheKeys::LiveryThumbHd(id)); }

Ref<Texture> Show(Span picture, std::string_view name) {
    std::optional<Image> image = picture.empty() ? std::nullopt : ReadImage(picture, Budgets::kThumbnail);
    if (!image) return nullptr;
    Texture& texture = Texture::Create(fmt::format("livery_sprite_{}", name), WithLevels(*std::move(image)));
    texture.SetWrapping(Wrap::Clamp);
    texture.Upload(true);
    return &texture;
}

Ref<Texture> FromDisk(const CacheEntry& entry, std::string_view name) {
    const std::optional<Bytes> file = entry.ReadBytes();
    return file ? Show(*file, name) : nullptr;
}

Task<Ref<Texture>> Download(std::string url, CacheEntry entry, std::string name) {
    const Response<Bytes> file = co_await Downloads::Get(url, {});
    const Ref<Texture> icon = file.Success() ? Show(file.Value(), name) : nullptr;
    if (icon) co_await Downloads::Keep(entry, file.Value());
    co_return icon;
}

Task<std::optional<Parse::File>> Upload(const char* form, std::string id, Bytes picture, const char* type) {
    return SaveFileResilientAsync(fmt::format(fmt::runtime(form), id, DateTime::Now().ticks), std::move(picture), type);
}

}  // namespace

// ---- On this machine

Task<bool> SaveLocalTruckIcon(std::string id, Ref<Renderer> target, Ref<SceneObject> truckRoot) {
    if (id.empty()) co_return false;
    TruckScreenshot taken = co_await CaptureTruckScreenshotAsync(target, truckRoot);
    if (taken.icon.empty()) co_return false;
    co_await IconEntry(id).WriteBytesAsync(std::move(taken.icon));
    if (!taken.admin.empty()) pendingAdminIcons[id] = std::move(taken.admin);
    OnIconChanged.Raise(id);
    co_return true;
}

bool HasLocalIcon(std::string_view id) { return !id.empty() && IconEntry(id).Exists(); }

bool HasValidLocalIcon(std::string_view id) {
    const std::optional<Bytes> file = id.empty() ? std::nullopt : IconEntry(id).ReadBytes();
    const std::optional<Image> icon = file ? ReadImage(*file) : std::nullopt;
    return icon && !IsDegenerateCapture(icon->bytes, icon->width, icon->height);
}

Ref<Texture> LoadIconFromDisk(std::string_view id) { return id.empty() ? nullptr : FromDisk(IconEntry(id), id); }
Ref<Texture> LoadHdIconFromDisk(std::string_view id) {
    return id.empty() ? nullptr : FromDisk(IconHdEntry(id), fmt::format("{}_hd", id));
}

// ---- From the backend

Task<Ref<Texture>> LoadIcon(std::string id) {
    if (const Ref<Texture> known = LoadIconFromDisk(id); known || id.empty()) co_return known;
    const LiveryResponse event = co_await GetEvent(id);
    if (!event.Success() || event.Value()->iconFile().url.empty()) co_return nullptr;
    co_return co_await Download(event.Value()->iconFile().url, IconEntry(id), id);
}

Task<Ref<Texture>> LoadHdIcon(std::string id) {
    if (const Ref<Texture> known = LoadHdIconFromDisk(id); known || id.empty()) co_return known;
    const LiveryResponse event = co_await GetEvent(id);
    if (!event.Success() || event.Value()->iconFileHd().url.empty()) co_return nullptr;
    co_return co_await Download(event.Value()->iconFileHd().url, IconHdEntry(id), id + "_hd");
}

Task<Ref<Texture>> DownloadAndCacheIconByUrl(std::string cacheKey, std::string url) {
    return Download(std::move(url), FileCache::Get(CacheTier::Temporary, CacheKeys::LiveryThumb(cacheKey), 7), cacheKey);
}

Task<Response<>> UploadCachedIcon(std::string id, std::string snapshotHash) {
    if (id.empty()) co_return Error("Event objectId is required");
    std::optional<Bytes> icon = IconEntry(id).ReadBytes();
    if (!icon || icon->empty()) co_return Error("No local icon cached for " + id);
    const auto file = co_await Upload("icon_{}_{}.png", id, *std::move(icon), "image/png");
    if (!file) co_return Error("Failed to upload truck icon (network timeout)");
    Parse::Map parameters{{"eventObjectId", id}, {"iconFile", *file}, {"force", true}};
    if (!snapshotHash.empty()) parameters.Set("truckSnapshotHash", snapshotHash);
    const auto pending = pendingAdminIcons.find(id);
    const Bytes admin = pending == pendingAdminIcons.end() ? Bytes() : pending->second;
    if (!admin.empty()) {
        const auto adminFile = co_await Upload("icon_admin_{}_{}.jpg", id, admin, "image/jpeg");
        if (!adminFile) co_return Error("Failed to upload admin truck icon (network timeout)");
        parameters.Set("iconFileAdmin", *adminFile);
    }
    const auto attached = co_await ParseUtil::CallWithin<>(30, "AI_AttachLiveryIcon", std::move(parameters));
    if (!attached.Success()) co_return attached;

    const LiveryResponse event = co_await GetEvent(id);
    if (!event.Success()) co_return event.Typeless();
    if (event.Value()->iconFile().url.empty())
        co_return Error(fmt::format("Server did not retain iconFile for {} after attach", id));
    if (const std::string theirs = event.Value()->truckSnapshotHash(); !snapshotHash.empty() && theirs != snapshotHash)
        co_return Error(
            fmt::format("Server snapshot hash mismatch for {}: server='{}' expected='{}'", id, theirs, snapshotHash));
    if (const auto sent = pendingAdminIcons.find(id); sent != pendingAdminIcons.end() && sent->second == admin)
        pendingAdminIcons.erase(sent);  // kept if a newer icon was taken meanwhile
    Log::Info(fmt::format("[ZOZizizaClient] Confirmed server icon for {} (hash={})", id, snapshotHash));
    co_return Response<>::Successful();
}

static Task<> UploadPendingIcons() {
    for (const Database::LiveryIconWork& work : Database::GetLiveriesNeedingIconUpload()) {
        if (!HasValidLocalIcon(work.eventObjectId)) continue;
        if (co_await IsOfAnother(work.eventObjectId)) {
            // The livery is another player's, and has that player's icon
            Database::SetLiveryIconConfirmed(work.truckOID, work.capturedHash);
            continue;
        }
        const Response<> uploaded = co_await UploadCachedIcon(work.eventObjectId, work.capturedHash);
        if (uploaded.Success()) {
            Database::SetLiveryIconConfirmed(work.truckOID, work.capturedHash);
            OnIconChanged.Raise(work.eventObjectId);
        } else {
            Log::Info(fmt::format("[TruckIcons] Icon upload deferred for {}: {}", work.eventObjectId,
                                  ParseUtil::WhyFailed(uploaded)));
        }
    }
    isReconciling = false;
}

void ReconcilePendingIconUploads() {
    if (!std::exchange(isReconciling, true)) UploadPendingIcons().Forget();
}

}  // namespace game::ZOZizizaClient
