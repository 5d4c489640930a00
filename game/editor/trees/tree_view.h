#pragma once

#include <optional>
#include <span>

#include "engine/core/turns.h"
#include "engine/ui/canvas/scrolling.h"
#include "game/editor/trees/object_tree_list_item.h"

namespace game {

enum class ItemDropAction { SetLastChild, SetPrevSibling, SetNextSibling };

// Shows the lines that it is given in the scroll view beside it, with rows for those on the screen only. It tells what the
// player does to them; Control adds to the selection, Shift takes a range.
class TreeView final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::ui::canvas::ScrollView>;
    using Items = std::span<ObjectTreeItemData* const>;
    struct Line {
        ObjectTreeItemData* item;
        int depth;
        bool canExpand;
    };
    struct Drop {
        ObjectTreeItemData* target;
        ItemDropAction action;
    };

    engine::Ref<ObjectTreeListItem> rowTemplate;  // its height is used for all rows
    engine::Ref<engine::ui::canvas::RectTransform> dropMarker;
    float indent = 18;

    engine::Event<> expansionChanged;
    engine::Event<Items> selectionChanged;  // the new selection, with all its items
    engine::Event<Items, Drop> itemDrop;

    std::span<const Line> Lines() const { return lines_; }
    void SetLines(std::vector<Line>);
    void Forget(const ObjectTreeItemData&);  // call it before the item is destroyed
    void ScrollIntoView(const ObjectTreeItemData& item) { scrollTo_ = &item; }

    // Called by the rows.
    void ToggleExpanded(ObjectTreeItemData&);
    void Click(ObjectTreeItemData&);
    void BeginItemDrag(ObjectTreeItemData&);  // if the item is selected, all selected ones come along
    void DragItemsTo(engine::Vec2 screen) { dragPosition_ = screen; }
    void DropItems();

    void OnLateUpdate() override;
    void OnDisable() override { dragged_.clear(); }

    static constexpr int kOrder = engine::Order::kTreeRows;
    static void Describe(engine::Type<TreeView>&);

private:
    engine::ui::canvas::ScrollView& Scroller() const { return *Get<engine::ui::canvas::ScrollView>(); }
    float LineHeight() const;
    int IndexOf(const ObjectTreeItemData*) const;  // -1: it has no line
    std::vector<ObjectTreeItemData*> SelectedItems() const;
    void Scroll();
    void ShowRows();
    void ShowDropMarker();
    std::optional<Drop> DropUnderPointer() const;

    std::vector<Line> lines_;
    std::vector<engine::Ref<ObjectTreeListItem>> rows_;
    std::optional<int> firstShown_;  // none: the rows must be filled again
    const ObjectTreeItemData *scrollTo_ = nullptr, *rangeStart_ = nullptr;
    std::vector<ObjectTreeItemData*> dragged_;
    engine::Vec2 dragPosition_;
};

}  // namespace game
