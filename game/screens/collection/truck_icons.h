#pragma once

#include <memory>

#include "engine/core/task.h"
#include "engine/render/texture.h"

namespace game {

struct TruckAsset;

// A picture of a truck as the player has it. All screens that show it share one picture, which is destroyed with the last of
// them.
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
// The icon that another player's game has uploaded. Null: it can't be loaded.
engine::Task<std::shared_ptr<TruckIcon>> AcquireIconByUrlAsync(std::string url);
// Does the same with the id of the truck's paint
engine::Task<std::shared_ptr<TruckIcon>> AcquireIconByPaintAsync(std::string eventObjectId);

}  // namespace TruckIcons
}  // namespace game
