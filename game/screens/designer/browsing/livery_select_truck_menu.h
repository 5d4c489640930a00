#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

class TruckListPreviewItem;
struct TruckAsset;

// Asks which truck should be painted: one that the player has painted already, or a new one.
class LiverySelectTruckMenu final : public StoreDialog {
public:
    static LiverySelectTruckMenu& Create(std::function<void()> onClose);

    static bool CanPaint();           // false without a server, which has to paint the trucks
    static bool HasUnseenLiveries();  // whether bodies to paint were added since the menu was last open

    void OnLateUpdate() override;
    static void Describe(engine::Type<LiverySelectTruckMenu>&);

private:
    enum class OwnedSort { Recent, Name };
    using Items = std::vector<std::shared_ptr<TruckListPreviewItem>>;

    std::string UxmlResourcePath() const override { return "UI/Collection/LiverySelectTruckMenu"; }
    int PanelSortingOrder() const override { return 1100; }
    void Fill() override;
    void OnUnwire() override;

    void RefreshView();
    void ListBodies();
    void PopulateOwnedTrucks();
    void ToggleOwnedSort();
    void UpdateOwnedSortLabel() const;
    static void ShowInfoPopup();
    engine::Task<> Choose(const TruckAsset* body);
    void Design(const TruckAsset&);

    Items items_, ownedItems_;
    std::function<void()> onClose_;
    std::string searchText_, ownedSearchText_;
    OwnedSort ownedSort_ = OwnedSort::Recent;
    engine::Subscription login_, collection_;
};

}  // namespace game
