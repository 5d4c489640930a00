#pragma once

#include <optional>
#include <span>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"
#include "game/framework/rendering/layer_single.h"

namespace game {

// Finds the surface of the level under a pointer. Where the ray hits nothing, a thicker one forgives a near miss.
class SceneRaycaster : public engine::Behaviour {
public:
    // Objects that rays pass through, with all below them
    using Ignored = std::span<const engine::Ref<engine::SceneObject>>;

    std::optional<engine::Hit> TryRaycast(const engine::Ray&, float maxDistance, Ignored = {}) const;
    std::optional<engine::Hit> TryRaycast(const engine::Camera*, engine::Vec2 screenPosition, Ignored = {}) const;

    static void Describe(engine::Type<SceneRaycaster>&);

protected:
    virtual uint32_t RaycastLayerMask() const = 0;
    virtual bool ValidateRaycast(const engine::Hit&) const { return true; }  // asked of the nearest hit only

private:
    std::optional<engine::Hit> DoRaycast(const engine::Ray&, float maxDistance, Ignored) const;
};

class MultiLayerRaycaster final : public SceneRaycaster {
public:
    uint32_t raycastLayerMask = 0;

    static void Describe(engine::Type<MultiLayerRaycaster>&);

protected:
    uint32_t RaycastLayerMask() const override { return raycastLayerMask; }
};

class SelectionRaycaster final : public SceneRaycaster {
public:
    LayerSingle raycastLayer, raycastLayerSecond;

    static void Describe(engine::Type<SelectionRaycaster>&);

protected:
    uint32_t RaycastLayerMask() const override { return raycastLayer.ToMask() | raycastLayerSecond.ToMask(); }
};

// Accepts only hits on objects that have a T.
template <class T> class ComponentRaycaster : public SceneRaycaster {
public:
    bool searchParents = false;

protected:
    bool ValidateRaycast(const engine::Hit& hit) const override {
        return hit.collider->Get<T>(searchParents ? engine::Where::Above : engine::Where::Here);
    }
};

}  // namespace game
