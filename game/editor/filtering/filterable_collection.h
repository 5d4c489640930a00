#pragma once

#include <span>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/editor/filtering/filterable.h"

namespace game {

// The items of one list, for its filters. Remove an item before it is destroyed: the collection doesn't own it.
class FilterableCollection final : public engine::Behaviour {
public:
    engine::Event<IFilterableItem&> onItemAdded;
    engine::Event<> onFiltersModified;
    engine::Ref<engine::SceneObject> nothingFound;  // is shown while filters hide everything; may be missing

    std::span<IFilterableItem* const> Items() const { return items_; }
    void Add(IFilterableItem&);  // does nothing if the item is in the list already
    bool Remove(IFilterableItem&);
    void ClearItems() { items_.clear(); }
    bool AnyItemsHidden() const;
    void NotifyFiltersChanged();  // also updates the layout around the items

    static void Describe(engine::Type<FilterableCollection>&);

private:
    void ForceUiRebuildAfterFilterChange();

    std::vector<IFilterableItem*> items_;
};

// Switches its object off while a filter hides it.
class FilterStateHelper : public engine::Behaviour, public FilterState {
public:
    static void Describe(engine::Type<FilterStateHelper>&);

protected:
    void UpdateVisibility() override;
};

// A heading that disappears when all items below it are hidden.
class FilterableItemsGroupParent final : public engine::Behaviour {
public:
    engine::Ref<FilterableCollection> filterableCollection;

    void EnableSelfIfChildItemsUnfiltered();
    void OnAwake() override;

    static void Describe(engine::Type<FilterableItemsGroupParent>&);
};

}  // namespace game
