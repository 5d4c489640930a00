#pragma once

#include "engine/scene/scene_object.h"
#include "game/editor/placement/asset_drag_activator.h"
#include "game/editor/placement/handle_snap_helper.h"
#include "game/editor/placement/placement.h"
#include "game/editor/viewport/scene_raycaster.h"

namespace engine {
class Renderer;
}

namespace game {

// A copy of a prop that can only be seen: it is not hit, listed, selected or saved. It is destroyed together with this
// object.
class PropGhost {
public:
    PropGhost(const SpawnableAssetMetadata&, int seed);
    PropGhost(PropGhost&& other) noexcept
        : object_(std::exchange(other.object_, {})), renderers_(std::move(other.renderers_)) {}
    ~PropGhost() { Destroy(object_.Get()); }

    engine::SceneObject& GetObject() const { return *object_; }
    void Show(bool) const;  // the ghost is hidden at first

private:
    engine::Ref<engine::SceneObject> object_;
    std::vector<engine::Ref<engine::Renderer>> renderers_;
};

// Makes props of drags and taps. During a drag a ghost follows the pointer over the level, and snaps to other props unless
// Left Control is held. A tap puts the prop in the middle of the view.
class PropDragActivator : public AssetDragActivatorBase {
public:
    struct BeforeActivationEventsArgs {
        engine::Hit raycastHit;
        bool cancelled = false;
        engine::Transform* parent = nullptr;
    };
    struct ActivationEventArgs {
        engine::SceneObject& prop;
        SpawnableAssetMetadata& data;
    };

    engine::Ref<SceneRaycaster> raycaster;
    engine::Ref<PropPlacer> propPlacer;  // used for props that don't decide about their place themselves
    engine::Ref<SnapPointGizmos> snapGizmo;
    bool allowObjectSnapping = true;

    engine::Event<BeforeActivationEventsArgs&> onBeforeActivateProp;
    static inline constinit engine::Event<PropDragActivator&, ActivationEventArgs> onPropActivated;

    // Adds the prop as one undo step, and selects it. nullptr: a handler has refused it.
    engine::SceneObject* ActivateProp(SpawnableAssetMetadata&, int seed, const engine::Hit&,
                                      const std::optional<SnappedData>& = {});

    static engine::SceneObject& InstantiateProp(const AssetProxy&, engine::Transform* parent);
    static bool IsActivatingPropViaPlayerInput() {
        return isActivatingProp_;
    }  // tells a prop that awakes that it is being placed, and not loaded
    static void SetSeededParams(engine::SceneObject&, int seed);
    static engine::SceneObject* Dragged() { return dragged_.Get(); }  // the ghost over the level. nullptr: there is none

    void OnLateUpdate() override;

    static void Describe(engine::Type<PropDragActivator>&);

protected:
    // Where a ghost stands. The collider may be destroyed before the prop is made.
    struct Landing {
        engine::Hit hit;
        engine::Ref<engine::Collider> collider;
        std::optional<SnappedData> snap = {};
    };

    virtual void OnPropPlaced(engine::SceneObject&);
    virtual void OnDragComplete(const Landing&, PropGhost);

private:
    void OnStartDrag(SpawnableAssetMetadata&) override;
    void OnEndDrag(bool cancelled) override;
    void OnTapActivate(SpawnableAssetMetadata&) override;
    void ClearDragState() override;
    void MoveGhost(const engine::Camera&);

    static inline bool isActivatingProp_ = false;
    static inline engine::Ref<engine::SceneObject> dragged_;

    std::optional<PropGhost> currentDragRenderObject_;
    std::optional<Landing> landing_;
    std::vector<SnapPointCache> otherSnapPointsOnDragStart_;
};

// Keeps the ghosts that were dropped, until the player takes or drops them all.
class DeferredPropDragActivator final : public PropDragActivator {
public:
    engine::Ref<engine::SceneObject> panel, otherButtons;  // the second shows in place of the first while ghosts wait

    void CommitDeferredActivations();
    void CancelDeferredActivations();

    static void Describe(engine::Type<DeferredPropDragActivator>&);

private:
    struct DeferredData {
        engine::Ref<SpawnableAssetMetadata> data;
        int seed;
        Landing landing;
        PropGhost visualObject;
    };

    bool SupportTapToActivateProp() const override { return false; }
    void OnDragComplete(const Landing&, PropGhost) override;
    void ShowChoice(bool);

    std::vector<DeferredData> deferredActivations_;
};

}  // namespace game
