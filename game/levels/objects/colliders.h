#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

// Lets things pass through a prop, which then only notices them.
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
    std::vector<bool> originalConvex_;  // as colliders. A trigger must be convex, but a solid prop gets its hollows back
};

}  // namespace game
