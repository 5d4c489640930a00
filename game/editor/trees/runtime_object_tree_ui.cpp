#include "game/editor/trees/runtime_object_tree_ui.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void RuntimeObjectTreeUI::OnAwake() {
    treeView->expansionChanged.Add(this, &RuntimeObjectTreeUI::Invalidate);
    treeView->selectionChanged.Add(this, &RuntimeObjectTreeUI::OnSelectionChanged);
    treeView->itemDrop.Add(this, &RuntimeObjectTreeUI::OnItemDrop);
    filterCollection->onFiltersModified.Add(this, &RuntimeObjectTreeUI::OnFilterModified);
}

void RuntimeObjectTreeUI::AddItem(Component& viewable) {
    std::unique_ptr<ObjectTreeItemData>& item = itemLookup_[viewable.InstanceId()];
    if (item) return;
    item = std::make_unique<ObjectTreeItemData>(viewable);
    order_.insert(std::ranges::find(order_, TryGetData(CheckObjectDeleteInProgress(*item))), item.get());
    filterCollection->Add(*item);
    Invalidate();
}

bool RuntimeObjectTreeUI::RemoveItem(int32_t id) {
    ObjectTreeItemData* const item = TryGetData(id);
    if (!item) return false;
    if (treeView) treeView->Forget(*item);
    if (filterCollection) filterCollection->Remove(*item);
    if (item->parent) std::erase(item->parent->children, item);
    for (ObjectTreeItemData* child : item->children) child->parent = nullptr;
    std::erase(order_, item);
    itemLookup_.erase(id);
    Invalidate();
    return true;
}

void RuntimeObjectTreeUI::ClearItems() {
    while (!order_.empty()) RemoveItem(order_.back()->Id());
}

ObjectTreeItemData* RuntimeObjectTreeUI::TryGetData(int32_t id) const {
    const auto found = itemLookup_.find(id);
    return found == itemLookup_.end() ? nullptr : found->second.get();
}

void RuntimeObjectTreeUI::SetSelectedObjects(Items items) {
    for (ObjectTreeItemData* item : order_) item->selected = false;
    for (ObjectTreeItemData* item : items) {
        item->selected = true;
        ExpandParentHierarchy(*item);
    }
    if (!items.empty()) treeView->ScrollIntoView(*items.front());
    Invalidate();
}

void RuntimeObjectTreeUI::ExpandAndScrollToItem(ObjectTreeItemData& item) {
    ExpandParentHierarchy(item);
    item.expanded = true;
    treeView->ScrollIntoView(item);
    Invalidate();
}

void RuntimeObjectTreeUI::ExpandParentHierarchy(const ObjectTreeItemData& item) {
    for (ObjectTreeItemData* above = TryGetParent(item); above; above = TryGetParent(*above)) above->expanded = true;
}

void RuntimeObjectTreeUI::OnFilterModified() {
    const bool narrowed = filterCollection->AnyItemsHidden();
    for (const ObjectTreeItemData* item : order_)
        if (item->selected || (narrowed && !item->IsHiddenByAnyFilter())) ExpandParentHierarchy(*item);
    Invalidate();
}

void RuntimeObjectTreeUI::OnLateUpdate() {
    if (std::exchange(stale_, false)) Arrange();
}

void RuntimeObjectTreeUI::Arrange() {
    for (ObjectTreeItemData* item : order_) item->children.clear();
    for (ObjectTreeItemData* item : order_)
        if ((item->parent = TryGetParent(*item))) item->parent->children.push_back(item);

    std::vector<TreeView::Line> lines;
    for (ObjectTreeItemData* item : order_)
        if (!item->parent && IsShown(*item, false)) AddLines(*item, 0, false, lines);
    treeView->SetLines(std::move(lines));
}

void RuntimeObjectTreeUI::AddLines(ObjectTreeItemData& item, int depth, bool belowMatch,
                                   std::vector<TreeView::Line>& lines) const {
    belowMatch = belowMatch || !item.IsHiddenByAnyFilter();
    auto shown =
        item.children | std::views::filter([&](const ObjectTreeItemData* child) { return IsShown(*child, belowMatch); });
    lines.push_back({&item, depth, !shown.empty()});
    if (item.expanded)
        for (ObjectTreeItemData* child : shown) AddLines(*child, depth + 1, belowMatch, lines);
}

bool RuntimeObjectTreeUI::IsShown(const ObjectTreeItemData& item, bool belowMatch) const {
    if (!item.Payload()) return false;
    belowMatch = belowMatch || !item.IsHiddenByAnyFilter();
    return (belowMatch && !IsLeftOut(item)) ||
           std::ranges::any_of(item.children, [&](const ObjectTreeItemData* child) { return IsShown(*child, belowMatch); });
}

void RuntimeObjectTreeUI::OnSelectionChanged(Items items) {
    std::vector<ObjectTreeItemData*> selectable;
    std::ranges::copy_if(items, std::back_inserter(selectable), &ObjectTreeItemData::CanBeSelected);
    OnUiSelectionChanged(selectable);
}

bool RuntimeObjectTreeUI::ValidateDragDropAction(ObjectTreeItemData* recipient, Items) {
    return !recipient || (recipient->Payload() && recipient->Payload()->IsDropTarget());
}

void RuntimeObjectTreeUI::OnItemDrop(Items dragged, TreeView::Drop drop) {
    ObjectTreeItemData* const recipient = drop.action == ItemDropAction::SetLastChild ? drop.target : drop.target->parent;
    std::vector<ObjectTreeItemData*> items;
    for (ObjectTreeItemData* item : dragged)
        if (item->Payload() && AllowDragDropItem(*item, recipient)) items.push_back(item);
    if (items.empty() || !ValidateDragDropAction(recipient, items)) return;

    std::erase_if(order_, [&](const ObjectTreeItemData* item) { return std::ranges::count(items, item); });
    auto place = drop.action == ItemDropAction::SetLastChild ? order_.end() : std::ranges::find(order_, drop.target);
    if (drop.action == ItemDropAction::SetNextSibling) ++place;
    order_.insert(place, items.begin(), items.end());
    if (recipient) recipient->expanded = true;
    Invalidate();
    OnUiItemDrop(recipient, items);
}

void RuntimeObjectTreeUI::Describe(Type<RuntimeObjectTreeUI>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.RuntimeObjectTreeUI").Base<Behaviour>();
    t.Field("m_treeView", &RuntimeObjectTreeUI::treeView);
    t.Field("m_filterCollection", &RuntimeObjectTreeUI::filterCollection);
}

}  // namespace game
