#include "game/editor/inspector/controls/preset_popup.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/instantiate.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"
#include "engine/ui/canvas/scrolling.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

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

PresetOptionButton::PresetOptionButton() : picture_("[PresetOptionButton] preview sprite", ShowerFor(m_previewImage)) {}

void PresetOptionButton::Bind(const IPresetOption& option) {
    option_ = option;
    picture_.Clear();
    SetName(option.Key);
    InspectorControl::Localize(m_nameText.Get(), option.DisplayName());
}

std::string PresetOptionButton::SearchableName() const { return m_nameText->text; }

void PresetOptionPopup::SetupTabs(PresetTabs tabs, int initialTab) {
    if (tabs.empty()) return;
    m_tabs = std::move(tabs);
    initialTab = std::clamp(initialTab, 0, int(m_tabs.size()) - 1);
    if (m_tabs.size() > 1) BuildTabBar(initialTab);
    ActivateTab(initialTab);
}

void PresetOptionPopup::BuildTabBar(int initialTab) {
    m_tabBarRoot->GetObject().SetActive(true);
    for (int i = 0; i < std::ssize(m_tabs); i++) {
        canvas::Toggle& toggle = Instantiate(*m_tabTemplate, m_tabBarRoot.Get());
        toggle.SetQuietly(i == initialTab);
        toggle.GetObject().SetActive(true);
        toggle.Get<canvas::Label>(Where::Below)->text = m_tabs[i]->Label();
        const auto show = [this, i](bool on) {
            if (on) ActivateTab(i);
        };
        toggle.changed.Add(show).Forget();
    }
}

void PresetOptionPopup::ActivateTab(int index) {
    filling_.Stop();
    m_filterableCollection->ClearItems();
    for (const auto& button : std::exchange(buttons_, {})) DestroyNow(&button->GetObject());
    m_activeTab = m_tabs[index];
    filling_ = StartRoutine(FillTab());
}

Task<> PresetOptionPopup::FillTab() {
    try {
        co_await m_activeTab->LoadAsync(Life());
    } catch (const Cancelled&) {
        co_return;
    } catch (const std::exception& failure) {
        Log::Warning(
            fmt::format("[TabbedPresetOptionPopup] Failed to load tab '{}': {}", m_activeTab->Label(), failure.what()));
    }
    for (int i = 0; i < m_activeTab->Count(); i++) {
        if (m_activeTab->At(i).Hidden) continue;
        AddButton(m_activeTab->At(i));
        if (buttons_.size() % kButtonsAFrame == 0) co_await NextFrame();
    }
    co_await Frames(2);  // for the layout
    if (std::exchange(_scrollToSelectedWhenAvailable, false)) ScrollToSelection();
    if (m_activeTab->ThumbnailLoader) co_await LoadThumbnails();
}

void PresetOptionPopup::AddButton(const IPresetOption& option) {
    PresetOptionButton& button = Instantiate(*m_template, &m_content->GetTransform());
    button.GetObject().SetActive(true);
    button.Bind(option);
    button.Select(option.Key == _selectedKey);
    if (!m_activeTab->ThumbnailLoader) button.LoadPicture(*m_activeTab);
    button.Get<canvas::Button>()->clicked.Add([this, key = option.Key] { EchoButtonClicked(key); }).Forget();
    m_filterableCollection->Add(button);
    buttons_.push_back(&button);
}

Task<> PresetOptionPopup::LoadThumbnails() {
    for (int first = 0; first < std::ssize(buttons_); first += RuntimeThumbnailBatchSize) {
        const int end = std::min(first + RuntimeThumbnailBatchSize, int(buttons_.size()));
        for (int i = first; i < end; i++) buttons_[i]->LoadPicture(*m_activeTab);
        for (int i = first; i < end; i++)
            while (buttons_[i]->IsLoading()) co_await NextFrame();
        co_await Frames(end >= RuntimeThumbnailInitialBurst ? 2 : 1);
    }
}

void PresetOptionPopup::SetSelectedItem(const IPresetOption* option, bool scroll) {
    _selectedKey = option ? option->Key : "";
    _scrollToSelectedWhenAvailable |= scroll;
    for (const auto& button : buttons_) button->Select(option && button->Key() == _selectedKey);
}

void PresetOptionPopup::ScrollToSelection() {
    const auto selected = std::ranges::find(buttons_, _selectedKey, [](const auto& button) { return button->Key(); });
    auto* const view = m_content->Get<canvas::ScrollView>(Where::Above);
    if (selected == buttons_.end() || !view) return;
    const auto* const grid = m_content->Get<canvas::GridGroup>();
    const int columns = grid && grid->fixed == canvas::GridGroup::Count::Columns ? std::max(grid->count, 1) : 1;
    const int row = int(selected - buttons_.begin()) / columns, last = (int(buttons_.size()) - 1) / columns;
    view->SetPosition({0, last == 0 ? 1 : 1 - float(row) / float(last)});
    view->StopMoving();
}

void PresetOptionPopup::EchoButtonClicked(std::string key) {
    if (const auto taken = m_activeTab->OnItemSelected) taken(key);
    else OnSelection.Raise(key);
    OnPostSelection.Raise();
}

void PresetOptionButton::Describe(Type<PresetOptionButton>& t) {
    t.Name("PresetOptionButton").Base<Behaviour>();
    t.Field("m_nameText", &PresetOptionButton::m_nameText);
    t.Field("m_previewImage", &PresetOptionButton::m_previewImage);
    t.Field("m_selectedIndicator", &PresetOptionButton::m_selectedIndicator);
}

void PresetOptionPopup::Describe(Type<PresetOptionPopup>& t) {
    t.Name("PresetOptionPopup").Base<InspectorPopup>();
    t.Field("m_content", &PresetOptionPopup::m_content);
    t.Field("m_template", &PresetOptionPopup::m_template);
    t.Field("m_filterableCollection", &PresetOptionPopup::m_filterableCollection);
    t.Field("m_tabBarRoot", &PresetOptionPopup::m_tabBarRoot);
    t.Field("m_tabTemplate", &PresetOptionPopup::m_tabTemplate);
}

}  // namespace VYRGames::RuntimeEditor::Inspector
