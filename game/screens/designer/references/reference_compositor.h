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
    std::array<Vec2, 4> cornerUv{};  // of its lower left, lower right, upper right, upper left

    void FitInto(engine::Rect uv);  // as large as it can be without being distorted
    void Translate(Vec2);
    void ScaleRotateAboutCenter(float scale, float radians);  // against the clock
    std::optional<Vec2> ToSource(Vec2 uv) const;              // where on the picture; nothing: beside it, or it is flat
    bool Covers(Vec2 uv) const;                               // whether the picture isn't transparent there
};

class ReferenceCompositor {
public:
    ReferenceCompositor(PanelPlan plan, int size) : plan_(std::move(plan)), size_(size) {}  // as the plan was made for

    engine::Rect PanelBoundsUv(int panel) const;       // all of the texture for one that does not exist
    engine::Rect RoomUv(const ReferenceLayer&) const;  // where a new one begins on its panel
    engine::Image Composite(std::span<const ReferenceLayer> fromBelow, const engine::Image* base = nullptr) const;
    // For the stage, which shows this part: the panel itself is grey.
    engine::Image PartOfPlan(std::span<const ReferenceLayer> fromBelow, engine::Rect uv, int panel) const;

private:
    template <class Place> void Lay(std::span<const ReferenceLayer>, engine::Image& on, Place) const;

    PanelPlan plan_;
    int size_;
};

}  // namespace game
