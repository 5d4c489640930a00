#pragma once

#include "game/editor/entities/markers.h"
#include "game/editor/inspector/base_inspectable_data.h"

// Poses that a prop keeps besides the one that every entity is saved with.
namespace game {

// The pose as numbers to type.
class TransformData final : public BaseInspectableData {
public:
    static constexpr const char* kDataGuid = "transform_data";

    // The transform's own values, which tools change too: in the world, except for the scale.
    engine::Vec3 Position() const;
    engine::Vec3 Rotation() const;
    engine::Vec3 Scale() const;
    void SetPosition(engine::Vec3);
    void SetRotation(engine::Vec3);
    void SetScale(engine::Vec3);

    std::string DataGuid() const override { return kDataGuid; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<TransformData>&);

private:
    void OnMoved() { DirtyInspector(); }

    engine::Vec3 typedAngles_;  // kept as typed, since a rotation gives back other angles that mean the same
    engine::Quat typedRotation_;
};

// Saves something of the pose of a linked child, or else of its own object. An object may have several.
class LinkedPoseData : public engine::Behaviour, public ISaveableComponentData {
public:
    std::string entityGuid;
    engine::Ref<ChildObjLink> objLink;

    std::string DataGuid() const override { return entityGuid; }
    static void Describe(engine::Type<LinkedPoseData>&);

protected:
    engine::Transform& Target() const;

private:
    std::string LinkGuid() const { return objLink ? objLink->entityGuid : ""; }
    void SetLinkGuid(const std::string&);
};

// These two keep the loaded values until OnDataLoaded, since the link may be set after them.
class EntityRotationData final : public LinkedPoseData {
public:
    void OnDataLoaded() override;
    static void Describe(engine::Type<EntityRotationData>&);

private:
    std::optional<engine::Quat> loadedRotation_;
};

class EntityScaleData final : public LinkedPoseData {
public:
    void OnDataLoaded() override;
    static void Describe(engine::Type<EntityScaleData>&);

private:
    std::optional<engine::Vec3> loadedScale_;
};

}  // namespace game
