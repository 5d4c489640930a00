#include "game/data/livery/livery_trucks.h"

#include <algorithm>

#include "engine/core/log.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/trucks.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/util/words.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::Database {

// ---- Records

std::vector<LiveryUnlocked> LiveriesUnlocked() {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    const auto all = store->All<LiveryUnlocked>();
    return {all.begin(), all.end()};
}

std::optional<LiveryUnlocked> GetLiveryUnlockedRecord(int truckOID) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    return store->First<LiveryUnlocked>([=](const auto& livery) { return livery.truck == truckOID; });
}

bool IsLiveryOwnedByEventId(std::string_view eventObjectId) {
    return !eventObjectId.empty() &&
           std::ranges::count(LiveriesUnlocked(), eventObjectId, &LiveryUnlocked::eventObjectId) > 0;
}

// ---- Entries of the catalogue

static void AddToCatalogue(const LiveryUnlocked& livery) {
    const TruckAsset* const original = Truck(livery.templateOID);
    if (!original || !original->isTemplate || Truck(livery.truck)) return;
    TruckAsset truck{
        .oid = livery.truck,
        .displayName = livery.truckName.empty() ? original->displayName : InCapitals(livery.truckName),
        .body = original->body,
        .chassis = original->chassis,
        .logo = original->logo,
        .bodyPositionX = original->bodyPositionX,
        .bodyPositionY = original->bodyPositionY,
        .bodyPositionZ = original->bodyPositionZ,
        .bodyRotationX = original->bodyRotationX,
        .bodyRotationY = original->bodyRotationY,
        .bodyRotationZ = original->bodyRotationZ,
        .upgradePrefab = original->upgradePrefab,
        .addedVersion = original->addedVersion,
        .horsepower = original->horsepower,
        .difficulty = original->difficulty,
        .isLivery = true,
    };
    ApplyFavoriteToTruck(DatabaseAssets::AddTruck(std::move(truck)));
}

void LoadLiveryTrucks() { std::ranges::for_each(LiveriesUnlocked(), &AddToCatalogue); }

// ---- Coming and going

void AddLiveryTruck(LiveryUnlocked& livery) {
    livery.truck = 2000;
    for (const LiveryUnlocked& other : LiveriesUnlocked()) livery.truck = std::max(livery.truck, other.truck + 1);
    StoreObject(livery);
    AddToCatalogue(livery);
}

int SetUnlockedLivery(const TruckAsset& fromTemplate, std::string userLiveryTruckId) {
    LiveryUnlocked livery;
    livery.templateOID = fromTemplate.oid;
    livery.userLiveryTruckId = std::move(userLiveryTruckId);
    AddLiveryTruck(livery);
    CheckAchievementOwn5Trucks();
    UploadLiveryAsync(livery.truck);
    return livery.truck;
}

void DeleteLiveryUnlockedRecord(const LiveryUnlocked& livery) {
    if (const std::string& id = livery.eventObjectId; !id.empty()) {
        for (const std::string& key : {CacheKeys::LiveryThumb(id), CacheKeys::LiveryThumbHd(id), CacheKeys::LiverySkin(id),
                                       CacheKeys::LiverySkinKtx2(id)})
            FileCache::Release(key);
    }
    DeleteRewardInfoForTruck(livery.truck);
    Delete(livery);
    DatabaseAssets::RemoveTruck(livery.truck);
}

// ---- Fields

static const bool tellsWhatIsOwned = (ZOZizizaClient::isOwned = &IsLiveryOwnedByEventId) != nullptr;

static std::string TextOf(int truckOID, std::string LiveryUnlocked::* field) {
    const auto livery = GetLiveryUnlockedRecord(truckOID);
    return livery ? (*livery).*field : std::string();
}
std::string GetLiveryEventObjectId(int truckOID) { return TextOf(truckOID, &LiveryUnlocked::eventObjectId); }
std::string GetLiveryKtx2Url(int truckOID) { return TextOf(truckOID, &LiveryUnlocked::liveryKtx2Url); }
std::string GetLiveryUserLiveryTruckId(int truckOID) { return TextOf(truckOID, &LiveryUnlocked::userLiveryTruckId); }
std::string GetLiveryModerationStatus(int truckOID) { return TextOf(truckOID, &LiveryUnlocked::moderationStatus); }
std::string GetLiveryIconCapturedHash(int truckOID) { return TextOf(truckOID, &LiveryUnlocked::iconCapturedHash); }

