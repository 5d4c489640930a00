#pragma once

#include "game/editor/filtering/filterable_collection.h"
#include "game/editor/inspector/controls/popup_control.h"
#include "game/editor/inspector/presets/preset_display.h"

namespace engine::ui {
class Font;
}  // namespace engine::ui

namespace game {

// One option in a picker.
class PresetOptionButton final : public FilterStateHelper, public ISearchFilterable {
public:
    engine::Ref<canvas::Label> nameText;
    engine::Ref<canvas::Image> previewImage;
    engine::Ref<canvas::Label> fontSample;  // takes the picture's place where one chooses a font
    engine::Ref<engine::SceneObject> selectedIndicator;

    PresetOptionButton();

    void Bind(const IPresetOption&);
    void LoadPicture(const PresetPropertyOptions& from) { picture_.ShowOption(from, option_); }
    void ShowFont(engine::ui::Font*);
    bool IsLoading() const { return picture_.Loading(); }
    const std::string& Key() const { return option_.key; }
    void Select(bool selected) { selectedIndicator->SetActive(selected); }

    std::string SearchableName() const override;

    void OnDestroy() override { picture_.Clear(); }
    static void Describe(engine::Type<PresetOptionButton>&);

private:
    IPresetOption option_;
    PresetPicture picture_;
};

// Shows lists of options, one at a time, and can be searched. Long lists and pictures that have to be fetched come bit by bit.
// The template of a row names its own; others take RuntimeEditor/Inspector/ListOptionPopupMenu.
class PresetOptionPopup final : public InspectorPopup {
public:
    engine::Ref<canvas::RectTransform> content;
    engine::Ref<PresetOptionButton> original;
    engine::Ref<FilterableCollection> filterableCollection;
    engine::Ref<engine::Transform> tabBarRoot;  // shown for two lists or more
    engine::Ref<canvas::Toggle> tabTemplate;

    engine::Event<const std::string&> onSelection;  // raised for each pick, unless the list handles its picks itself
    engine::Event<> onPostSelection;                // raised after each selection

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

    PresetTabs tabs_;
    engine::Ref<PresetPropertyOptions> activeTab_;
    std::vector<engine::Ref<PresetOptionButton>> buttons_;
    engine::Routine filling_;
    std::string selectedKey_;
    bool scrollToSelectedWhenAvailable_ = false;
};
using TabbedPresetOptionPopup = PresetOptionPopup;

// Shows the pictures of options in this image. An option without a picture hides the image.
PresetPicture::Shower ShowerFor(const engine::Ref<canvas::Image>& field);

}  // namespace game
