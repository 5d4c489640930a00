#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/scene/behaviour.h"
#include "game/editor/inspector/condition.h"
#include "game/editor/inspector/inspector_api.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/language_key.h"

namespace game {

// A row of the editor's inspector. It serves all selected objects that have what it shows: its targets. Those whose condition
// does not hold are inactive, and a row without active ones is hidden.
class InspectorControl : public engine::Behaviour {
public:
    using Targets = std::vector<engine::Ref<IInspectable>>;

    engine::Event<> onTargetsModified, onControlDisabled;

    // Adds the target to the row below `parent` that shows the same member. If there is none, `produce` makes one there.
    static InspectorControl& Inspect(IInspectable&, const std::function<bool(InspectorControl&)>& showsTheSame,
                                     const std::function<InspectorControl&()>& produce, engine::SceneObject& parent,
                                     bool disallowMultiEdit);

    template <class T> static T& Create(const AssetKey& key, engine::Transform& parent) {
        T* const control = AssetsAPI::Instantiate<T>(key, {.parent = &parent});
        if (!control) throw engine::ArgumentError("Invalid asset key.", "assetKey");
        return *control;
    }
    static void Localize(canvas::Label*, const LanguageKey&);  // null is allowed

    void RegisterTarget(IInspectable&);
    void UnregisterTarget(const engine::Ref<IInspectable>&);  // works for destroyed targets, too
    void SetTargetActive(const engine::Ref<IInspectable>&, bool active);

    const Targets& ActiveTargets() const { return activeTargets_; }
    const Targets& InactiveTargets() const { return inactiveTargets_; }
    bool IsActiveTarget(const IInspectable*) const;
    bool HasTarget(const engine::Ref<IInspectable>&) const;  // also true for inactive targets

    virtual bool IsControlFor(const engine::Member&) const { return false; }

    void RequestUpdateDisplay();            // at once, unless a scene is loading
    void DirtyControl() { dirty_ = true; }  // the control is redrawn after this frame's updates

    void OnStart() override;
    void OnLateUpdate() override;
    void OnDisable() override { onControlDisabled.Raise(); }

    static void Describe(engine::Type<InspectorControl>&);

protected:
    virtual void InitFromMemberAttributes(const engine::Member& member) { condition_ = Condition(member); }
    virtual void UpdateDisplay() {}  // only called while there is an active target, and all targets are alive
    virtual void OnTargetBecameActive(IInspectable&) {}
    virtual void OnTargetBecameInactive(const engine::Ref<IInspectable>&) {}
    virtual void OnTargetUnregistered(const engine::Ref<IInspectable>&) {}

private:
    struct ActiveStateListener {
        engine::Ref<IInspectable> target;
        engine::Subscription following;
    };

    void ActivateTarget(IInspectable&);
    void DeactivateTarget(const engine::Ref<IInspectable>&);
    void DropDestroyedTargets();
    void DirtyControlOnTargetValueChange(const MemberEdit&);

    Targets activeTargets_, inactiveTargets_;
    std::vector<ActiveStateListener> activeListeners_;
    Condition condition_;
    bool disallowMultiEdit_ = false, dirty_ = false;
};

}  // namespace game
