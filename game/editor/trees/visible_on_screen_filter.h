#pragma once

#include <unordered_map>

#include "engine/core/shapes.h"
#include "game/editor/trees/object_tree_item_data.h"

namespace game {

// Judges which items of a tree the player can see. It measures each once: one that moves is still judged where it was.
class VisibleOnScreenFilter {
public:
    static constexpr std::string_view VisibilityFilterKey = "VisibleOnScreen";
    static constexpr double VisibilityRefreshInterval = 0.2;  // seconds

    bool IsDue() const;          // the camera has moved, and the last look is long enough ago
    bool Look(float panelEdge);  // pixels from the left. False: there is no camera
    bool IsObjectVisibleOptimized(
        // The state at the last check: its box is in view, and its middle isn't behind the panel
        const ObjectTreeItemData&);
    void InvalidateBoundsCache(int32_t itemId) { cachedWorldBounds_.erase(itemId); }

private:
    engine::Vec3 lastCameraPosition_;
    engine::Quat lastCameraRotation_;
    double lastVisibilityRefreshTime_ = 0;
    engine::Mat4 toPicture_;
    engine::Rect cachedPanelScreenRect_;
    std::unordered_map<int32_t, engine::Bounds> cachedWorldBounds_;
};

}  // namespace game
