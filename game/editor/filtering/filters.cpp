#include "game/editor/filtering/filters.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Filtering {

void SearchableContent::OnAwake() {
    m_filterId = fmt::format("SearchableContent_{}", InstanceId());
    m_filterableCollection->OnItemAdded.Add(this, &SearchableContent::OnItemAdded);
    if (m_searchField) m_searchField->changed.Add(this, &SearchableContent::OnSearchFilterChanged);
}

void SearchableContent::OnEnable() {
    if (m_searchField) OnSearchFilterChanged(m_searchField->Text());
}

void SearchableContent::OnSearchFilterChanged(const std::string& text) {
    m_wordCache = VYRFramework::GetWords(text);
    for (IFilterableItem* item : m_filterableCollection->Items()) OnItemAdded(*item);
    m_filterableCollection->NotifyFiltersChanged();
}

void SearchableContent::OnItemAdded(IFilterableItem& item) {
    if (const auto* searchable = dynamic_cast<ISearchFilterable*>(&item))
        item.SetHiddenByFilter(m_filterId, !VYRFramework::MatchesFilter(searchable->SearchableName(), m_wordCache));
}

void SearchableContent::ClearFilters() {
    OnSearchFilterChanged("");
    if (m_searchField) m_searchField->SetQuietly("");
}

void SearchableContent::Describe(Type<SearchableContent>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.SearchableContent").Base<Behaviour>();
    t.Field("m_filterableCollection", &SearchableContent::m_filterableCollection);
    t.Field("m_searchField", &SearchableContent::m_searchField);
    t.Method("ClearFilters", &SearchableContent::ClearFilters);
}

CategoryFilterControl& CategoryFilterControl::Create(const CategoryFilterControl& original, std::string category,
                                                     Transform* parent) {
    CategoryFilterControl& control = Instantiate(original, parent);
    control.m_label->text = category;
    control.m_category = std::move(category);
    control.ResetToggle();
    return control;
}

void CategoryFilterControl::Describe(Type<CategoryFilterControl>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.CategoryFilterControl").Base<Behaviour>();
    t.Field("m_label", &CategoryFilterControl::m_label);
    t.Field("m_toggleBox", &CategoryFilterControl::m_toggleBox);
    t.Field("m_onValueChange", &CategoryFilterControl::m_onValueChange);
}

// Its panel may be closed at first, and so awakes when the items are there already.
void CategoryFilter::OnAwake() {
    m_filterId = fmt::format("CategoryFilter_{}", InstanceId());
    m_filterableCollection->OnItemAdded.Add(this, &CategoryFilter::AddCategoryFromItem);
    for (IFilterableItem* item : m_filterableCollection->Items()) AddCategoryFromItem(*item);
}

void CategoryFilter::AddCategoryFromItem(IFilterableItem& item) {
    if (const auto* sorted = dynamic_cast<ICategoryFilterable*>(&item)) AddCategory(sorted->Category());
}

void CategoryFilter::AddCategory(std::string category) {
    const auto standsFor = [&](const auto& control) { return EqualsIgnoringCase(control->Category(), category); };
    if (category.empty() || std::ranges::any_of(m_controls, standsFor)) return;

    auto& control = CategoryFilterControl::Create(*m_controlTemplate, std::move(category), m_controlParent.Get());
    control.m_onValueChange.Add(this, &CategoryFilter::SetCategoryHidden);
    control.GetObject().SetActive(true);
    m_controls.push_back(&control);
}

void CategoryFilter::SetCategoryHidden(const std::string& category, bool hidden) {
    for (IFilterableItem* item : m_filterableCollection->Items())
        if (const auto* sorted = dynamic_cast<ICategoryFilterable*>(item);
            sorted && EqualsIgnoringCase(sorted->Category(), category))
            item->SetHiddenByFilter(m_filterId, hidden);
    m_filterableCollection->NotifyFiltersChanged();
}

void CategoryFilter::ClearFilters() {
    for (const auto& control : m_controls) control->ResetToggle();
    for (IFilterableItem* item : m_filterableCollection->Items()) item->SetHiddenByFilter(m_filterId, false);
    m_filterableCollection->NotifyFiltersChanged();
}

void CategoryFilter::ToggleActive() { GetObject().SetActive(!GetObject().ActiveSelf()); }

void CategoryFilter::Describe(Type<CategoryFilter>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.CategoryFilter").Base<Behaviour>();
    t.Field("m_filterableCollection", &CategoryFilter::m_filterableCollection);
    t.Field("m_controlTemplate", &CategoryFilter::m_controlTemplate);
    t.Field("m_controlParent", &CategoryFilter::m_controlParent);
    t.Method("ClearFilters", &CategoryFilter::ClearFilters);
    t.Method("ToggleActive", &CategoryFilter::ToggleActive);
}

}  // namespace VYRGames::RuntimeEditor::Filtering
