#include "game/data/livery/livery_trucks.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "game/data/livery/livery_upload.h"
#include "game/data/livery/needed_pictures.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/livery/truck_state.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/words.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game::Database {

static constexpr const char* kAccount = "LIVERY_LAST_USER_ID";  // preference

// ---- Records of painted trucks

std::string LiveryAccount() { return Preferences::Text(kAccount); }

// Earlier versions noted no owner, and kept the trucks of one account.
static bool IsOld(const LiveryUnlocked& livery) { return livery.owner.empty() && livery.ownId.empty(); }

static bool BelongsTo(const LiveryUnlocked& livery, const std::string& user) {
    return livery.owner == user || IsOld(livery);
}

std::vector<LiveryUnlocked> LiveriesUnlocked() {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    return store->Where<LiveryUnlocked>([user = LiveryAccount()](const auto& livery) { return BelongsTo(livery, user); });
}

std::optional<LiveryUnlocked> FindLivery(int truckOID) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    return store->First<LiveryUnlocked>([=](const auto& livery) { return livery.truck == truckOID; });
}
std::optional<LiveryUnlocked> GetLiveryUnlockedRecord(int truckOID) {
    auto livery = FindLivery(truckOID);
    return livery && BelongsTo(*livery, LiveryAccount()) ? livery : std::nullopt;
}

std::optional<LiveryUnlocked> StillThere(const LiveryUnlocked& sent) {
    auto now = GetLiveryUnlockedRecord(sent.truck);
    return now && now->ownId == sent.ownId && now->owner == sent.owner ? now : std::nullopt;
}

bool IsLiveryOwnedByEventId(std::string_view eventObjectId) {
    return !eventObjectId.empty() &&
           std::ranges::count(LiveriesUnlocked(), eventObjectId, &LiveryUnlocked::eventObjectId) > 0;
}

// ---- Entries of the catalogue

static std::string NameOf(const LiveryUnlocked& livery, const TruckAsset& original) {
    return GetWords(livery.truckName).empty() ? original.displayName : InCapitals(livery.truckName);
}

static void AddToCatalogue(const LiveryUnlocked& livery) {
    const TruckAsset* const original = Truck(livery.templateOID);
    if (!original || !original->isTemplate || Truck(livery.truck)) return;
    TruckAsset truck{
        .oid = livery.truck,
        .displayName = NameOf(livery, *original),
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

void LoadLiveryTrucks() {
    for (TruckAsset* truck : TruckAssets(DatabaseAssets::AllTrucks)) {
        if (!truck->isLivery) continue;
        const auto livery = GetLiveryUnlockedRecord(truck->oid);
        const TruckAsset* const original = livery ? Truck(livery->templateOID) : nullptr;
        if (original && original->body == truck->body) truck->displayName = NameOf(*livery, *original);
        else DatabaseAssets::RemoveTruck(truck->oid);
    }
    std::ranges::for_each(LiveriesUnlocked(), &AddToCatalogue);
}

// ---- Adding and removing trucks

// Earlier versions noted only when a look was changed and when it was sent. That tells whether it still has to be sent.
static void GiveOwner(LiveryUnlocked& livery, const std::string& owner) {
    livery.owner = owner;
    livery.ownId = RandomId();
    const auto look = GetTruckReward(livery.truck);
    livery.lookChanges = livery.userLiveryTruckId.empty() || (look && look->modified > livery.rewardSyncedAt);
    livery.stateChanges = 1;
}

void ShowLiveriesOf(const std::string& user) {
    RecordStore* const store = ObjectDb();
    if (!store) return;
    const std::string before = LiveryAccount();
    std::vector<LiveryUnlocked> old = store->Where<LiveryUnlocked>(&IsOld);
    for (LiveryUnlocked& livery : old) GiveOwner(livery, before.empty() ? user : before);
    if (!old.empty()) StoreObjects(old);
    Preferences::Set(kAccount, std::string_view(user));
    Preferences::Save();
    LoadLiveryTrucks();
    if (!Truck(profile->truck) && EnsureSelectedTruckValid()) Save();  // new players look at trucks that they don't own
}

void AddLiveryTruck(LiveryUnlocked& livery) {
    constexpr int kHighest = 1'000'000'000;  // a friend's saved game may hold any number
    livery.truck = LiveryUnlocked::kFirst;
    if (RecordStore* store = ObjectDb())
        for (const LiveryUnlocked& other : store->All<LiveryUnlocked>())
            if (other.truck < kHighest) livery.truck = std::max(livery.truck, other.truck + 1);
    ForgetTruckState(livery.truck);  // an earlier truck may have had the same number
    StoreObject(livery);
    AddToCatalogue(livery);
}

int SetUnlockedLivery(const TruckAsset& fromTemplate, std::string userLiveryTruckId, bool upload) {
    LiveryUnlocked livery;
    livery.templateOID = fromTemplate.oid;
    livery.owner = LiveryAccount();
    livery.ownId = RandomId();
    livery.lookChanges = 1;
    livery.userLiveryTruckId = std::move(userLiveryTruckId);
    AddLiveryTruck(livery);
    CheckAchievementOwn5Trucks();
    if (upload) UploadLiveryAsync(livery.truck);
    return livery.truck;
}

bool IsOnlyLookedAt(int truckOID) {
    const auto livery = GetLiveryUnlockedRecord(truckOID);
    return livery && livery->eventObjectId.empty() && livery->truckName.empty() && livery->userLiveryTruckId.empty() &&
           !livery->stateChanges && !GetTruckReward(truckOID);
}

void DeleteLiveryUnlockedRecord(const LiveryUnlocked& livery) {
    const std::string& id = livery.eventObjectId;
    const bool isShared =
        ObjectDb() && std::ranges::count(ObjectDb()->All<LiveryUnlocked>(), id, &LiveryUnlocked::eventObjectId) > 1;
    if (!id.empty() && !isShared) {
        for (const std::string& key : {CacheKeys::LiveryThumb(id), CacheKeys::LiveryThumbHd(id), CacheKeys::LiverySkin(id),
                                       CacheKeys::LiverySkinKtx2(id)})
            FileCache::Release(key);
    }
    DeleteRewardInfoForTruck(livery.truck);
    ForgetTruckState(livery.truck);
    Delete(livery);
    NoteNeedsOfTruck(livery.truck);
    DatabaseAssets::RemoveTruck(livery.truck);
}

// ---- Fields of the record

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

static void SetText(int truckOID, std::string LiveryUnlocked::* field, std::string_view value) {
    auto livery = GetLiveryUnlockedRecord(truckOID);
    if (!livery || (*livery).*field == value) return;
    (*livery).*field = value;
    StoreObject(*livery);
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
    NoteLookChange(*livery, kPaint);
    // Otherwise, others would see the old paint. Whoever loads the new paint finds its address
    livery->liveryKtx2Url.clear();
    StoreObject(*livery);
    NoteNeedsOfTruck(truckOID);
    if (upload) UploadLiveryAsync(truckOID);
}

void SaveTruckNameOverride(int truckOID, const std::string& displayName, bool upload) {
    try {
        auto livery = GetLiveryUnlockedRecord(truckOID);
        if (!livery || livery->truckName == displayName) return;
        livery->truckName = displayName;
        NoteLookChange(*livery, kTruckName);
        StoreObject(*livery);
        const TruckAsset* const original = Truck(livery->templateOID);
        if (TruckAsset* truck = Truck(truckOID); truck && original) truck->displayName = NameOf(*livery, *original);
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

// ---- Templates for painted trucks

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
