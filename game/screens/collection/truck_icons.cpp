#include "game/screens/collection/truck_icons.h"

#include <fmt/format.h>
#include <map>

#include "engine/core/log.h"
#include "engine/core/wait.h"
#include "engine/render/graphics.h"
#include "engine/render/halved.h"
#include "engine/render/render_texture.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/store/trucks.h"
#include "game/driving/livery/livery_icons.h"
#include "game/driving/livery/truck_dress.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/cache/file_cache.h"
#include "game/screens/collection/truck_studio.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

TruckIcon::~TruckIcon() { Destroy(texture.Get()); }

namespace TruckIcons {
namespace {

std::map<std::string, std::weak_ptr<TruckIcon>> _sprites;

std::string KeyPrefix(const TruckAsset& truck) { return fmt::format("truck_icon_{}_", truck.oid); }

constexpr double kPaintWait = 15;  // real seconds: generated paint may have to be fetched

// Anything that may change the truck's looks is a part of the key.
std::string KeyOf(const TruckAsset& truck) {
    std::string looks = Version::Application().Full() + truck.body;
    looks += Database::GetLiveryEventObjectId(truck.oid);
    if (const auto saved = Database::GetTruckReward(truck.oid))
        looks.append(reinterpret_cast<const char*>(saved->data.data()), saved->data.size());
    return fmt::format("{}{:x}", KeyPrefix(truck), std::hash<std::string>()(looks));
}

std::shared_ptr<TruckIcon> InMemory(const std::string& key) {
    const auto known = _sprites.find(key);
    return known == _sprites.end() ? nullptr : known->second.lock();
}

// Drawn twice as large, for smooth edges.
Image Photograph(const TruckStudio& studio) {
    const Temporary large({2 * kSize.width, 2 * kSize.height, Format::Colour, 24}), small({kSize.width, kSize.height});
    studio.Draw(*large, {});
    Graphics::Copy(*large, &*small);
    const DrawInto into(&*small);
    return Graphics::Read({0, 0, kSize.width, kSize.height});
}

// Waits for its paint, flags and tyres. False: some have not come.
Task<bool> IsWhole(Ref<SceneObject> truck, Cancel cancel) try {
    const Ref<ZOZizizaData> paint = truck->Get<ZOZizizaData>(Where::Below, Inactive::Include);
    if (paint) co_await paint->WaitForReady(cancel);
    const bool isPainted = !paint || paint->eventObjectId.empty() || paint->HasLoadedLivery();
    co_return co_await IsDressed(truck, cancel) && isPainted;
} catch (const Cancelled&) {
    co_return false;
}

void KeepOnDisk(const TruckAsset& truck, const CacheEntry& entry, const Image& picture) {
    try {
        FileCache::DropByKeyPrefix(KeyPrefix(truck));
        entry.WriteBytes(WritePng(picture));
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[TruckIcons] The icon of truck {} is not kept: {}", truck.oid, error.what()));
    }
}

}  // namespace

Task<std::shared_ptr<TruckIcon>> AcquireIconAsync(TruckAsset truck, Cancel cancel) {
    const std::string key = KeyOf(truck);
    if (auto icon = InMemory(key)) co_return icon;

    const CacheEntry entry = FileCache::Get(CacheTier::Temporary, key);
    const std::optional<Bytes> file = entry.ReadBytes();
    std::optional<Image> picture = file ? ReadImage(*file) : std::nullopt;
    if (!picture) {
        co_await TruckStudio::Prepare(truck);
        co_await NextFrame(cancel);
        if (auto icon = InMemory(key)) co_return icon;  // somebody else has asked for the same one, and has it already
        // taken from the list, since trucks keep a pointer to their entry
        const TruckAsset* const listed = Database::Truck(truck.oid);
        if (!listed) co_return nullptr;
        const TruckStudio studio(*listed);
        const CancelSource limit({cancel}, kPaintWait);
        const bool isWhole = co_await IsWhole(&studio.Truck()->GetObject(), limit.Token());
        if (cancel.Requested() || !Database::Truck(truck.oid)) co_return nullptr;
        picture = Photograph(studio);
        Generator::Trucks::ReleaseUnusedTruckAssets();
        if (isWhole) KeepOnDisk(truck, entry, *picture);  // an incomplete picture isn't kept: the next try may show more
    }
    const auto icon = std::make_shared<TruckIcon>(Texture::Create(key, WithLevels(*std::move(picture))));
    icon->texture->SetWrapping(Wrap::Clamp);
    _sprites[key] = icon;
    co_return icon;
}

Task<std::shared_ptr<TruckIcon>> AcquireIconByUrlAsync(std::string url) {
    const std::string key = fmt::format("url_{:x}", std::hash<std::string>()(url));
    if (auto icon = InMemory(key)) co_return icon;
    Ref<Texture> picture = ZOZizizaClient::LoadIconFromDisk(key);
    if (!picture) picture = co_await ZOZizizaClient::DownloadAndCacheIconByUrl(key, url);
    if (!picture) co_return nullptr;
    const auto icon = std::make_shared<TruckIcon>(*picture);
    _sprites[key] = icon;
    co_return icon;
}

Task<std::shared_ptr<TruckIcon>> AcquireIconByPaintAsync(std::string eventObjectId) {
    const std::string key = "paint_" + eventObjectId;
    if (auto icon = InMemory(key)) co_return icon;
    const Ref<Texture> picture = co_await ZOZizizaClient::LoadIcon(std::move(eventObjectId));
    if (!picture) co_return nullptr;
    const auto icon = std::make_shared<TruckIcon>(*picture);
    _sprites[key] = icon;
    co_return icon;
}

}  // namespace TruckIcons
}  // namespace game
