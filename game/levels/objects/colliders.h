#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

// Makes a prop's collider a trigger: things pass through, and the prop only notices them.
class ColliderTriggerData final : public BaseInspectableData {
public:
    bool isTrigger = false;
    std::vector<engine::Ref<engine::Collider>> colliders;

    std::string DataGuid() const override { return "collider_trigger_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<ColliderTriggerData>&);

private:
    // whether each collider was convex before. A trigger must be convex, but a solid prop gets its hollows back
    std::vector<bool> originalConvex_;
};

// Tells code of the contacts of the collider on its object. Handlers get that one first.
class ColliderEvent final : public engine::Behaviour {
public:
    using Collider = engine::Collider;

    std::function<void(Collider&, Collider&)> onTriggerEnterEvent, onTriggerExitEvent;
    std::function<void(Collider&, const engine::Collision&)> onCollisionEnterEvent, onCollisionExitEvent;
    std::optional<std::vector<engine::Ref<Collider>>> allowedCollisions;  // none: it can collide with everything

    void OnTriggerEnter(Collider& other) override;
    void OnTriggerExit(Collider& other) override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<ColliderEvent>&);

private:
    template <class Handler, class What> void Relay(const Handler&, const Collider& other, What& told) const;
};

}  // namespace game
