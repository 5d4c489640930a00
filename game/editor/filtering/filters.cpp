#include "game/editor/filtering/filters.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {

void SearchableContent::OnAwake() {
    filterId_ = fmt::format("SearchableContent_{}", InstanceId());
    filterableCollection->onItemAdded.Add(this, &SearchableContent::OnItemAdded);
    if (searchField) searchField->changed.Add(this, &SearchableContent::OnSearchFilterChanged);
}

void SearchableContent::OnEnable() {
    if (searchField) OnSearchFilterChanged(searchField->Text());
}

void SearchableContent::OnSearchFilterChanged(const std::string& text) {
    wordCache_ = GetWords(text);
    for (IFilterableItem* item : filterableCollection->Items()) OnItemAdded(*item);
    filterableCollection->NotifyFiltersChanged();
}

void SearchableContent::OnItemAdded(IFilterableItem& item) {
    if (const auto* searchable = dynamic_cast<ISearchFilterable*>(&item))
        item.SetHiddenByFilter(filterId_, !MatchesFilter(searchable->SearchableName(), wordCache_));
}

void SearchableContent::ClearFilters() {
    OnSearchFilterChanged("");
    if (searchField) searchField->SetQuietly("");
}

void SearchableContent::Describe(Type<SearchableContent>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.SearchableContent").Base<Behaviour>();
    t.Field("m_filterableCollection", &SearchableContent::filterableCollection);
    t.Field("m_searchField", &SearchableContent::searchField);
    t.Method("ClearFilters", &SearchableContent::ClearFilters);
}

CategoryFilterControl& CategoryFilterControl::Create(const CategoryFilterControl& original, std::string category,
                                                     Transform* parent) {
    CategoryFilterControl& control = Instantiate(original, parent);
    control.label->text = Language::GetTranslation(LanguageKey("category_" + category, category));
    control.category_ = std::move(category);
    control.ResetToggle();
    return control;
}

void CategoryFilterControl::Describe(Type<CategoryFilterControl>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.CategoryFilterControl").Base<Behaviour>();
    t.Field("m_label", &CategoryFilterControl::label);
    t.Field("m_toggleBox", &CategoryFilterControl::toggleBox);
    t.Field("m_onValueChange", &CategoryFilterControl::onValueChange);
}

// Its panel may be closed at first, and so awakes when the items are there already.
void CategoryFilter::OnAwake() {
    filterId_ = fmt::format("CategoryFilter_{}", InstanceId());
    filterableCollection->onItemAdded.Add(this, &CategoryFilter::AddCategoryFromItem);
    for (IFilterableItem* item : filterableCollection->Items()) AddCategoryFromItem(*item);
}

void CategoryFilter::AddCategoryFromItem(IFilterableItem& item) {
    if (const auto* sorted = dynamic_cast<ICategoryFilterable*>(&item)) AddCategory(sorted->Category());
}

void CategoryFilter::AddCategory(std::string category) {
    const auto standsFor = [&](const auto& control) { return EqualsIgnoringCase(control->Category(), category); };
    if (category.empty() || std::ranges::any_of(controls_, standsFor)) return;

    auto& control = CategoryFilterControl::Create(*controlTemplate, std::move(category), controlParent.Get());
    control.onValueChange.Add(this, &CategoryFilter::SetCategoryHidden);
    control.GetObject().SetActive(true);
    controls_.push_back(&control);
}

void CategoryFilter::SetCategoryHidden(const std::string& category, bool hidden) {
    for (IFilterableItem* item : filterableCollection->Items())
        if (const auto* sorted = dynamic_cast<ICategoryFilterable*>(item);
            sorted && EqualsIgnoringCase(sorted->Category(), category))
            item->SetHiddenByFilter(filterId_, hidden);
    filterableCollection->NotifyFiltersChanged();
}

void CategoryFilter::ClearFilters() {
    for (const auto& control : controls_) control->ResetToggle();
    for (IFilterableItem* item : filterableCollection->Items()) item->SetHiddenByFilter(filterId_, false);
    filterableCollection->NotifyFiltersChanged();
}

void CategoryFilter::ToggleActive() { GetObject().SetActive(!GetObject().ActiveSelf()); }

void CategoryFilter::Describe(Type<CategoryFilter>& t) {
    t.Name("VYRGames.RuntimeEditor.Filtering.CategoryFilter").Base<Behaviour>();
    t.Field("m_filterableCollection", &CategoryFilter::filterableCollection);
    t.Field("m_controlTemplate", &CategoryFilter::controlTemplate);
    t.Field("m_controlParent", &CategoryFilter::controlParent);
    t.Method("ClearFilters", &CategoryFilter::ClearFilters);
    t.Method("ToggleActive", &CategoryFilter::ToggleActive);
}

}  // namespace game
