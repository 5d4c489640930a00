#pragma once

#include <memory>
#include <unordered_map>

#include "game/editor/filtering/filterable_collection.h"
#include "game/editor/trees/tree_view.h"

namespace game {

// Keeps the items of a tree, and works out its lines anew at the end of each frame in which something changed. Under a
// filter, what matches is shown with all above it and all below it. What the items are is known to the class below.
class RuntimeObjectTreeUI : public engine::Behaviour {
public:
    using Items = TreeView::Items;

    engine::Ref<TreeView> treeView;
    engine::Ref<FilterableCollection> filterCollection;

    // Each must be an IObjectTreeViewable. Does nothing if the item is in the list already.
    void AddItem(engine::Component&);
    bool RemoveItem(int32_t instanceId);
    void ClearItems();
    ObjectTreeItemData* TryGetData(int32_t instanceId) const;  // nullptr: it is not listed
    Items EnumerateItemsInLookup() const { return order_; }

    void SetSelectedObjects(Items);  // unfolds everything above them, and scrolls to the first
    void ExpandAndScrollToItem(ObjectTreeItemData&);
    void OnFilterModified();

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override { ClearItems(); }

    static void Describe(engine::Type<RuntimeObjectTreeUI>&);

protected:
    virtual ObjectTreeItemData* TryGetParent(const ObjectTreeItemData&) const = 0;  // nullptr: it is a root
    virtual void OnUiSelectionChanged(Items) = 0;

    // These handle drops. Without a recipient, the items become roots.
    virtual bool AllowDragDropItem(const ObjectTreeItemData&, const ObjectTreeItemData* recipient) const = 0;
    virtual bool ValidateDragDropAction(ObjectTreeItemData* recipient, Items);
    virtual void OnUiItemDrop(ObjectTreeItemData* recipient, Items) = 0;

    virtual int32_t CheckObjectDeleteInProgress(const ObjectTreeItemData&) const {
        return 0;
    }  // the id of the item whose place a new item takes; 0: none
    // true: the item is hidden, even if it matches the search
    virtual bool IsLeftOut(const ObjectTreeItemData&) const { return false; }

    void Invalidate() { stale_ = true; }

private:
    void Arrange();
    void AddLines(ObjectTreeItemData&, int depth, bool belowMatch, std::vector<TreeView::Line>&) const;
    bool IsShown(const ObjectTreeItemData&, bool belowMatch) const;
    void ExpandParentHierarchy(const ObjectTreeItemData&);
    void OnSelectionChanged(Items);
    void OnItemDrop(Items, TreeView::Drop);

    std::unordered_map<int32_t, std::unique_ptr<ObjectTreeItemData>> itemLookup_;
    std::vector<ObjectTreeItemData*> order_;  // the order of siblings in the tree
    bool stale_ = false;
};

}  // namespace game
