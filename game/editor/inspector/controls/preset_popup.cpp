#include "game/editor/inspector/controls/preset_popup.h"
#include "game/framework/localization/language.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/instantiate.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"
#include "engine/ui/canvas/scrolling.h"
#include "engine/ui/font.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/localization/said.h"

using namespace engine;

namespace game {

constexpr int kButtonsAFrame = 10;
constexpr int RuntimeThumbnailBatchSize = 2, RuntimeThumbnailInitialBurst = 8;

PresetPicture::Shower ShowerFor(const Ref<canvas::Image>& field) {
    return [&field](Sprite* sprite) {
        if (!field) return;
        field->sprite = sprite;
        field->SetEnabled(sprite);
        const bool isGround = sprite && sprite->GetTexture() && Assets::PathOf(*sprite->GetTexture()).starts_with("Ground/");
        field->material = isGround ? Assets::Load<Material>("RuntimeEditor/Inspector/parts/opaque") : nullptr;
    };
}

PresetOptionButton::PresetOptionButton() : picture_("[PresetOptionButton] preview sprite", ShowerFor(previewImage)) {}

void PresetOptionButton::Bind(const IPresetOption& option) {
    option_ = option;
    picture_.Clear();
    SetName(option.key);
    InspectorControl::Localize(nameText.Get(), option.DisplayName());
}

void PresetOptionButton::ShowFont(ui::Font* font) {
    fontSample->style.font = font;
    fontSample->GetObject().SetActive(font);
}

std::string PresetOptionButton::SearchableName() const { return nameText->text; }

void PresetOptionPopup::SetupTabs(PresetTabs tabs, int initialTab) {
    if (tabs.empty()) return;
    tabs_ = std::move(tabs);
    initialTab = std::clamp(initialTab, 0, int(tabs_.size()) - 1);
    if (tabs_.size() > 1) BuildTabBar(initialTab);
    ActivateTab(initialTab);
}

void PresetOptionPopup::BuildTabBar(int initialTab) {
    tabBarRoot->GetObject().SetActive(true);
    for (int i = 0; i < std::ssize(tabs_); i++) {
        canvas::Toggle& toggle = Instantiate(*tabTemplate, tabBarRoot.Get());
        toggle.SetQuietly(i == initialTab);
        toggle.GetObject().SetActive(true);
        toggle.Get<canvas::Label>(Where::Below)->text = Said(tabs_[i]->Label());
        const auto show = [this, i](bool on) {
            if (on) ActivateTab(i);
        };
        toggle.changed.Add(show).Forget();
    }
}

void PresetOptionPopup::ActivateTab(int index) {
    filling_.Stop();
    filterableCollection->ClearItems();
    for (const auto& button : std::exchange(buttons_, {})) DestroyNow(&button->GetObject());
    activeTab_ = tabs_[index];
    filling_ = StartRoutine(FillTab());
}

Task<> PresetOptionPopup::FillTab() {
    try {
        co_await activeTab_->LoadAsync(Life());
    } catch (const Cancelled&) {
        co_return;
    } catch (const std::exception& failure) {
        Log::Warning(
            fmt::format("[TabbedPresetOptionPopup] Failed to load tab '{}': {}", activeTab_->Label(), failure.what()));
    }
    for (int i = 0; i < activeTab_->Count(); i++) {
        if (activeTab_->At(i).hidden) continue;
        AddButton(activeTab_->At(i));
        if (buttons_.size() % kButtonsAFrame == 0) co_await NextFrame();
    }
    co_await Frames(2);  // until the layout is done
    if (std::exchange(scrollToSelectedWhenAvailable_, false)) ScrollToSelection();
    if (activeTab_->thumbnailLoader) co_await LoadThumbnails();
}

void PresetOptionPopup::AddButton(const IPresetOption& option) {
    PresetOptionButton& button = Instantiate(*original, &content->GetTransform());
    button.GetObject().SetActive(true);
    button.Bind(option);
    button.Select(option.key == selectedKey_);
    if (const auto* const fonts = dynamic_cast<const AssetReferencePropertyOptions*>(activeTab_.Get()))
        button.ShowFont(Assets::Load<ui::Font>(fonts->TryFind(option.key)->data.reference));
    if (!activeTab_->thumbnailLoader) button.LoadPicture(*activeTab_);
    button.Get<canvas::Button>()->clicked.Add([this, key = option.key] { EchoButtonClicked(key); }).Forget();
    filterableCollection->Add(button);
    buttons_.push_back(&button);
}

Task<> PresetOptionPopup::LoadThumbnails() {
    for (int first = 0; first < std::ssize(buttons_); first += RuntimeThumbnailBatchSize) {
        const int end = std::min(first + RuntimeThumbnailBatchSize, int(buttons_.size()));
        for (int i = first; i < end; i++) buttons_[i]->LoadPicture(*activeTab_);
        for (int i = first; i < end; i++)
            while (buttons_[i]->IsLoading()) co_await NextFrame();
        co_await Frames(end >= RuntimeThumbnailInitialBurst ? 2 : 1);
    }
}

void PresetOptionPopup::SetSelectedItem(const IPresetOption* option, bool scroll) {
    selectedKey_ = option ? option->key : "";
    scrollToSelectedWhenAvailable_ |= scroll;
    for (const auto& button : buttons_) button->Select(option && button->Key() == selectedKey_);
}

void PresetOptionPopup::ScrollToSelection() {
    const auto selected = std::ranges::find(buttons_, selectedKey_, [](const auto& button) { return button->Key(); });
    auto* const view = content->Get<canvas::ScrollView>(Where::Above);
    if (selected == buttons_.end() || !view) return;
    const auto* const grid = content->Get<canvas::GridGroup>();
    const int columns = grid && grid->fixed == canvas::GridGroup::Count::Columns ? std::max(grid->count, 1) : 1;
    const int row = int(selected - buttons_.begin()) / columns, last = (int(buttons_.size()) - 1) / columns;
    view->SetPosition({0, last == 0 ? 1 : 1 - float(row) / float(last)});
    view->StopMoving();
}

void PresetOptionPopup::EchoButtonClicked(std::string key) {
    if (const auto taken = activeTab_->onItemSelected) taken(key);
    else onSelection.Raise(key);
    onPostSelection.Raise();
}

void PresetOptionButton::Describe(Type<PresetOptionButton>& t) {
    t.Name("PresetOptionButton").Base<FilterStateHelper>();
    t.Field("m_nameText", &PresetOptionButton::nameText);
    t.Field("m_previewImage", &PresetOptionButton::previewImage);
    t.Field("m_fontSample", &PresetOptionButton::fontSample);
    t.Field("m_selectedIndicator", &PresetOptionButton::selectedIndicator);
}

void PresetOptionPopup::Describe(Type<PresetOptionPopup>& t) {
    t.Name("PresetOptionPopup").Base<InspectorPopup>();
    t.Field("m_content", &PresetOptionPopup::content);
    t.Field("m_template", &PresetOptionPopup::original);
    t.Field("m_filterableCollection", &PresetOptionPopup::filterableCollection);
    t.Field("m_tabBarRoot", &PresetOptionPopup::tabBarRoot);
    t.Field("m_tabTemplate", &PresetOptionPopup::tabTemplate);
}

}  // namespace game
