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

// One truck in a grid. It only holds its picture while it is in or near the visible part.
class TruckListPreviewItem final : public engine::ui::doc::Button {
public:
    TruckListPreviewItem(const TruckAsset&, bool owned);
    ~TruckListPreviewItem() override;

    const int truckOID;
    std::function<void()> onTruckFavorite;  // called when the truck becomes a favourite or stops being one

    void SetLockStatus(bool owned) { Class("is-owned", owned); }
    void SetNewBadge(bool shown) { Class("is-new", shown); }
    void SetAsFavoriteTruck();  // adds or removes the truck's mark as a favourite

    // Call it each frame. Items in or near the window load their pictures, others release them.
    static void LoadNear(const engine::Rect& window, std::span<const std::shared_ptr<TruckListPreviewItem>>);

private:
    // The margin is a fraction of the window's height, above and below it
    bool IsVisible(const engine::Rect& window, float marginFraction) const;
    void LoadSprite();  // loads the picture soon. Does nothing if the item has one, or while three others are being loaded
    void UnloadSprite();
    static engine::Task<> LoadSpriteAsync(std::weak_ptr<Element> item, int truckOID, engine::Cancel);
    void AdoptIcon(std::shared_ptr<TruckIcon>);

    std::shared_ptr<engine::ui::doc::Image> truckImage_;
    std::shared_ptr<TruckIcon> icon_;
    bool spriteAsked_ = false;
    engine::CancelSource cancellationTokenSource_;
};

}  // namespace game
