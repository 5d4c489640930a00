#include "game/editor/trees/tree_view.h"

#include "engine/core/time.h"
#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;
using engine::ui::canvas::RectTransform;

namespace game {

void TreeView::SetLines(std::vector<Line> lines) {
    lines_ = std::move(lines);
    firstShown_.reset();
}

void TreeView::Forget(const ObjectTreeItemData& item) {
    std::erase_if(lines_, [&](const Line& line) { return line.item == &item; });
    std::erase(dragged_, &item);
    for (const ObjectTreeItemData** kept : {&scrollTo_, &rangeStart_})
        if (*kept == &item) *kept = nullptr;
    for (const auto& row : rows_)
        if (row) row->Unbind();
    firstShown_.reset();
}

float TreeView::LineHeight() const { return rowTemplate->Get<RectTransform>()->SizeDelta().y; }

int TreeView::IndexOf(const ObjectTreeItemData* item) const {
    const auto found = std::ranges::find(lines_, item, &Line::item);
    return found == lines_.end() ? -1 : int(found - lines_.begin());
}

std::vector<ObjectTreeItemData*> TreeView::SelectedItems() const {
    std::vector<ObjectTreeItemData*> items;
    for (const Line& line : lines_)
        if (line.item->selected) items.push_back(line.item);
    return items;
}

void TreeView::ToggleExpanded(ObjectTreeItemData& item) {
    item.expanded = !item.expanded;
    expansionChanged.Raise();
}

void TreeView::Click(ObjectTreeItemData& item) {
    std::vector<ObjectTreeItemData*> wanted = IsControlHeld() ? SelectedItems() : std::vector<ObjectTreeItemData*>();
    if (const int start = IndexOf(rangeStart_);
        start >= 0 && (Input::Held(Key::LeftShift) || Input::Held(Key::RightShift))) {
        const int end = IndexOf(&item);
        for (int i = std::min(start, end); i <= std::max(start, end); i++) wanted.push_back(lines_[std::size_t(i)].item);
    } else {
        if (!std::erase(wanted, &item)) wanted.push_back(&item);
        rangeStart_ = &item;
    }
    selectionChanged.Raise(wanted);
}

void TreeView::BeginItemDrag(ObjectTreeItemData& item) { dragged_ = item.selected ? SelectedItems() : std::vector{&item}; }

void TreeView::DropItems() {
    const std::optional<Drop> drop = DropUnderPointer();
    const std::vector<ObjectTreeItemData*> items = std::exchange(dragged_, {});
    if (drop) itemDrop.Raise(items, *drop);
}

std::optional<TreeView::Drop> TreeView::DropUnderPointer() const {
    if (dragged_.empty() || !Scroller().viewport->Contains(dragPosition_, nullptr)) return {};
    const float down = std::max(-Scroller().content->ToLocal(dragPosition_, nullptr).value_or(Vec2{}).y / LineHeight(), 0.f);
    const auto index = std::size_t(down);
    const float within = down - float(index);

    Drop drop;
    if (index < lines_.size()) {
        using enum ItemDropAction;
        drop = {lines_[index].item, within < 0.25f ? SetPrevSibling : within > 0.75f ? SetNextSibling : SetLastChild};
    } else {  // the pointer is below all lines, which means behind the last root
        const auto root = std::ranges::find(lines_.rbegin(), lines_.rend(), 0, &Line::depth);
        if (root == lines_.rend()) return {};
        drop = {root->item, ItemDropAction::SetNextSibling};
    }
    for (const ObjectTreeItemData* at = drop.target; at; at = at->parent)
        if (std::ranges::count(dragged_, at)) return {};
    return drop;
}

void TreeView::OnLateUpdate() {
    Scroll();
    ShowRows();
    ShowDropMarker();
}

void TreeView::Scroll() {
    RectTransform &content = *Scroller().content, &view = *Scroller().viewport;
    const float height = LineHeight() * float(lines_.size()), room = view.Local().height;
    if (content.SizeDelta().y != height) content.SetSizeDelta({0, height});

    float top = content.Anchored().y;
    if (const int index = IndexOf(std::exchange(scrollTo_, nullptr)); index >= 0)
        top = std::min(std::max(top, LineHeight() * float(index + 1) - room), LineHeight() * float(index));
    if (!dragged_.empty()) {         // beyond an end of the view, a drag scrolls
        constexpr float kSpeed = 8;  // the speed, for each unit beyond the end
        const float y = view.ToLocal(dragPosition_, nullptr).value_or(Vec2{}).y;
        top += (std::clamp(y, view.Local().y, view.Local().Max().y) - y) * kSpeed * Time::UnscaledDelta();
    }
    if (top != content.Anchored().y) content.SetAnchored({0, std::clamp(top, 0.f, std::max(height - room, 0.f))});
}

// During a drag, unused rows are only moved out of sight, since one of them may still be getting the drag's events.
void TreeView::ShowRows() {
    RectTransform& content = *Scroller().content;
    const int first = std::max(int(content.Anchored().y / LineHeight()), 0);
    const auto needed = std::min(std::size_t(Scroller().viewport->Local().height / LineHeight()) + 2, lines_.size());
    if (firstShown_ == first && rows_.size() >= needed) return;
    firstShown_ = first;

    while (rows_.size() < needed) rows_.push_back(&Instantiate(*rowTemplate, &content.GetTransform()));
    for (std::size_t i = 0; i < rows_.size(); i++) {
        const std::size_t index = std::size_t(first) + i;
        ObjectTreeListItem& row = *rows_[i];
        const bool used = index < lines_.size();
        row.GetObject().SetActive(used || (!dragged_.empty() && row.GetObject().ActiveSelf()));
        row.Get<RectTransform>()->SetAnchored({used ? 0 : ScreenSize().x, -LineHeight() * float(index)});
        if (used) row.Bind(*lines_[index].item, indent * float(lines_[index].depth), lines_[index].canExpand);
        else row.Unbind();
    }
}

void TreeView::ShowDropMarker() {
    const std::optional<Drop> drop = DropUnderPointer();
    dropMarker->GetObject().SetActive(drop.has_value());
    if (!drop) return;

    constexpr float kGap = 4;
    const float top = LineHeight() * float(IndexOf(drop->target));
    if (drop->action == ItemDropAction::SetLastChild) dropMarker->Put(1, top, LineHeight());
    else dropMarker->Put(1, top - kGap / 2 + (drop->action == ItemDropAction::SetNextSibling ? LineHeight() : 0), kGap);
}

void TreeView::Describe(Type<TreeView>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.TreeView").Base<Behaviour>();
    t.Field("m_rowTemplate", &TreeView::rowTemplate);
    t.Field("m_dropMarker", &TreeView::dropMarker);
    t.Field("m_indent", &TreeView::indent);
}

}  // namespace game
