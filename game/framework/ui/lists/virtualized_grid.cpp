#include "game/framework/ui/lists/virtualized_grid.h"

#include <algorithm>

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/scrolling.h"

// The views are one block of rows. The grid's upper padding pushes it down to where the player looks.
using namespace engine;

namespace game {

static constexpr int BufferRows = 2;  // rows with views above and below the visible ones

void VirtualizedGrid::Configure(canvas::Scrolling& scroll, const Component& original,
                                std::function<void(Component&)> created) {
    // Read only once, since this class changes the padding later
    if (template_.IsNull()) basePaddingTop_ = Grid().padding.top;
    template_ = const_cast<Component*>(&original);
    onItemCreated_ = std::move(created);
    viewport_ = scroll.viewport ? scroll.viewport.Get() : dynamic_cast<Component&>(scroll).Get<canvas::RectTransform>();
    if (auto* fitter = Get<canvas::ContentFitter>()) fitter->SetEnabled(false);
    scrolled_ = scroll.changed.Add([self = Ref(this)](Vec2) {
        if (self) self->UpdateWindow(false);
    });
}

void VirtualizedGrid::SetData(int count, std::function<void(Component&, int)> bind) {
    Clear();
    bind_ = std::move(bind);
    count_ = std::max(count, 0);
    Relayout();
}
void VirtualizedGrid::Clear() {
    count_ = 0;
    for (Slot& slot : pool_) Bind(slot, -1);
}
void VirtualizedGrid::RefreshVisible() {
    for (const Slot& slot : pool_)
        if (slot.bound >= 0) bind_(*slot.view, slot.bound);
}

void VirtualizedGrid::SetItemActive(Component& view, bool active) { view.GetObject().SetActive(active); }
void VirtualizedGrid::Bind(Slot& slot, int item) {
    if (std::exchange(slot.bound, item) == item) return;
    SetItemActive(*slot.view, item >= 0);
    if (item >= 0) bind_(*slot.view, item);
}

// ---- Sizes of cells and content

int VirtualizedGrid::ComputeColumns() const {
    const canvas::GridGroup& grid = Grid();
    const float step = grid.cell.x + grid.spacing.x,
                room = grid.Rectangle().Local().width - grid.padding.left - grid.padding.right;
    return step > 0 ? std::max(int((room + grid.spacing.x + 0.001f) / step), 1) : 1;
}
int VirtualizedGrid::VisibleRowCapacity() const {
    return viewport_ ? int(std::ceil(viewport_->Local().height / rowHeight_)) + 1 : 1;
}

void VirtualizedGrid::OnLateUpdate() {
    if (viewport_ && laidOutFor_.Changed(Grid().cell, Grid().Rectangle().Local().width, viewport_->Local().height))
        Relayout();
}

void VirtualizedGrid::Relayout() {
    if (!template_) return;
    const canvas::GridGroup& grid = Grid();
    columns_ = ComputeColumns();
    rowHeight_ = std::max(grid.cell.y + grid.spacing.y, 1.f);
    const float rows = grid.cell.y * float(Rows()) + grid.spacing.y * float(std::max(Rows() - 1, 0));
    grid.Rectangle().SetSize(1, basePaddingTop_ + rows + grid.padding.bottom);

    while (int(pool_.size()) < std::min(count_, columns_ * (VisibleRowCapacity() + 2 * BufferRows))) {
        Component& view = Instantiate(*template_, &GetTransform());
        SetItemActive(view, false);
        onItemCreated_(view);
        pool_.push_back({&view});
    }
    UpdateWindow(true);
}

// ---- The rows that have views

void VirtualizedGrid::UpdateWindow(bool force) {
    if (!bind_) return;
    const int visible = VisibleRowCapacity(), views = int(pool_.size());
    const int above = int(std::max(Grid().Rectangle().Anchored().y - basePaddingTop_, 0.f) / rowHeight_);
    const int first = std::clamp(above - BufferRows, 0, std::max(Rows() - visible, 0));
    const int row = views < count_ ? first : 0;
    if (force || row != firstRow_) {
        if (!force && views % columns_ == 0) RotatePool((row - firstRow_) * columns_);
        firstRow_ = row;
        Grid().padding.top = basePaddingTop_ + rowHeight_ * float(row);
        for (int i = 0, item = row * columns_; i < views; i++, item++)
            Bind(pool_[std::size_t(i)], item < count_ ? item : -1);
    }
    if (prefetchRows > 0 && count_ > 0 && Rows() - first - visible <= prefetchRows) approachingEnd.Raise();
}

// Turns the pool of views, so that those which stay in the window keep their items.
void VirtualizedGrid::RotatePool(int shift) {
    if (shift == 0 || std::abs(shift) >= int(pool_.size())) return;
    const int firstSibling = pool_.front().view->GetTransform().SiblingIndex();
    std::ranges::rotate(pool_, shift > 0 ? pool_.begin() + shift : pool_.end() + shift);
    const std::span<const Slot> all = pool_;
    if (shift > 0)
        for (const Slot& slot : all.last(std::size_t(shift)))
            slot.view->GetTransform().SetSiblingIndex(int(GetTransform().Children().size()));
    else
        for (int at = firstSibling; const Slot& slot : all.first(std::size_t(-shift)))
            slot.view->GetTransform().SetSiblingIndex(at++);
}

void VirtualizedGrid::Describe(Type<VirtualizedGrid>& t) {
    t.Name("VYRFramework.VirtualizedGrid").Base<Behaviour>();
    t.Field("PrefetchRows", &VirtualizedGrid::prefetchRows);
}

}  // namespace game
