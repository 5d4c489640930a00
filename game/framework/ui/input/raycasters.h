#pragma once

#include <span>

#include "engine/ui/canvas/input_module.h"
#include "engine/ui/canvas/rect_transform.h"
#include "game/framework/ui/canvas_names.h"

// Raycasters for controls that take pointers elsewhere than where they are drawn.
namespace game {

// Rectangles that take pointers without drawing anything.
namespace RectAreaRegistry {
void Register(canvas::RectTransform&);
void Unregister(canvas::RectTransform&);
std::span<const engine::Ref<canvas::RectTransform>> GetTransforms();
}  // namespace RectAreaRegistry

// Hits all registered rectangles, on whichever canvas they lie.
class RectAreaRaycaster final : public canvas::Raycaster {
public:
    void Cast(const canvas::PointerEvent&, std::vector<engine::ui::PointerHit>& out) override;

    static void Describe(engine::Type<RectAreaRaycaster>&);
};

// A rectangle in the plane of its object, in the object's units. It has nothing to do with physics.
class BoxCollider2D final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Vec2 size, offset;  // without a size, it begins as large as the rectangle

    engine::Vec3 Centre() const;  // in world coordinates
    bool Contains(engine::Vec2 screen, engine::Camera*) const;

    void OnAwake() override;
    static void Describe(engine::Type<BoxCollider2D>&);
};

// Makes a small graphic easier to hit: the box counts. Where such boxes overlap, the nearest centre wins.
class ButtonCollider2D final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<BoxCollider2D>;

    bool findClosest = false;  // true: of overlapping boxes, the nearest counts. False: only the graphic's rectangle does

    void OnEnable() override;
    void OnDisable() override;
    static void Describe(engine::Type<ButtonCollider2D>&);
};

// In place of the GraphicRaycaster of a canvas that has ButtonCollider2Ds.
class ButtonCollider2DRaycaster final : public canvas::GraphicRaycaster {
public:
    enum class BlockingObjects { None = 0, TwoD = 1, ThreeD = 2, All = 3 };

    bool ignoreReversedGraphics = true;                       // ignores graphics that are seen from behind
    BlockingObjects blockingObjects = BlockingObjects::None;  // what can hide a canvas in the scene from the pointer
    uint32_t blockingMask = ~0u, eventMask = ~0u;

    uint32_t finalEventMask() const;
    void Cast(const canvas::PointerEvent&, std::vector<engine::ui::PointerHit>& out) override;

    static void Describe(engine::Type<ButtonCollider2DRaycaster>&);

private:
    void PreferClosest(engine::Vec2 screen);
    float BlockingDistance(engine::Vec2 screen) const;

    std::vector<engine::ui::PointerHit> raycastResults_;
};
void Describe(engine::Type<ButtonCollider2DRaycaster::BlockingObjects>&);

// Marks a camera that draws an interface.
class RenderCamera final : public engine::Behaviour {
public:
    static void Describe(engine::Type<RenderCamera>&);
};

// Where something on a canvas lies on the screen.
engine::Vec2 ScreenPointOf(engine::Vec3 world, const engine::Camera*);
engine::Camera* EventCameraOf(const engine::Component&);  // nullptr: its canvas lies on the screen

}  // namespace game
