#include "game/framework/ui/lists/virtualized_grid.h"

#include <algorithm>

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/scrolling.h"

// The views are one block of rows. The grid's upper padding pushes it down to where the player looks.
using namespace engine;

namespace VYRFramework {

static constexpr int BufferRows = 2;  // above and below what is seen

void VirtualizedGrid::Configure(canvas::Scrolling& scroll, const Component& original,
                                std::function<void(Component&)> created) {
    if (_template.IsNull()) _basePaddingTop = Grid().padding.top;  // later the padding is ours
    _template = const_cast<Component*>(&original);
    _onItemCreated = std::move(created);
    _viewport = scroll.viewport ? scroll.viewport.Get() : dynamic_cast<Component&>(scroll).Get<canvas::RectTransform>();
    if (auto* fitter = Get<canvas::ContentFitter>()) fitter->SetEnabled(false);
    _scrolled = scroll.changed.Add([self = Ref(this)](Vec2) {
        if (self) self->UpdateWindow(false);
    });
}

void VirtualizedGrid::SetData(int count, std::function<void(Component&, int)> bind) {
    Clear();
    _bind = std::move(bind);
    _count = std::max(count, 0);
    Relayout();
}
void VirtualizedGrid::Clear() {
    _count = 0;
    for (Slot& slot : _pool) Bind(slot, -1);
}
void VirtualizedGrid::RefreshVisible() {
    for (const Slot& slot : _pool)
        if (slot.bound >= 0) _bind(*slot.view, slot.bound);
}

void VirtualizedGrid::SetItemActive(Component& view, bool active) { view.GetObject().SetActive(active); }
void VirtualizedGrid::Bind(Slot& slot, int item) {
    if (std::exchange(slot.bound, item) == item) return;
    SetItemActive(*slot.view, item >= 0);
    if (item >= 0) _bind(*slot.view, item);
}

// ---- Sizes

int VirtualizedGrid::ComputeColumns() const {
    const canvas::GridGroup& grid = Grid();
    const float step = grid.cell.x + grid.spacing.x,
                room = grid.Rectangle().Local().width - grid.padding.left - grid.padding.right;
    return step > 0 ? std::max(int((room + grid.spacing.x + 0.001f) / step), 1) : 1;
}
int VirtualizedGrid::VisibleRowCapacity() const {
    return _viewport ? int(std::ceil(_viewport->Local().height / _rowHeight)) + 1 : 1;
}

void VirtualizedGrid::OnLateUpdate() {
    if (_viewport && _laidOutFor.Changed(Grid().cell, Grid().Rectangle().Local().width, _viewport->Local().height))
        Relayout();
}

void VirtualizedGrid::Relayout() {
    if (!_template) return;
    const canvas::GridGroup& grid = Grid();
    _columns = ComputeColumns();
    _rowHeight = std::max(grid.cell.y + grid.spacing.y, 1.f);
    const float rows = grid.cell.y * float(Rows()) + grid.spacing.y * float(std::max(Rows() - 1, 0));
    grid.Rectangle().SetSize(1, _basePaddingTop + rows + grid.padding.bottom);

    while (int(_pool.size()) < std::min(_count, _columns * (VisibleRowCapacity() + 2 * BufferRows))) {
        Component& view = Instantiate(*_template, &GetTransform());
        SetItemActive(view, false);
        _onItemCreated(view);
        _pool.push_back({&view});
    }
    UpdateWindow(true);
}

// ---- The window

void VirtualizedGrid::UpdateWindow(bool force) {
    if (!_bind) return;
    const int visible = VisibleRowCapacity(), views = int(_pool.size());
    const int above = int(std::max(Grid().Rectangle().Anchored().y - _basePaddingTop, 0.f) / _rowHeight);
    const int first = std::clamp(above - BufferRows, 0, std::max(Rows() - visible, 0));
    const int row = views < _count ? first : 0;
    if (force || row != _firstRow) {
        if (!force && views % _columns == 0) RotatePool((row - _firstRow) * _columns);
        _firstRow = row;
        Grid().padding.top = _basePaddingTop + _rowHeight * float(row);
        for (int i = 0, item = row * _columns; i < views; i++, item++)
            Bind(_pool[std::size_t(i)], item < _count ? item : -1);
    }
    if (PrefetchRows > 0 && _count > 0 && Rows() - first - visible <= PrefetchRows) ApproachingEnd.Raise();
}

// So that views which stay in the window keep their items.
void VirtualizedGrid::RotatePool(int shift) {
    if (shift == 0 || std::abs(shift) >= int(_pool.size())) return;
    const int firstSibling = _pool.front().view->GetTransform().SiblingIndex();
    std::ranges::rotate(_pool, shift > 0 ? _pool.begin() + shift : _pool.end() + shift);
    const std::span<const Slot> all = _pool;
    if (shift > 0)
        for (const Slot& slot : all.last(std::size_t(shift)))
            slot.view->GetTransform().SetSiblingIndex(int(GetTransform().Children().size()));
    else
        for (int at = firstSibling; const Slot& slot : all.first(std::size_t(-shift)))
            slot.view->GetTransform().SetSiblingIndex(at++);
}

void VirtualizedGrid::Describe(Type<VirtualizedGrid>& t) {
    t.Name("VYRFramework.VirtualizedGrid").Base<Behaviour>();
    t.Field("PrefetchRows", &VirtualizedGrid::PrefetchRows);
}

}  // namespace VYRFramework
