#pragma once

#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/inspector/base_inspectable_data.h"

// The first sections of the inspector. Entities get them by themselves when they wake up.
namespace game {

// Shows the name of any object that can be renamed.
class ObjectNameInspectorControl final : public BaseInspectableData {
public:
    // The name while it is being typed. The object gets it when the edit is committed
    std::optional<std::string> inspectorName;

    std::string DataGuid() const override { return "obj_name_property"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void FollowObjectName();

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<ObjectNameInspectorControl>&);
};

// Tells in which game modes a group exists. The editor always shows all groups, unless GamemodeLayerFilter hides them.
class GroupInspectorControl final : public BaseInspectableData {
public:
    bool showFreestyle = true, showFreeroam = true, showDrag = true, showFloorIsLava = true;
    bool showWhenNotInPlayMode = true;
    bool toggleGamemodes = true;             // the inspector offers them
    static inline bool hasGamemodes = true;  // false: what is edited is no level, but a world

    GamemodeLayer Layers() const;
    static void ShowAll();
    void UpdateCenterOnChildrenChanged();  // moves the group to the middle of its children, and leaves these where they are

    std::string DataGuid() const override { return "group_settings_property"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<GroupInspectorControl>&);

private:
    void ShowWhenNotInPlayMode(bool playMode);
};

}  // namespace game
