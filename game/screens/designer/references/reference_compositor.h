#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "engine/render/image.h"
#include "game/screens/designer/references/panel_plan.h"

namespace game {

// A picture on one panel of the truck. Its corners may lie anywhere on the plan of the panels, and it is drawn out between
// them.
struct ReferenceLayer {
    using Vec2 = engine::Vec2;

    std::shared_ptr<const engine::Image> source;
    int panelId = 0;
    std::array<Vec2, 4> cornerUv{};  // places of its lower left, lower right, upper right and upper left corner

    void FitInto(engine::Rect uv);  // makes the layer as large as it can be without distortion
    void Translate(Vec2);
    void ScaleRotateAboutCenter(float scale, float radians);  // turns anticlockwise
    // The matching point of the picture; nothing: the point is outside it, or the picture has no area
    std::optional<Vec2> ToSource(Vec2 uv) const;
    bool Covers(Vec2 uv) const;  // whether the picture isn't transparent there
};

class ReferenceCompositor {
public:
    // `size` must be the one that the plan was made for
    ReferenceCompositor(PanelPlan plan, int size) : plan_(std::move(plan)), size_(size) {}

    engine::Rect PanelBoundsUv(int panel) const;       // if there is no such panel, it returns the whole plan
    engine::Rect RoomUv(const ReferenceLayer&) const;  // where a new picture begins on its panel
    engine::Image Composite(std::span<const ReferenceLayer> fromBelow, const engine::Image* base = nullptr) const;
    // For the stage, which shows only this part. The panel itself is grey.
    engine::Image PartOfPlan(std::span<const ReferenceLayer> fromBelow, engine::Rect uv, int panel) const;

private:
    template <class Place> void Lay(std::span<const ReferenceLayer>, engine::Image& on, Place) const;

    PanelPlan plan_;
    int size_;
};

}  // namespace game
