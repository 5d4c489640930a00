#include "game/editor/filtering/filterable_collection.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/layout.h"
#include "engine/ui/contains.h"

using namespace engine;

namespace game {

void FilterableCollection::Add(IFilterableItem& item) {
    if (ui::Contains(items_, &item)) return;
    items_.push_back(&item);
    onItemAdded.Raise(item);
}

bool FilterableCollection::Remove(IFilterableItem& item) { return std::erase(items_, &item) > 0; }

bool FilterableCollection::AnyItemsHidden() const {
    return std::ranges::any_of(items_, &IFilterableItem::IsHiddenByAnyFilter);
}

void FilterableCollection::NotifyFiltersChanged() {
    if (nothingFound)
        nothingFound->SetActive(!items_.empty() && std::ranges::all_of(items_, &IFilterableItem::IsHiddenByAnyFilter));
    onFiltersModified.Raise();
    ForceUiRebuildAfterFilterChange();
}

void FilterableCollection::ForceUiRebuildAfterFilterChange() {
    List<ui::canvas::LayoutGroup*> groups;
    for (IFilterableItem* item : items_) {
        const auto* component = dynamic_cast<Component*>(item);
        if (!component) return;  // lists that are no components arrange their rows themselves
        for (auto* group : component->GetAll<ui::canvas::LayoutGroup>(Where::Above, Inactive::Include))
            if (!ui::Contains(groups, group)) groups.push_back(group);
    }
    for (auto* group : groups) RebuildLayout(group->Rectangle());
}

void FilterableCollection::Describe(Type<FilterableCollection>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.FilterableCollection").Base<Behaviour>();
    t.Field("m_nothingFound", &FilterableCollection::nothingFound);
}

void FilterStateHelper::UpdateVisibility() { GetObject().SetActive(!IsHiddenByAnyFilter()); }

void FilterStateHelper::Describe(Type<FilterStateHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.FilterStateHelper").Base<Behaviour>();
}

void FilterableItemsGroupParent::OnAwake() {
    if (filterableCollection)
        filterableCollection->onFiltersModified.Add(this, &FilterableItemsGroupParent::EnableSelfIfChildItemsUnfiltered);
}

void FilterableItemsGroupParent::EnableSelfIfChildItemsUnfiltered() {
    const auto items = GetAll<IFilterableItem>(Where::Below, Inactive::Include);
    GetObject().SetActive(!std::ranges::all_of(items, &IFilterableItem::IsHiddenByAnyFilter));
}

void FilterableItemsGroupParent::Describe(Type<FilterableItemsGroupParent>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.FilterableItemsGroupParent").Base<Behaviour>();
    t.Field("m_filterableCollection", &FilterableItemsGroupParent::filterableCollection);
}

}  // namespace game
