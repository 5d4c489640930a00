#pragma once

#include <memory>

#include "engine/core/task.h"
#include "engine/render/texture.h"

namespace game {

struct TruckAsset;

// A picture of a truck as the player has it. All who show it share one, which goes with the last of them.
struct TruckIcon {
    explicit TruckIcon(engine::Texture& texture) : texture(&texture) {}
    TruckIcon(const TruckIcon&) = delete;
    ~TruckIcon();

    engine::Ref<engine::Texture> texture;
};

// Pictures of trucks for lists. Each is taken in the studio when it is first wanted, and again after the truck was
// customised; in between it lies in the file cache.
namespace TruckIcons {

inline constexpr engine::Size kSize{320, 208};

engine::Task<std::shared_ptr<TruckIcon>> AcquireIconAsync(TruckAsset, engine::Cancel);  // null: the truck is gone
// That of another player's truck, as their game has uploaded it. Null: it cannot be had.
engine::Task<std::shared_ptr<TruckIcon>> AcquireIconByUrlAsync(std::string url);
engine::Task<std::shared_ptr<TruckIcon>> AcquireIconByPaintAsync(std::string eventObjectId);  // the same, by its paint's id

}  // namespace TruckIcons
}  // namespace game
