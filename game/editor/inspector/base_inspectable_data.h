#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/scene/behaviour.h"
#include "game/editor/inspector/attributes.h"
#include "game/framework/assets/resource_owner.h"
#include "game/framework/saving/serialization_helper.h"

namespace game {

// A component of a level object whose saved values a level's maker can change. A class says under which name they are saved
// (DataGuid), how the scene follows them, and which rows edit them; this base decides when. See README.md for an example.
// It is the ResourceOwner of what it loads: that is released when it is destroyed.
class BaseInspectableData : public engine::Behaviour, public ISaveableComponentData, public ResourceOwner {
public:
    enum class ApplyChangeReason {
        None,
        Enabled,
        DataLoaded,
        Inspector,
        EditorValidate,
        ContextMenu,
        PreGeneratePreviewTexture
    };

    static inline bool disableGizmos = false;

    static bool IsLoadInProgress();
    static bool IsPlacingProp();  // the player is taking one out of the catalogue
    static bool IsEditing();      // a level editor runs, and is not in play mode

    virtual void ApplyPropertyChanges() {}                         // makes the scene follow the values
    virtual void CreateControlsUI(engine::SceneObject& parent) {}  // for the editor, with InspectorControlFactory
    virtual void CreateControlsUI(doc::Element& parent) {}         // for the garage
    // The tag of the settings panel that shows this data while it is enabled
    virtual std::string GlobalSettingsTag() const { return {}; }

    void Apply(ApplyChangeReason);  // ApplyPropertyChanges, with a reason that it can ask for
    void OnBeforeGeneratePreviewTexture() { Apply(ApplyChangeReason::PreGeneratePreviewTexture); }

    // If you override these, call them: the first three before your own work, OnDataLoaded after it.
    void OnEnable() override;  // applies the values: at once, or once the running load or placing is over
    void OnDisable() override;
    void OnDestroy() override;
    void OnDataLoaded() override { Apply(ApplyChangeReason::DataLoaded); }

    static void Describe(engine::Type<BaseInspectableData>&);

protected:
    virtual void OnEnableStateChanged(bool enabled) {}
    virtual void OnDrawGizmo() {}  // called after each camera of the editor, while the component is registered for gizmos

    ApplyChangeReason ChangeReason() const { return changeReason_; }  // None outside Apply
    // True while an edit isn't committed, or a load is changing the member
    bool IsChanging(std::string_view memberName) const;
    void CopyProperties(const BaseInspectableData& source);  // the saved ones. Nothing is applied

    // Call this if code has changed values: the inspector's rows show them after this frame.
    void DirtyInspector() const;
    void DirtyInspectorForMember(std::string_view name) const { DirtyInspectorForMembers({name}); }
    void DirtyInspectorForMembers(std::initializer_list<std::string_view> names) const;

    void RegisterGizmo();
    void UnregisterGizmo();

private:
    static void DrawGizmos(engine::Camera&);

    ApplyChangeReason changeReason_ = ApplyChangeReason::None;
};

}  // namespace game
