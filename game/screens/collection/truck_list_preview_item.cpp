#include "game/screens/collection/truck_list_preview_item.h"

#include "game/data/livery/livery_trucks.h"
#include "game/data/store/favorites.h"
#include "game/data/store/trucks.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

// Counts the loads of all items, however they end.
struct LoadThrottler {
    static constexpr int kPlaces = 3;
    static inline int taken = 0;

    LoadThrottler() { taken++; }
    LoadThrottler(const LoadThrottler&) = delete;
    ~LoadThrottler() { taken--; }
};

}  // namespace

TruckListPreviewItem::TruckListPreviewItem(const TruckAsset& truck, bool owned) : truckOID(truck.oid) {
    const auto label = [this](std::string_view classes, std::string_view text) {
        const auto made = AddNew<doc::Label>(text);
        made->SetClasses(classes);
        made->SetMarkup(false);
    };
    SetClasses("truckcell");
    SetLockStatus(owned);
    Class("is-favorite", truck.isFavorite);
    truckImage_ = AddNew<doc::Image>();
    truckImage_->SetClasses("truckcell__picture");
    label("truckcell__title", InCapitals(Database::GetTruckNameOverride(truck.oid).value_or(truck.displayName)));
    label("truckcell__price", truck.isInApp ? "" : CashText(truck.cost));
    label("truckcell__new", GarageText("NEW"));
    if (truck.isLivery) label("truckcell__paintable", GarageText("PAINTABLE"));

    const auto star = AddNew();
    star->SetName("favorite " + truck.displayName);
    star->SetClasses("truckcell__star");
    star->Tap([this] { SetAsFavoriteTruck(); });
}

TruckListPreviewItem::~TruckListPreviewItem() { cancellationTokenSource_.Request(); }

void TruckListPreviewItem::SetAsFavoriteTruck() {
    SoundManager::Play("TAP");
    Class("is-favorite", !Has("is-favorite"));
    Database::SetTruckFavorite(truckOID, Has("is-favorite"));
    if (onTruckFavorite) onTruckFavorite();
}

// ---- Its picture

bool TruckListPreviewItem::IsVisible(const Rect& window, float marginFraction) const {
    const Rect own = World();
    const float margin = marginFraction * window.height;
    return own.Max().y > window.y - margin && own.y < window.Max().y + margin;
}

void TruckListPreviewItem::LoadNear(const Rect& window, std::span<const std::shared_ptr<TruckListPreviewItem>> items) {
    constexpr float kLoadMargin = 1, kUnloadMargin = 1.5f;
    for (const float margin : {0.f, kLoadMargin})  // visible cells first, then those just outside
        for (const auto& item : items)
            if (item->IsVisible(window, margin)) item->LoadSprite();
    for (const auto& item : items)
        if (!item->IsVisible(window, kUnloadMargin)) item->UnloadSprite();
}

void TruckListPreviewItem::LoadSprite() {
    if (spriteAsked_ || LoadThrottler::taken >= LoadThrottler::kPlaces) return;
    spriteAsked_ = true;
    LoadSpriteAsync(weak_from_this(), truckOID, cancellationTokenSource_.Token()).Forget();
}

Task<> TruckListPreviewItem::LoadSpriteAsync(std::weak_ptr<Element> item, int truckOID, Cancel cancel) {
    const TruckAsset* const truck = Database::Truck(truckOID);
    if (!truck) co_return;
    const LoadThrottler place;
    std::shared_ptr<TruckIcon> icon = co_await TruckIcons::AcquireIconAsync(*truck, cancel);
    if (const auto self = item.lock()) static_cast<TruckListPreviewItem&>(*self).AdoptIcon(std::move(icon));
}

void TruckListPreviewItem::AdoptIcon(std::shared_ptr<TruckIcon> next) {
    icon_ = std::move(next);
    truckImage_->Set(icon_ ? doc::Picture(icon_->texture) : doc::Picture());
    Class("has-picture", icon_ != nullptr);
}

void TruckListPreviewItem::UnloadSprite() {
    if (!icon_) return;
    AdoptIcon(nullptr);
    spriteAsked_ = false;
}

}  // namespace game
