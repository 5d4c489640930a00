#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/editor/catalog/spawnable_asset.h"
#include "game/editor/viewport/pointer.h"

namespace game {

// Has one drag out of the picker at a time, and its pointer. What the drag means is up to the classes below it.
class AssetDragActivatorBase : public engine::Behaviour {
public:
    engine::WiredEvent<SpawnableAssetMetadata*> onDragStarted;
    // raised with the place, which is a little above a finger, since that would hide the object
    engine::WiredEvent<engine::Vec2> onDragUpdate;
    engine::WiredEvent<> onDragEnded;

    static inline engine::Ref<SpawnableAssetMetadata> lastPickedAsset;

    void StartDrag(SpawnableAssetMetadata&, int pointerId);  // `pointerId`: a finger, or if it is negative, the mouse
    void UpdateDragPosition(engine::Vec2 screen);
    void EndDrag(bool cancelled);
    void TapActivate(SpawnableAssetMetadata&);

    // For code that handles Escape or a pad's B in the editor: takes back what is being dragged, and returns whether there was
    // anything. Call it each frame.
    static bool TakeBack();

    bool IsDragging() const { return drag_.has_value(); }

    // Only call these during a drag:
    SpawnableAssetMetadata& CurrentDragData() const { return *drag_->data; }
    int DragSeed() const { return drag_->dragSeed; }
    engine::Vec2 RawInputScreenPos() const { return drag_->rawInputPos; }
    engine::Vec2 DragScreenPos() const {
        return drag_->interpolatedDragPos.value_or(drag_->rawDragPos);
    }  // follows the pointer smoothly

    // Lifts the pointer's place so that the finger doesn't hide the object
    static engine::Vec2 ProcessDragPointer(int pointerId, engine::Vec2 screen);

    void OnLateUpdate() override;
    void OnApplicationFocus(bool focused) override;
    void OnDisable() override { OnApplicationFocus(false); }

    static void Describe(engine::Type<AssetDragActivatorBase>&);

protected:
    virtual bool SupportTapToActivateProp() const { return true; }
    virtual void OnStartDrag(SpawnableAssetMetadata&) {}
    virtual void OnEndDrag(bool cancelled) {}
    virtual void OnTapActivate(SpawnableAssetMetadata&) {}
    virtual void ClearDragState() { drag_.reset(); }

private:
    struct Drag {
        engine::Ref<SpawnableAssetMetadata> data;
        int dragPointerId, dragSeed;
        PointerToken inputConsumptionToken;
        engine::Vec2 rawInputPos = {}, rawDragPos = {};
        std::optional<engine::Vec2> interpolatedDragPos = {};
    };

    bool ExpectsDrag() const;
    void ClearAfter(const std::function<void()>&);

    std::optional<Drag> drag_;
};

// Marks on the screen where a prop that a finger drags will land.
class PropPlacementReticule final : public engine::Behaviour {
public:
    static void ShowSharedReticule(engine::Vec2 screen);  // made of "RuntimeEditor/ReticuleCanvas" when it is first needed
    static void HideSharedReticule();

    void SetScreenPosition(engine::Vec2);
    void UpdateState(engine::Vec2 screen, bool active);
    void UpdateStateFromPointerRaycast(engine::Vec2 screen) { UpdateState(screen, !IsOverUi(screen)); }

    static void Describe(engine::Type<PropPlacementReticule>&);

private:
    static inline engine::Ref<PropPlacementReticule> sharedInstance_;
};

}  // namespace game
