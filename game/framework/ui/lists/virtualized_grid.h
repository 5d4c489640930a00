#pragma once

#include <functional>
#include <vector>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/layout.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// Shows any number of items with a few views: only the rows around those that are seen have one. It stands on the content of
// a scroll view, beside a grid. Use it through VirtualizedGridScroll.
class VirtualizedGrid : public engine::Behaviour {
public:
    using Requires = engine::TypeList<canvas::GridGroup>;

    int prefetchRows = 0;            // how many rows before the end approachingEnd is raised; 0: never
    engine::Event<> approachingEnd;  // raised at every scroll step near the end: see prefetchRows

    int Count() const { return count_; }
    void Clear();
    void RefreshVisible();  // call it when the items have changed, but not their number

    void OnLateUpdate() override;
    static void Describe(engine::Type<VirtualizedGrid>&);

protected:
    void Configure(canvas::Scrolling&, const engine::Component& original, std::function<void(engine::Component&)> created);
    void SetData(int count, std::function<void(engine::Component&, int)> bind);
    virtual void SetItemActive(engine::Component& view, bool);

private:
    struct Slot {
        engine::Ref<engine::Component> view;
        int bound = -1;  // index of the item that the cell shows
    };

    canvas::GridGroup& Grid() const { return *Get<canvas::GridGroup>(); }
    int Rows() const { return (count_ + columns_ - 1) / columns_; }
    int ComputeColumns() const;
    int VisibleRowCapacity() const;
    void Relayout();
    void UpdateWindow(bool force);
    void RotatePool(int shift);
    void Bind(Slot&, int item);

    engine::Subscription scrolled_;
    engine::Ref<canvas::RectTransform> viewport_;
    engine::Ref<engine::Component> template_;
    std::function<void(engine::Component&)> onItemCreated_;
    std::function<void(engine::Component&, int)> bind_;
    std::vector<Slot> pool_;  // in the order of the children. It only grows
    int count_ = 0, columns_ = 1, firstRow_ = -1;
    float basePaddingTop_ = 0, rowHeight_ = 1;
    canvas::Watched<engine::Vec2, float, float> laidOutFor_;  // the cell, its width, the height of the view
};

// T is the component of a view. Derive from it to give the class a name:
//     class TruckGrid : public VirtualizedGridScroll<TruckCard> { ... t.Name("TruckGrid").Base<VirtualizedGrid>() ... };
template <std::derived_from<engine::Component> T> class VirtualizedGridScroll : public VirtualizedGrid {
public:
    void Configure(canvas::Scrolling& scroll, const T& original, std::function<void(T&)> created = {}) {
        VirtualizedGrid::Configure(scroll, original, [created = std::move(created)](engine::Component& view) {
            if (created) created(static_cast<T&>(view));
        });
    }
    void SetData(int count, std::function<void(T& view, int item)> bind) {
        VirtualizedGrid::SetData(
            count, [bind = std::move(bind)](engine::Component& view, int item) { bind(static_cast<T&>(view), item); });
    }
};

}  // namespace game
