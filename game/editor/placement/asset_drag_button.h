#pragma once

#include "game/editor/catalog/asset_activation_button.h"
#include "game/editor/placement/asset_drag_activator.h"

namespace game {

// A button of the picker that its entry can be pulled out of. A drag that first goes sideways is handed to the activator;
// one that first goes up or down scrolls the list.
class AssetDragButtonBase : public AssetActivationButton,
                            public engine::ui::canvas::BeginDragHandler,
                            public engine::ui::canvas::DragHandler,
                            public engine::ui::canvas::EndDragHandler {
public:
    static constexpr float HorizontalDragThresholdInches = 0.59f, VerticalScrollThresholdInches = 0.59f;

    engine::Ref<AssetDragActivatorBase> activator;

    void OnBeginDrag(engine::ui::canvas::PointerEvent&) override;
    void OnDrag(engine::ui::canvas::PointerEvent&) override;
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override;
    void OnDisable() override { EndDragIfStarted(); }

    static void Describe(engine::Type<AssetDragButtonBase>&);

protected:
    virtual void OnDragStarted() {}
    virtual void OnDragBecameValid() {}  // the drag has turned into placing an object
    virtual void OnDragEnded() {}

private:
    enum class Gesture { None, Undecided, Scroll, PropDrag, HandedOver };

    void HandleClickEvent(engine::ui::canvas::PointerEvent&) override;
    void Decide(engine::Vec2 position);
    void HandOver(engine::ui::canvas::PointerEvent&);
    void EndDragIfStarted();
    template <class H> void PassUp(void (H::*call)(engine::ui::canvas::PointerEvent&), engine::ui::canvas::PointerEvent&);

    Gesture gesture_ = Gesture::None;
    engine::Vec2 dragStartPosition_;
    engine::Ref<SpawnableAssetMetadata> initialDragData_;
    PointerToken earlyInputConsumptionToken_;
};

class PropDragButton final : public AssetDragButtonBase {
public:
    engine::Ref<engine::ui::canvas::Label> nameText;
    engine::Ref<engine::SceneObject> draggingVisuals;

    void SetDraggingVisuals(bool);
    void OnAwake() override;

    static void Describe(engine::Type<PropDragButton>&);

private:
    void OnDataChanged() override;
    void OnDragBecameValid() override { SetDraggingVisuals(true); }
    void OnDragEnded() override { SetDraggingVisuals(false); }
};

}  // namespace game
