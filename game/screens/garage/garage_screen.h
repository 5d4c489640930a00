#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "game/data/store/upgrades.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/garage/garage_view.h"
#include "game/screens/garage/tier_stats.h"

namespace game {

class Reward_CustomSuspension;
class TruckReward;

// The garage's screen: the state of the player's truck, the parts that can be fitted, and the areas to customise.
// The document has all three; a class on its root says which is seen.
// Source files: garage_screen.cpp (modes, summary, repair), garage_upgrades.cpp, garage_customize.cpp.
class GarageScreenController final : public UXMLDialog {
public:
    enum class Mode { Garage, Upgrade, Customize };

    // Functions that only the garage can provide.
    struct Garage {
        std::function<void()> leave, openPaintDesigner;
        std::function<void(TruckRoot&)> seatTruck;  // puts the truck back on its mark after its wheels or axles have changed
        std::string_view backLeadsTo = {};          // where the back button leads, in English; empty: to the main menu
        // If this is a stop on the way to something else: the text of the button that leads there, in English
        std::string_view leadsOnTo = {};
    };
    static GarageScreenController& Open(Garage);                      // call it once truck and camera exist
    static TruckRoot* Truck();                                        // nullptr: the player has no truck
    static void PlayInstallSpark(const engine::SceneObject* anchor);  // nullptr: the spark is on the body

    void SetMode(Mode);
    void RefreshPower();

    void OnUpdate() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<GarageScreenController>&);

private:
    template <class T> using Ptr = doc::Ptr<T>;

    std::string UxmlResourcePath() const override { return "UI/UIToolkit/GarageScreen"; }
    int PanelSortingOrder() const override { return 1000; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    std::string DialogRootName() const override { return "garage-screen"; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override { return Back(), true; }
    std::span<const PadHint> PadHints() const override;

    // garage_screen.cpp
    doc::Element& Named(std::string_view name) const;
    void SetText(std::string_view name, std::string_view text) const;
    static void SetBar(doc::Element& clip, doc::Element& gradient, float fraction);
    static void AddStat(doc::Element& list, const StatRow&);
    static doc::Element& AddElement(doc::Element& parent, std::string_view classes);
    static void AddLabel(doc::Element& parent, std::string_view classes, std::string_view text);
    engine::Vec2 FreeSpaceCenter() const;
    void Back();
    void RefreshCash();
    void ToggleBody();
    void RefreshCondition();
    void OpenRepairChoices();
    void CloseRepairChoices();
    void DoRepair();

    // garage_upgrades.cpp
    void BuildCategoryTabs();
    void SelectCategory(UpgradeType);
    void StepCategoryByKeys();
    void BuildPartsList();
    Ptr<doc::Button> MakePartRow(std::size_t place, const UpgradeAsset* fitted);
    void Select(std::size_t place);
    void ShowSelected();
    void BuySelected();
    void Mount(const UpgradeAsset&);
    void RestoreMount();
    void RebuildForCategory() const;

    // garage_customize.cpp
    void BuildRewardTabs();
    doc::Element& AddTile(std::string_view caption, std::string_view icon, std::function<void()> click);
    void SelectReward(std::size_t index);
    void BuildRewardRows();
    void CloseRewardDetail();
    void HistoryClicked(bool undo);
    void RefreshHistoryButtons();
    void TakeCustomizeKeys();
    void ApplyVision();
    void ToggleVision(bool& flag);
    void ShowFlexTest(Reward_CustomSuspension*);
    void StopFlexTest();
    void ToggleFlexTest();

    Garage garage_;
    Ptr<doc::Element> screen_, partsList_, categoryTabs_, leftPanel_, bottomBar_;
    GarageView view_;
    Mode mode_ = Mode::Garage;
    bool bodyHidden_ = false;

    UpgradeType category_ = UpgradeType::Engine;
    Database::UpgradeAssets tiers_;
    std::vector<Ptr<doc::Button>> rows_;        // in the same order as tiers_
    std::size_t selected_ = 0;                  // index in tiers_ and rows_
    int attachedIndex_ = 0, mountedIndex_ = 0;  // the tier that the truck has; the one that is tried on

    std::vector<engine::Ref<TruckReward>> rewards_;
    engine::Ref<TruckReward> openReward_;
    std::size_t rewardIndex_ = 0;  // the area that was open last
    engine::Subscription historyChanged_, bodyMoved_;
    engine::Ref<Reward_CustomSuspension> flexReward_;
    bool visionBodyHidden_ = false, visionChassisHidden_ = false;
};

}  // namespace game
