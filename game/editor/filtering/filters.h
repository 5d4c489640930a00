#pragma once

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/filtering/filterable_collection.h"

// The controls that narrow a list. Each also judges the items that join the collection later.
namespace VYRGames::RuntimeEditor::Filtering {

class SearchableContent final : public engine::Behaviour {
public:
    engine::Ref<FilterableCollection> m_filterableCollection;
    engine::Ref<engine::ui::canvas::InputField> m_searchField;

    void OnSearchFilterChanged(const std::string& text);
    void OnItemAdded(IFilterableItem&);
    void ClearFilters();  // empties the field too

    void OnAwake() override;
    void OnEnable() override;

    static void Describe(engine::Type<SearchableContent>&);

private:
    std::string m_filterId;
    std::vector<std::string> m_wordCache;
};

// The toggle of one category. Off hides it.
class CategoryFilterControl final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> m_label;
    engine::Ref<engine::ui::canvas::Toggle> m_toggleBox;
    engine::WiredEvent<std::string, bool> m_onValueChange;  // the category, and whether it is hidden

    static CategoryFilterControl& Create(const CategoryFilterControl& original, std::string category,
                                         engine::Transform* parent);

    const std::string& Category() const { return m_category; }
    void ResetToggle() { m_toggleBox->SetQuietly(true); }
    void OnValueChanged(bool on) { m_onValueChange.Raise(m_category, !on); }

    void OnAwake() override { m_toggleBox->changed.Add(this, &CategoryFilterControl::OnValueChanged); }

    static void Describe(engine::Type<CategoryFilterControl>&);

private:
    std::string m_category;
};

// Has a toggle for each category that the items name.
class CategoryFilter final : public engine::Behaviour {
public:
    engine::Ref<FilterableCollection> m_filterableCollection;
    engine::Ref<CategoryFilterControl> m_controlTemplate;
    engine::Ref<engine::Transform> m_controlParent;

    void AddCategory(std::string category);  // each once, in whatever letter case
    void AddCategoryFromItem(IFilterableItem&);
    void SetCategoryHidden(const std::string& category, bool hidden);
    void ClearFilters();
    void ToggleActive();  // of its object

    void OnAwake() override;

    static void Describe(engine::Type<CategoryFilter>&);

private:
    std::vector<engine::Ref<CategoryFilterControl>> m_controls;
    std::string m_filterId;
};

}  // namespace VYRGames::RuntimeEditor::Filtering
