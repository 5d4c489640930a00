#pragma once

#include "engine/core/turns.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/trees/runtime_object_tree_ui.h"
#include "game/editor/trees/visible_on_screen_filter.h"
#include "game/framework/core/validation.h"

namespace game {

// The tree of the level's entities. It follows them and the selection, and a drop on a group moves them into it.
class RuntimeEntityTreeUI final : public RuntimeObjectTreeUI {
public:
    // When the player clicks an object in the tree, the camera moves to it, unless the object covers a share of the screen
    // between these.
    static constexpr float MinScreenCoverage = 0.15f, MaxScreenCoverage = 0.6f;

    engine::Ref<engine::ui::canvas::RectTransform> hierarchyPanelRect;  // at the left edge: what lies behind it is not seen
    engine::Ref<engine::ui::canvas::Toggle> visibleOnlyToggle;
    engine::Event<IObjectTreeViewable&, ValidationArgs&> validateEntity;  // invalid: it is not listed

    bool ShowVisibleOnly() const { return showVisibleOnly_.has_value(); }
    void SetShowVisibleOnly(bool);
    void OnPanelShown(bool);  // closing the panel switches the filter off

    void OnAwake() override;
    void OnStart() override;
    void OnLateUpdate() override;
    void OnDisable() override { OnPanelShown(false); }

    static constexpr int kOrder = engine::Order::kAfterOthers;  // updated after the hotkeys
    static void Describe(engine::Type<RuntimeEntityTreeUI>&);

private:
    ObjectTreeItemData* TryGetParent(const ObjectTreeItemData&) const override;
    void OnUiSelectionChanged(Items) override;
    bool AllowDragDropItem(const ObjectTreeItemData&, const ObjectTreeItemData* recipient) const override;
    bool ValidateDragDropAction(ObjectTreeItemData* recipient, Items) override;
    void OnUiItemDrop(ObjectTreeItemData* recipient, Items) override;
    int32_t CheckObjectDeleteInProgress(const ObjectTreeItemData&) const override;
    bool IsLeftOut(const ObjectTreeItemData& item) const override {
        return item.IsHiddenByFilter(VisibleOnScreenFilter::VisibilityFilterKey);
    }

    ObjectTreeItemData* ItemOf(const engine::SceneObject&) const;  // nullptr: it is not listed
    void OnObjectAwoke(EntityRef);
    void OnObjectDestroyed(EntityRef entity) { RemoveItem(entity.Id()); }
    void OnObjectReparented(EntityRef);
    void OnObjectRenamed(EntityRef);
    void OnObjectRebind(EntityRef) { Invalidate(); }
    void OnRevealGroup(RuntimeEditableEntity&);
    void OnSelectionChanged() { selectionChanged_ = true; }
    void TakeOverSelection();
    void RefreshVisibleOnlyFilter();

    std::optional<VisibleOnScreenFilter> showVisibleOnly_;
    bool selectionChanged_ = true;
};

}  // namespace game
