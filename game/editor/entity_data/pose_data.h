#pragma once

#include "game/editor/entities/markers.h"
#include "game/editor/inspector/base_inspectable_data.h"

// Poses that a prop keeps besides the one that every entity is saved with.
namespace game {

// The pose as numbers to type.
class TransformData final : public BaseInspectableData {
public:
    // In the world, but for the scale. They are the transform's own values: tools move it too.
    engine::Vec3 Position() const;
    engine::Vec3 Rotation() const;
    engine::Vec3 Scale() const;
    void SetPosition(engine::Vec3);
    void SetRotation(engine::Vec3);
    void SetScale(engine::Vec3);

    std::string DataGuid() const override { return "transform_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<TransformData>&);

private:
    void OnMoved() { DirtyInspector(); }

    engine::Vec3 typedAngles_;  // they would be read back as others that mean the same
    engine::Quat typedRotation_;
};

}  // namespace game
