#pragma once

#include "game/editor/filtering/filterable_collection.h"
#include "game/editor/inspector/controls/popup_control.h"
#include "game/editor/inspector/presets/preset_display.h"

namespace VYRGames::RuntimeEditor::Inspector {

// One option in a picker.
class PresetOptionButton final : public engine::Behaviour,
                                 public Filtering::FilterState,
                                 public Filtering::ISearchFilterable {
public:
    engine::Ref<canvas::Label> m_nameText;
    engine::Ref<canvas::Image> m_previewImage;
    engine::Ref<engine::SceneObject> m_selectedIndicator;

    PresetOptionButton();

    void Bind(const IPresetOption&);
    void LoadPicture(const PresetPropertyOptions& from) { picture_.ShowOption(from, option_); }
    bool IsLoading() const { return picture_.Loading(); }
    const std::string& Key() const { return option_.Key; }
    void Select(bool selected) { m_selectedIndicator->SetActive(selected); }

    std::string SearchableName() const override;

    void OnDestroy() override { picture_.Clear(); }
    static void Describe(engine::Type<PresetOptionButton>&);

private:
    void UpdateVisibility() override { GetObject().SetActive(!IsHiddenByAnyFilter()); }

    IPresetOption option_;
    PresetPicture picture_;
};

// Shows lists of options, one at a time, and can be searched. Long lists and pictures that have to be fetched come bit by bit.
// The template of a row names its own; others take RuntimeEditor/Inspector/ListOptionPopupMenu.
class PresetOptionPopup final : public InspectorPopup {
public:
    engine::Ref<canvas::RectTransform> m_content;
    engine::Ref<PresetOptionButton> m_template;
    engine::Ref<Filtering::FilterableCollection> m_filterableCollection;
    engine::Ref<engine::Transform> m_tabBarRoot;  // shown for two lists or more
    engine::Ref<canvas::Toggle> m_tabTemplate;

    engine::Event<const std::string&> OnSelection;  // unless the list takes its picks itself
    engine::Event<> OnPostSelection;                // after either

    void SetupTabs(PresetTabs, int initialTab);
    void SetSelectedItem(const IPresetOption*, bool scroll = false);
    void EchoButtonClicked(std::string key);

    static void Describe(engine::Type<PresetOptionPopup>&);

private:
    void BuildTabBar(int initialTab);
    void ActivateTab(int index);
    engine::Task<> FillTab();
    engine::Task<> LoadThumbnails();
    void AddButton(const IPresetOption&);
    void ScrollToSelection();

    PresetTabs m_tabs;
    engine::Ref<PresetPropertyOptions> m_activeTab;
    std::vector<engine::Ref<PresetOptionButton>> buttons_;
    engine::Routine filling_;
    std::string _selectedKey;
    bool _scrollToSelectedWhenAvailable = false;
};
using TabbedPresetOptionPopup = PresetOptionPopup;

// Gives a canvas image the pictures of options; without one it is not drawn.
PresetPicture::Shower ShowerFor(const engine::Ref<canvas::Image>& field);

}  // namespace VYRGames::RuntimeEditor::Inspector
