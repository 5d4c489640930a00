#pragma once

#include <functional>
#include <memory>
#include <string>

#include "game/data/records/truck_asset.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/collection/truck_studio.h"

namespace game {

// Shows one truck from all sides, with its power and its parts, so that the player can choose or buy it.
class UITruckInfo final : public UXMLDialog {
public:
    struct Options {
        std::function<void()> onUnlock = {};  // called when the truck was bought
        std::function<void()> onClose = {};
        std::function<void()> onSelect = {};  // called when the truck was chosen, or bought
        std::pair<int, int> xOfYLabel = {};   // if there are several: "NEXT 1/3" replaces the way back
    };
    static UITruckInfo& Create(const TruckAsset&, Options);

    // Another player's truck, which can only be looked at.
    struct Preview {
        std::string displayName, username;
        int horsepower = 0, maxHorsepower = 0;        // 0: the power isn't shown
        std::optional<TruckSpawnPayload> looks = {};  // the owner's parts and paint
        std::string liveryId = {};                    // id of the owner's paint, if nothing else is known of the truck
    };
    static UITruckInfo& CreatePreview(const TruckAsset&, Preview);
    // A body to paint. It costs nothing: the player gets a truck with it, for the designer.
    using Taken = std::function<void(const TruckAsset& made)>;
    static UITruckInfo& CreateForLiveryPurchase(const TruckAsset& body, Taken onPurchaseSuccess,
                                                std::function<void()> onClose);

    void ApplyPreviewReward(std::string rewardBlobBase64);  // applies the owner's customisation if it arrives later

    // What the present mode does when a truck was chosen or bought. It can close the panel.
    using Handler = std::function<void(const TruckAsset&, const std::function<void()>& close)>;
    static inline Handler onTruckSelected, onTruckBought;

    void OnLateUpdate() override;
    static void Describe(engine::Type<UITruckInfo>&);

private:
    std::string UxmlResourcePath() const override { return "UI/Collection/TruckInfo"; }
    std::string DialogRootName() const override { return "truck-info"; }
    int PanelSortingOrder() const override { return 1200; }
    std::span<const PadHint> PadHints() const override;
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;

    void SetTruckStats();
    void ShowPreviewStats();
    void ShowPower(int now, int most);
    void ShowBodyOnly();
    void SelectTruck();
    void Buy();
    void TakeBody();
    void BuySuccess();
    void HandOver(const Handler&);
    void WireTurning(const doc::Ptr<doc::Element>& stage);
    engine::Task<> RenderTruckTexture();
    void SizeRenderToSlot();

    const TruckAsset* truckInfo_ = nullptr;
    TruckAsset previewed_;  // a copy of another player's truck, since that player may leave while the panel is open
    Options options_;
    std::optional<Preview> preview_;
    std::string previewReward_;
    Taken onBodyTaken_;  // not set: this truck is no body to paint
    const TruckAsset* madeOfBody_ = nullptr;
    bool selected_ = false;

    std::unique_ptr<TruckStudio> studio_;
    TruckStudio::View view_;
    bool turnsByItself_ = true;
    doc::Ptr<doc::Image> truckRawImage_;
    engine::Ref<engine::RenderTexture> render_;
};

}  // namespace game
