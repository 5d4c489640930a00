#include "game/driving/livery/zo_ziziza_data.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/livery/livery_icons.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/driving/livery/livery_textures.h"
#include "game/driving/livery/snapshot_hashes.h"
#include "game/driving/livery/truck_dress.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/cache/cache_keys.h"
#include "game/online/generation/livery_client.h"
#include "game/online/generation/scene_pictures.h"

using namespace engine;

namespace game {

// A texture that is being loaded. All trucks with the same paint share one load.
struct ZOZizizaData::Load {
    std::string eventId, replacedId;  // replacedId: the livery that the truck wears until the texture is there
    std::string resultUrl;
    bool networkSupplied = false;
    CancelSource cancel;
    Promise<LoadResponse> ended;
};

namespace {

// Tells all other code that waits for this load when it has ended, even if it failed.
class SharedLoad {
public:
    explicit SharedLoad(std::string key) : key_(std::move(key)) { LiveryTextureCache::BeginLoad(key_); }
    SharedLoad(const SharedLoad&) = delete;
    ~SharedLoad() {
        if (!key_.empty()) LiveryTextureCache::EndLoad(key_, nullptr);
    }
    Ref<Texture> End(Ref<Texture> decoded) { return LiveryTextureCache::EndLoad(std::exchange(key_, {}), decoded); }

private:
    std::string key_;
};

bool IsCancelled(const Response<>& response) {
    try {
        response.Throw();
    } catch (const Cancelled&) {
        return true;
    } catch (...) {
    }
    return false;
}

}  // namespace

// ---- The truck that it is on

static TruckRoot* TruckOf(const Component& part) { return part.GetTransform().Root().Get<TruckRoot>(Where::Below); }

bool ZOZizizaData::IsRemoteNetworkTruck() const {
    const TruckRoot* const truck = TruckOf(*this);
    return truck && truck->isRemoteProxy;
}

const TruckAsset* ZOZizizaData::OwnTruck() const {
    const TruckRoot* const truck = TruckOf(*this);
    if (!truck || truck->isRemoteProxy || !truck->truckInfo || truck->truckInfo->isTemplate) return nullptr;
    return truck->truckInfo;
}

void ZOZizizaData::PersistAppliedLivery() {
    if (const TruckAsset* truck = OwnTruck()) Database::SaveTruck(GetTransform().Root().GetObject(), truck->oid);
}

// Notes the texture's address with the truck, so that other players load it without asking the backend.
Task<> ZOZizizaData::BackfillRecordKtx2Url() {
    const auto isMissing = [this] {
        const TruckAsset* const truck = eventObjectId.empty() || networkSupplied_ ? nullptr : OwnTruck();
        return truck && Database::GetLiveryEventObjectId(truck->oid) == eventObjectId &&
               Database::GetLiveryKtx2Url(truck->oid).empty();
    };
    if (!isMissing()) co_return;
    if (resultFileKtx2Url.empty()) {
        const std::string eventId = eventObjectId;
        std::string url = co_await ZOZizizaClient::EnsureKtx2Url(eventId);
        if (IsDestroyed() || eventId != eventObjectId) co_return;
        resultFileKtx2Url = std::move(url);
    }
    if (!resultFileKtx2Url.empty() && isMissing()) Database::SetLiveryKtx2Url(OwnTruck()->oid, resultFileKtx2Url);
}

// ---- Signals

bool ZOZizizaData::LiveryTextureApplied(std::string_view forEventId) const {
    return cachedTexture_ && !forEventId.empty() && forEventId == eventObjectId;
}

void ZOZizizaData::SignalDataLoaded() { dataLoaded_ = true, dataLoadedSignal_.TrySet(); }
void ZOZizizaData::SignalLiveryReady() { liveryReady_ = true, readySignal_.TrySet(); }

Task<> ZOZizizaData::WaitForDataLoaded() {
    const Promise<> signal = dataLoadedSignal_;
    co_await Until([signal] { return signal.Done(); }, Life());
}
Task<> ZOZizizaData::WaitForReady(Cancel cancel) {
    const Promise<> signal = readySignal_;
    const CancelSource either{Life(), cancel};
    co_await Until([signal] { return signal.Done(); }, either.Token());
}

// ---- The paint at the start

void ZOZizizaData::OnStart() {
    if (!IsRemoteNetworkTruck()) LabelPanels().Forget();
    if (LiveryDisplayPolicy::ShowCustomLiveries()) {
        if (dataLoaded_) return;  // the code that loaded the data has chosen the paint already
        const TruckAsset* const truck = cachedTexture_ ? nullptr : OwnTruck();
        if (truck && eventObjectId.empty()) eventObjectId = Database::GetLiveryEventObjectId(truck->oid);
        if (truck && !eventObjectId.empty()) {
            SetRenderersVisible(false);
            return LoadAndApplyAsync().Forget();
        }
        ShowPrimerTogglePreview();
    }
    SignalLiveryReady();
}

void ZOZizizaData::OnDataLoaded() {
    if (!LiveryDisplayPolicy::ShowCustomLiveries()) SignalLiveryReady();
    else if (!eventObjectId.empty() && !cachedTexture_) SetRenderersVisible(false);
}

void ZOZizizaData::OnDataLoadCompleted(bool) {
    SignalDataLoaded();
    if (LiveryDisplayPolicy::ShowCustomLiveries()) {
        if (!eventObjectId.empty() && !HasLoadedLivery()) return LoadAndApplyAsync().Forget();
        ShowPrimerTogglePreview();
    }
    SignalLiveryReady();
}

void ZOZizizaData::LoadFromEventId(const std::string& id, const std::string& ktx2Url) {
    SignalDataLoaded();
    networkSupplied_ = true;
    if (id.empty()) return ClearLivery();
    if (LiveryTextureApplied(id)) return SignalLiveryReady();
    const bool isOnItsWay =
        load_ && load_->eventId == id && (resultFileKtx2Url == ktx2Url || ZOZizizaClient::HasCachedLiveryTexture(id));
    if (!isOnItsWay) CancelTextureLoad();
    eventObjectId = id;
    resultFileKtx2Url = ktx2Url;
    if (isOnItsWay) return;
    ReleaseCachedTexture();
    SetRenderersVisible(false);
    LoadAndApplyAsync().Forget();
}

void ZOZizizaData::ClearLivery() {
    CancelTextureLoad();
    ReleaseCachedTexture();
    for (std::string* text :
         {&eventObjectId, &resultFileUrl, &resultFileKtx2Url, &liveryTruckName, &liveryStyle, &liveryPromptType})
        text->clear();
    RestoreOriginalTexture();
    SetRenderersVisible(true);
    SignalLiveryReady();
}

Task<> ZOZizizaData::SetEvent(std::shared_ptr<ZOZizizaEvent> event, Cancel cancel) {
    if (!event) throw NullArgument("liveryEvent");
    if (cancel.Requested()) throw Cancelled();
    const bool interrupts = bool(load_);
    CancelTextureLoad();
    const std::shared_ptr<Load> load = load_ = std::make_shared<Load>(Load{event->Id(),
                                                                           eventObjectId,
                                                                           event->resultFileKtx2().url,
                                                                           networkSupplied_ || IsRemoteNetworkTruck(),
                                                                           CancelSource{std::move(cancel)},
                                                                           {}});
    Run(load).Forget();
    const LoadResponse response = co_await load->ended;
    if (IsDestroyed()) throw Cancelled();
    if (!response.Success()) {  // the truck keeps its old paint, which may still be loading, too
        if (interrupts && !load_ && !cachedTexture_ && !eventObjectId.empty()) LoadAndApplyAsync().Forget();
        response.Throw();
    }
    eventObjectId = event->Id();
    resultFileUrl = event->resultFileJpg().url;
    resultFileKtx2Url = event->resultFileKtx2().url;
    liveryTruckName = event->truckName();
    liveryStyle = event->IsEdit() ? event->editPrompt() : UnwrapType(event->userPrompt());
    liveryPromptType = event->promptType();
    ShowCachedLivery();
    PersistAppliedLivery();
}

// ---- Loading

Task<> ZOZizizaData::LoadAndApplyAsync() {
    const std::string id = eventObjectId;
    const std::shared_ptr<Load> load = LoadLiveryTexture();
    const LoadResponse response = co_await load->ended;
    if (IsDestroyed() || eventObjectId != id || load_ || IsCancelled(response)) co_return;  // a newer request has taken over
    if (response.Success()) {
        ShowCachedLivery();
        BackfillRecordKtx2Url().Forget();
    } else {
        Log::Warning(fmt::format("[AI Livery] {} stays as it was, for its paint {} did not come", GetObject().Name(), id));
        SetRenderersVisible(true);
    }
    SignalLiveryReady();
}

std::shared_ptr<ZOZizizaData::Load> ZOZizizaData::LoadLiveryTexture() {
    if (load_ && load_->eventId == eventObjectId) return load_;
    CancelTextureLoad();
    auto load = std::make_shared<Load>(Load{
        eventObjectId, eventObjectId, resultFileKtx2Url, networkSupplied_ || IsRemoteNetworkTruck(), CancelSource(), {}});
    if (cachedTexture_) load->ended.TrySet(LoadResponse::Successful());
    else Run(load_ = load).Forget();
    return load;
}

Task<> ZOZizizaData::Run(std::shared_ptr<Load> load) {
    LoadResponse response;
    try {
        response = co_await Acquire(load);
    } catch (...) {
        response = LoadResponse(std::current_exception());
    }
    if (load_ == load) load_ = nullptr;
    load->ended.TrySet(response);
}

bool ZOZizizaData::StillWants(const Load& load) const {
    return !IsDestroyed() && load_.get() == &load && !load.cancel.Token().Requested() &&
           (eventObjectId == load.eventId || eventObjectId == load.replacedId);
}

Task<Response<>> ZOZizizaData::Acquire(std::shared_ptr<Load> load) {
    ScenePictures::keys.insert(CacheKeys::LiverySkinKtx2(load->eventId));
    const unsigned level = LiveryMipLevel;
    std::string key;
    Ref<Texture> texture;
    for (unsigned finer = 0; finer <= level && !texture; finer++)  // one that is finer than needed costs nothing more
        texture = LiveryTextureCache::TryAcquire(key = LiveryTextureCache::Key(load->eventId, finer));
    if (const auto pending = texture ? std::nullopt : LiveryTextureCache::TryGetPending(key)) {
        co_await Until([&] { return pending->Done(); }, load->cancel.Token());
        if (!StillWants(*load)) co_return Cancelled();
        texture = LiveryTextureCache::TryAcquire(key);
    }
    if (!texture) {
        SharedLoad shared(key);
        const auto fetched = co_await FetchOrKept(load, level);
        texture = shared.End(fetched.Value());
        if (!StillWants(*load)) {
            LiveryTextureCache::Release(key, texture);
            co_return Cancelled();
        }
        if (!fetched.Success()) co_return fetched.Typeless();
    }
    ReleaseCachedTexture();
    cachedTexture_ = texture;
    cachedKey_ = key;
    co_return LoadResponse::Successful();
}

// What another server had under this id is still better than no paint.
Task<Response<Ref<Texture>>> ZOZizizaData::FetchOrKept(std::shared_ptr<Load> load, unsigned mipLevel) {
    constexpr double kPatience = 10;  // seconds, in which the truck isn't shown
    const bool isKept = ZOZizizaClient::HasCachedLiveryTexture(load->eventId);
    const CancelSource limit({load->cancel.Token()}, isKept ? kPatience : 0);
    Response<Ref<Texture>> fetched;
    try {
        fetched = co_await Fetch(load, mipLevel, limit.Token());
    } catch (const Cancelled&) {
        if (!isKept || load->cancel.Token().Requested()) throw;
    }
    if (!fetched.Success() && isKept)
        if (const auto kept = co_await ZOZizizaClient::LoadLiveryTextureFromCache(load->eventId, {}, mipLevel))
            co_return kept;
    co_return fetched;
}

// Another player's paint is only loaded by its address. We never ask the backend for their record.
Task<Response<Ref<Texture>>> ZOZizizaData::Fetch(std::shared_ptr<Load> load, unsigned mipLevel, Cancel cancel) {
    const std::string id = load->eventId, known = load->resultUrl;
    if (!load->networkSupplied) co_return co_await ZOZizizaClient::LoadLiveryTexture(id, known, cancel, mipLevel);

    Ref<Texture> texture;
    if (!known.empty()) texture = co_await ZOZizizaClient::LoadLiveryKtx2(id, known, cancel, mipLevel);
    for (const bool rebake : {false, true}) {
        if (texture || cancel.Requested()) break;
        const std::string url = co_await ZOZizizaClient::EnsureKtx2Url(id, cancel, rebake);
        if (!url.empty() && (rebake || url != known))
            texture = co_await ZOZizizaClient::LoadLiveryKtx2(id, url, cancel, mipLevel);
    }
    if (texture) co_return texture;
    co_return Error(fmt::format("remote livery {} unavailable (no networked KTX2 URL)", id));
}

void ZOZizizaData::CancelTextureLoad() {
    if (const auto load = std::exchange(load_, nullptr)) load->cancel.Request();
}

void ZOZizizaData::ReleaseCachedTexture() {
    LiveryTextureCache::Release(std::exchange(cachedKey_, {}), std::exchange(cachedTexture_, {}));
}

// ---- Its icon

Task<> ZOZizizaData::EnsureIconCaptured() {
    const auto truck = [this] { return IsDestroyed() || !cachedTexture_ ? nullptr : OwnTruck(); };
    if (eventObjectId.empty() || !targetRenderer || !truck()) co_return;
    const int oid = truck()->oid;
    const std::string id = eventObjectId;
    const Ref<SceneObject> root = &GetTransform().Root().GetObject();
    if (Database::GetLiveryEventObjectId(oid) != id) Database::SetLiveryEventObjectId(oid, id, true);
    const std::string hash = ZOZizizaClient::ComputeIconGateHash(root.Get(), id);
    if (hash.empty()) co_return;
    if (Database::GetLiveryIconCapturedHash(oid) != hash || !ZOZizizaClient::HasLocalIcon(id)) {
        co_await Frames(3, Life());
        if (const bool isDressed = co_await IsDressed(root, Life()); !isDressed) co_return;
        if (!truck() || !co_await ZOZizizaClient::SaveLocalTruckIcon(id, targetRenderer, root) || !truck()) co_return;
        Database::SetLiveryIconCaptured(oid, hash);
    }
    ZOZizizaClient::ReconcilePendingIconUploads();
}

Task<> ZOZizizaData::EnsureLiveryIconCurrent(TruckRoot& truck) {
    const Ref<ZOZizizaData> livery = truck.Get<ZOZizizaData>(Where::Below, Inactive::Include);
    if (!livery) co_return;
    try {
        co_await livery->WaitForReady();
        if (livery) co_await livery->EnsureIconCaptured();
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[CarController] EnsureLiveryIconCurrent failed: {}", error.what()));
    }
}

void ZOZizizaData::OnDestroy() {
    CancelTextureLoad();
    ReleaseCachedTexture();
    for (const Ref<Material>& material : std::exchange(instancedMaterials_, {})) Destroy(material.Get());
    for (const ToggleGroupInfo& group : toggleGroups) Destroy(group.overlay.Get());
    Destroy(primerTexture.Get());
    Destroy(panelLabels.Get());
}

// ---- Types

void PanelKey::Describe(Type<PanelKey>& t) {
    t.Name("PanelKey").Storable();
    t.Field("id", &PanelKey::id);
    t.Field("name", &PanelKey::name);
    t.Field("panelHash", &PanelKey::panelHash);
}

void ToggleGroupInfo::Describe(Type<ToggleGroupInfo>& t) {
    t.Name("ToggleGroupInfo");
    t.Field("key", &ToggleGroupInfo::key);
    t.Field("displayName", &ToggleGroupInfo::displayName);
    t.Field("order", &ToggleGroupInfo::order);
    t.Field("overlay", &ToggleGroupInfo::overlay);
    t.Field("left", &ToggleGroupInfo::left);
    t.Field("top", &ToggleGroupInfo::top);
    t.Field("width", &ToggleGroupInfo::width);
    t.Field("height", &ToggleGroupInfo::height);
    t.Field("uvRect", &ToggleGroupInfo::uvRect);
}

void ZOZizizaData::Describe(Type<ZOZizizaData>& t) {
    using T = ZOZizizaData;
    t.Name("ZOZizizaData").Base<WornLivery>();
    t.Field("zoZizizaId", &T::zoZizizaId);
    t.Field("fbxHash", &T::fbxHash);
    t.Field("maskId", &T::maskId);
    t.Field("uvMaskHash", &T::uvMaskHash);
    t.Field("truckModelName", &T::truckModelName);
    t.Field("panelLabels", &T::panelLabels);
    t.Field("panelKeys", &T::panelKeys);
    t.Field("toggleGroups", &T::toggleGroups);
    t.Field("primerTexture", &T::primerTexture);
    t.Field("targetRenderer", &T::targetRenderer);
    t.Field("additionalRenderers", &T::additionalRenderers);
    t.Field("resultFileUrl", &T::resultFileUrl).With(Saveable{"resultFileUrl"});
    t.Field("resultFileKtx2Url", &T::resultFileKtx2Url).With(Saveable{"resultFileKtx2Url"});
    t.Field("liveryStyle", &T::liveryStyle).With(Saveable{"liveryStyle"});
    t.Field("liveryPromptType", &T::liveryPromptType).With(Saveable{"liveryPromptType"});
}

}  // namespace game