DateTime GetLiveryModified(int truckOID) {
    const auto livery = GetLiveryUnlockedRecord(truckOID);
    return livery ? livery->modified : DateTime::Least();
}

std::optional<std::string> GetTruckNameOverride(int truckOID) {
    std::string name = TextOf(truckOID, &LiveryUnlocked::truckName);
    return name.empty() ? std::nullopt : std::optional(std::move(name));
}

// The record, when it has changed.
static std::optional<LiveryUnlocked> SetText(int truckOID, std::string LiveryUnlocked::* field, std::string_view value) {
    auto livery = GetLiveryUnlockedRecord(truckOID);
    if (!livery || (*livery).*field == value) return {};
    (*livery).*field = value;
    StoreObject(*livery);
    return livery;
}
void SetLiveryKtx2Url(int truckOID, std::string_view url) { SetText(truckOID, &LiveryUnlocked::liveryKtx2Url, url); }
void SetLiveryIconCaptured(int truckOID, std::string_view hash) {
    SetText(truckOID, &LiveryUnlocked::iconCapturedHash, hash);
}
void SetLiveryIconConfirmed(int truckOID, std::string_view hash) {
    SetText(truckOID, &LiveryUnlocked::iconConfirmedHash, hash);
}

void SetLiveryEventObjectId(int truckOID, const std::string& eventObjectId, bool upload) {
    auto livery = GetLiveryUnlockedRecord(truckOID);
    if (!livery || livery->eventObjectId == eventObjectId) return;
    livery->eventObjectId = eventObjectId;
    livery->liveryKtx2Url.clear();  // others would see the old paint; whoever loads the new one finds its address
    StoreObject(*livery);
    if (!eventObjectId.empty())
        for (const std::string& key : {CacheKeys::LiveryThumb(eventObjectId), CacheKeys::LiverySkin(eventObjectId),
                                       CacheKeys::LiverySkinKtx2(eventObjectId)})
            FileCache::Promote(key);
    if (upload) UploadLiveryAsync(truckOID);
}

void SaveTruckNameOverride(int truckOID, const std::string& displayName, bool upload) {
    try {
        const auto livery = SetText(truckOID, &LiveryUnlocked::truckName, displayName);
        if (!livery) return;
        const bool isBlank = GetWords(displayName).empty();
        const TruckAsset* const original = Truck(livery->templateOID);
        if (TruckAsset* truck = Truck(truckOID); truck && (!isBlank || original))
            truck->displayName = isBlank ? original->displayName : InCapitals(displayName);
        if (upload) UploadLiveryAsync(truckOID);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
}

std::vector<LiveryIconWork> GetLiveriesNeedingIconUpload() {
    std::vector<LiveryIconWork> work;
    for (const LiveryUnlocked& livery : LiveriesUnlocked()) {
        const bool hasIcon = !livery.eventObjectId.empty() && !livery.iconCapturedHash.empty();
        if (hasIcon && livery.moderationStatus != "deleted" && livery.iconCapturedHash != livery.iconConfirmedHash)
            work.push_back({livery.truck, livery.eventObjectId, livery.iconCapturedHash});
    }
    return work;
}

// ---- Templates

static TruckAsset* FindTemplate(std::string_view text, std::string TruckAsset::* field) {
    if (text.empty()) return nullptr;
    const std::string wanted = InCapitals(text);
    const auto& templates = DatabaseAssets::AllLiveryTemplates;
    const auto found = std::ranges::find(templates, wanted, [=](auto* truck) { return InCapitals(truck->*field); });
    return found == templates.end() ? nullptr : *found;
}

TruckAsset* LiveryTemplateByBody(std::string_view body) { return FindTemplate(body, &TruckAsset::body); }
TruckAsset* LiveryTemplateByEventName(std::string_view name) {
    TruckAsset* const found = LiveryTemplateByBody(name);
    return found ? found : FindTemplate(name, &TruckAsset::displayName);
}

int LeaderboardTruckOID(int truckOID) {
    const TruckAsset* const truck = Truck(truckOID);
    const auto livery = truck && truck->isLivery ? GetLiveryUnlockedRecord(truckOID) : std::nullopt;
    return livery ? livery->templateOID : truckOID;
}
int LeaderboardTemplateOID(int truckOID, std::string_view liveryBodyName) {
    const TruckAsset* const found = LiveryTemplateByBody(liveryBodyName);
    return found ? found->oid : LeaderboardTruckOID(truckOID);
}

}  // namespace game::Database
