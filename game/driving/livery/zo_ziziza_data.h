#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "engine/render/texture.h"
#include "game/data/livery/worn_livery.h"
#include "game/framework/core/response.h"
#include "game/framework/saving/serialization_helper.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace game {

class TruckRoot;
struct TruckAsset;
class ZOZizizaEvent;

// A part of the body that can be painted alone. Its pixels in the labels have this id, or one that differs by 8 at most, as
// their opacity.
struct PanelKey {
    int id = 0;
    std::string name, panelHash;

    static void Describe(engine::Type<PanelKey>&);
};

// Something painted on top that the player can switch off, such as headlights.
struct ToggleGroupInfo {
    std::string key, displayName;
    int order = 0;
    engine::Ref<engine::Texture> overlay;
    int left = 0, top = 0, width = 0, height = 0;
    engine::Vec4 uvRect;  // where the overlay lies on the texture; zero: nobody knows

    static void Describe(engine::Type<ToggleGroupInfo>&);
};

// Shows generated paint on a truck's body: the player's own, saved with the truck, or what another player's truck wears.
class ZOZizizaData final : public WornLivery, public ISaveableComponentData {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Cancel = engine::Cancel;
    using Texture = engine::Texture;
    using Keys = std::vector<std::string>;

    static constexpr int MaxToggleSlots = 4;

    // Adds this component to a body that can be painted, when the body is mounted.
    static void FitTo(engine::SceneObject& body, const std::string& modelName);

    // Finds out what can be left out of the body's paint, for those who design some. It takes a worker a few seconds.
    engine::Task<> FindToggleGroups();

    // ---- The body
    std::string zoZizizaId, fbxHash, maskId, uvMaskHash;  // the backend's names for this body and its masks
    std::string truckModelName;
    Ref<Texture> panelLabels, primerTexture;
    std::vector<PanelKey> panelKeys;
    std::vector<ToggleGroupInfo> toggleGroups;
    Ref<engine::Renderer> targetRenderer;
    std::vector<Ref<engine::Renderer>> additionalRenderers;

    // ---- What it wears, beside WornLivery
    std::string resultFileUrl, resultFileKtx2Url;
    std::string liveryStyle, liveryPromptType;
    unsigned LiveryMipLevel = 0;  // the finest level that is loaded

    Texture* CachedTexture() const { return cachedTexture_.Get(); }  // nullptr: none is shown
    bool HasLoadedLivery() const { return bool(cachedTexture_); }
    bool LiveryTextureApplied(std::string_view forEventId) const;

    // Paints the truck and saves it. If this fails, or another paint is chosen meanwhile (Cancelled), it throws, and the
    // truck keeps its old paint.
    engine::Task<> SetEvent(std::shared_ptr<ZOZizizaEvent>, Cancel = {});
    // Shows the livery of another player's truck
    void LoadFromEventId(const std::string& eventObjectId, const std::string& ktx2Url);
    void ClearLivery();

    engine::Task<> WaitForDataLoaded();
    engine::Task<> WaitForReady(Cancel = {});  // waits until the body shows its paint, or it is clear that it never will
    engine::Task<> EnsureIconCaptured();       // takes a picture of the truck when it has changed
    // Like EnsureIconCaptured, but for any truck, as soon as it shows its paint
    static engine::Task<> EnsureLiveryIconCurrent(TruckRoot&);

    // ---- What the designer previews. Keys are those of toggles that are switched off
    Texture* OriginalTexture() const;  // the primer, or the paint that the body came with
    Texture* BodyMainTexture();
    void SetBodyMainTexture(Texture*);
    bool IsShowingPrimer() const { return primerShown_; }
    void ResetToPrimer();
    void RestoreLivery();  // shows the livery again after the primer
    void ApplyTogglePreview(const Keys& disabledKeys = {});
    void RefreshGeneratedToggleOverlays(const Keys& disabledKeys = {});
    bool HasToggleOverlays() const;
    engine::Material& InstancedMaterial(engine::Renderer&);

    std::string DataGuid() const override { return "ai_livery"; }
    void OnDataLoaded() override;
    void OnDataLoadCompleted(bool wasDataLoaded) override;
    void OnStart() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ZOZizizaData>&);

private:
    using LoadResponse = Response<>;
    struct Load;  // the loading of one texture

    // ---- Loading
    std::shared_ptr<Load> LoadLiveryTexture();
    engine::Task<> Run(std::shared_ptr<Load>);
    engine::Task<LoadResponse> Acquire(std::shared_ptr<Load>);
    static engine::Task<Response<Ref<Texture>>> FetchOrKept(std::shared_ptr<Load>, unsigned mipLevel);
    static engine::Task<Response<Ref<Texture>>> Fetch(std::shared_ptr<Load>, unsigned mipLevel, engine::Cancel);
    engine::Task<> LoadAndApplyAsync();
    bool StillWants(const Load&) const;
    void CancelTextureLoad();
    void ReleaseCachedTexture();
    void SignalLiveryReady();
    void SignalDataLoaded();

    // ---- The truck that it is on
    const TruckAsset* OwnTruck() const;  // nullptr: a template, somebody else's, or none at all
    bool IsRemoteNetworkTruck() const;
    void PersistAppliedLivery();
    engine::Task<> BackfillRecordKtx2Url();

    engine::Task<> LabelPanels();

    // ---- Display
    template <class F> void ForRenderers(F&&);
    void RememberPaint();
    void ShowOnBody(Texture*);
    void SetRenderersVisible(bool);
    void ShowCachedLivery();
    void RestoreOriginalTexture();
    void SetPrimerStageTexture(Texture&);
    void ShowPrimerTogglePreview();
    void ApplyToggleUniforms(engine::Material&, const Keys& disabledKeys);
    void ClearToggleUniforms();
    void RefreshPaintFinish();

    Ref<Texture> cachedTexture_;
    std::string cachedKey_;
    std::shared_ptr<Load> load_;  // the load that is going on
    bool networkSupplied_ = false;
    bool dataLoaded_ = false, liveryReady_ = false;
    engine::Promise<> dataLoadedSignal_, readySignal_;

    std::vector<Ref<engine::Material>> instancedMaterials_;
    Ref<Texture> originalTexture_;
    float originalSmoothness_ = 1, originalSpecular_ = 1;
    bool primerShown_ = false;
};

}  // namespace game
