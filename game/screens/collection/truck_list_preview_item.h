#pragma once

#include <functional>
#include <memory>
#include <span>

#include "engine/core/cancel.h"
#include "engine/core/task.h"
#include "engine/ui/doc/basics.h"

namespace game {

struct TruckAsset;
struct TruckIcon;

// One truck in a grid of them. It holds its picture only while it is near what can be seen of the grid.
class TruckListPreviewItem final : public engine::ui::doc::Button {
public:
    TruckListPreviewItem(const TruckAsset&, bool owned);
    ~TruckListPreviewItem() override;

    const int truckOID;
    std::function<void()> onTruckFavorite;  // when it has become one, or is none any more

    void SetLockStatus(bool owned) { Class("is-owned", owned); }
    void SetNewBadge(bool shown) { Class("is-new", shown); }
    void SetAsFavoriteTruck();  // or no longer

    // Each frame: those in or near the window get their pictures, others lose them.
    static void LoadNear(const engine::Rect& window, std::span<const std::shared_ptr<TruckListPreviewItem>>);

private:
    bool IsVisible(const engine::Rect& window, float marginFraction) const;  // of its height, above and below
    void LoadSprite();  // in a while. Nothing if it has one, or while three others are being loaded
    void UnloadSprite();
    static engine::Task<> LoadSpriteAsync(std::weak_ptr<Element> item, int truckOID, engine::Cancel);
    void AdoptIcon(std::shared_ptr<TruckIcon>);

    std::shared_ptr<engine::ui::doc::Image> truckImage_;
    std::shared_ptr<TruckIcon> icon_;
    bool spriteAsked_ = false;
    engine::CancelSource cancellationTokenSource_;
};

}  // namespace game
