#pragma once

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/filtering/filterable_collection.h"

// The controls that narrow a list. The search also judges items that join the collection later.
namespace game {

class SearchableContent final : public engine::Behaviour {
public:
    engine::Ref<FilterableCollection> filterableCollection;
    engine::Ref<engine::ui::canvas::InputField> searchField;

    void OnSearchFilterChanged(const std::string& text);
    void OnItemAdded(IFilterableItem&);
    void ClearFilters();  // empties the field too

    void OnAwake() override;
    void OnEnable() override;

    static void Describe(engine::Type<SearchableContent>&);

private:
    std::string filterId_;
    std::vector<std::string> wordCache_;
};

// The toggle for one category. Switching it off hides the category.
class CategoryFilterControl final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> label;
    engine::Ref<engine::ui::canvas::Toggle> toggleBox;
    engine::WiredEvent<std::string, bool> onValueChange;  // the category, and whether it is hidden

    static CategoryFilterControl& Create(const CategoryFilterControl& original, std::string category,
                                         engine::Transform* parent);

    const std::string& Category() const { return category_; }
    void ResetToggle() { toggleBox->SetQuietly(true); }
    void OnValueChanged(bool on) { onValueChange.Raise(category_, !on); }

    void OnAwake() override { toggleBox->changed.Add(this, &CategoryFilterControl::OnValueChanged); }

    static void Describe(engine::Type<CategoryFilterControl>&);

private:
    std::string category_;
};

// Has a toggle for each category that the items name.
class CategoryFilter final : public engine::Behaviour {
public:
    engine::Ref<FilterableCollection> filterableCollection;
    engine::Ref<CategoryFilterControl> controlTemplate;
    engine::Ref<engine::Transform> controlParent;

    void AddCategory(std::string category);  // ignores categories that exist already, in any letter case
    void AddCategoryFromItem(IFilterableItem&);
    void SetCategoryHidden(const std::string& category, bool hidden);
    void ClearFilters();
    void ToggleActive();  // switches the object on or off

    void OnAwake() override;

    static void Describe(engine::Type<CategoryFilter>&);

private:
    std::vector<engine::Ref<CategoryFilterControl>> controls_;
    std::string filterId_;
};

}  // namespace game
