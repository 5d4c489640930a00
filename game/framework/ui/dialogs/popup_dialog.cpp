#include "game/framework/ui/dialogs/popup_dialog.h"

#include <algorithm>
#include <cmath>

#include "engine/input/screen.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/painter.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

static constexpr int kHighestOrder = 32767;

static void ShowText(doc::Element& root, std::string_view name, const LanguageKey& text) {
    const auto label = root.Find<doc::Label>(name);
    label->Class("hidden", text == LanguageKey::None);
    label->Set(Language::GetTranslation(text));
}

// A tyre with lugs, seen from the side.
static void DrawWheel(ui::Painter& painter) {
    constexpr Vec2 kMiddle{48, 48};
    constexpr int kLugs = 12;
    const auto ring = [&](float radius, float width, Colour colour, float from = 0, float to = 360) {
        painter.Begin();
        painter.Arc(kMiddle, radius, from, to);
        painter.width = width;
        painter.colour = colour;
        painter.Stroke();
    };
    const Colour rubber = {0.09f, 0.07f, 0.06f}, steel = {0.55f, 0.48f, 0.41f}, amber = {1, 0.71f, 0.15f};
    for (int i = 0; i < kLugs; i++) ring(42, 9, rubber, float(i) * 30, float(i) * 30 + 17);
    ring(32, 14, rubber);
    ring(21, 6, steel);
    for (int i = 0; i < 3; i++) ring(32, 5, amber, float(i) * 120, float(i) * 120 + 50);
    ring(7, 6, amber);
}

PopupDialog& PopupDialog::Show(Popup popup) {
    auto& dialog = Spawn<PopupDialog>();
    dialog.popup = std::move(popup);
    return dialog;
}

int PopupDialog::PanelSortingOrder() const {
    if (popup.canvasSortingOrder > 0) return popup.canvasSortingOrder;
    int highest = 0;
    for (const doc::Document* document : doc::Document::All())
        if (document->settings) highest = std::max(highest, int(document->settings->order));
    for (const ui::canvas::Canvas* canvas : Find::All<ui::canvas::Canvas>()) highest = std::max(highest, canvas->order);
    return std::min(highest + 1, kHighestOrder);
}

bool PopupDialog::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    dialog->Inline().BackgroundColour(popup.background);
    dialog->Class("hidden", State() == VisualState::Hidden);
    ShowText(root, "title", popup.title);
    ShowText(root, "message", popup.message);
    root.Find<doc::Image>("picture")->Set(popup.picture, doc::Image::Fit::Crop);
    root.Find("picture")->Class("hidden", !popup.picture);
    WireItems(*root.Find("items"));
    WireInput(*root.Find("entry"));
    WireDontShowAgain(root.Find("dont-show"));
    WireButtons(*root.Find("buttons"));

    const auto wheel = root.Find("wheel");
    wheel->Class("hidden", !popup.busy);
    root.Find("plate")->Class("busy", popup.busy);
    if (popup.busy) {
        wheel->Paint(&DrawWheel);
        wheel->Every(16, [wheel = wheel.get()] { wheel->Inline().Rotate(float(std::fmod(Time::Real() * 200, 360))); });
    }
    root.After(1, [plate = root.Find("plate").get()] { plate->Class("opening", false); });  // it grows to its size
    return true;
}
void PopupDialog::OnWired() {
    const bool isHidden = State() == VisualState::Hidden;
    UXMLDialog::OnWired();
    if (isHidden) return Hide();
    if (popup.input) Root()->Find<doc::TextField>("input")->Focus();
    else if (primary) primary->Focus();
}

void PopupDialog::SetMessage(const LanguageKey& message) {
    popup.message = message;
    if (IsWired()) ShowText(*Root(), "message", message);
}

// ---- What can be pressed

void PopupDialog::WireButtons(doc::Element& row) {
    row.Class("hidden", popup.buttons.empty());
    row.Clear();
    for (std::size_t i = 0; i < popup.buttons.size(); i++) {
        const auto button = row.AddNew<doc::Button>(Language::GetTranslation(popup.buttons[i].label));
        if (popup.buttons[i].primary) {
            button->Class("primary");
            primary = button;
        }
        WireClick(button, [this, i] { Press(i); });
    }
    if (!primary && !row.Children().empty()) primary = row.Find<doc::Button>();
    if (popup.input && primary) primary->Enable(popup.input->validator(popup.input->text));
}

void PopupDialog::WireItems(doc::Element& list) {
    list.Class("hidden", popup.items.empty());
    list.Content().Clear();
    for (const ListSelectionItem& item : popup.items) {
        const auto button = list.Content().AddNew<doc::Button>(item.DisplayName);
        button->SetMarkup(false);
        WireClick(button, [this, selected = item.OnSelected] { CloseAndCall(selected); });
        if (!primary) primary = button;
    }
}

void PopupDialog::WireInput(doc::Element& entry) {
    entry.Class("hidden", !popup.input);
    if (!popup.input) return;
    const auto field = entry.Find<doc::TextField>("input");
    const auto clean = [this](std::string text) {
        return popup.input->sanitizer ? popup.input->sanitizer(std::move(text)) : text;
    };
    if (popup.input->placeholder != LanguageKey::None)
        field->placeholder = Language::GetTranslation(popup.input->placeholder);
    popup.input->text = clean(popup.input->text);
    field->SetQuietly(popup.input->text);
    WireValueChanged<std::string>(field, [this, clean, field = field.get()](doc::Changed<std::string>& e) {
        popup.input->text = clean(e.now);
        if (popup.input->text != e.now) field->SetQuietly(popup.input->text);
        if (primary) primary->Enable(popup.input->validator(popup.input->text));
    });
    WireCallback<doc::Submit>(field, [this](doc::Submit&) {
        const auto enter = std::ranges::find(popup.buttons, true, &Popup::Button::primary);
        if (enter != popup.buttons.end() && primary->Enabled()) Press(std::size_t(enter - popup.buttons.begin()));
    });
    const auto paste = entry.Find<doc::Button>("paste");
    paste->Class("hidden", !popup.input->showPasteButton);
    WireClick(paste, [field = field.get()] {
        if (std::string text = Screen::Clipboard(); !text.empty()) field->Set(std::move(text));
    });
}

void PopupDialog::WireDontShowAgain(const doc::Ptr<doc::Element>& toggle) {
    toggle->Class("hidden", !popup.dontShowAgain);
    if (!popup.dontShowAgain) return;
    const LanguageKey own = popup.dontShowAgain->ToggleKey();
    const LanguageKey label = own == LanguageKey::None ? LanguageKey("menu_dont_show_again", "Don't Show Again") : own;
    std::static_pointer_cast<doc::Toggle>(toggle)->SetCaption(Language::GetTranslation(label));
    WireValueChanged<bool>(toggle, [this](doc::Changed<bool>& e) { popup.dontShowAgain->DontShowAgain(e.now); });
}

// ---- The end

void PopupDialog::Press(std::size_t button) {
    const bool enters = popup.input && popup.buttons[button].primary;
    CloseAndCall(enters ? std::bind_front(popup.input->entered, popup.input->text) : popup.buttons[button].pressed);
}
void PopupDialog::CloseAndCall(std::function<void()> call) {
    if (IsClosing()) return;
    Close();
    if (call) call();
}
bool PopupDialog::OnBackRequested() {
    if (popup.back) CloseAndCall(popup.back);
    else if (popup.backButton >= 0) Press(std::size_t(popup.backButton));
    return IsClosing();
}
void PopupDialog::OnUnwire() {
    UXMLDialog::OnUnwire();
    if (const auto closed = std::exchange(popup.closed, nullptr)) closed();
}

void PopupDialog::Describe(Type<PopupDialog>& t) { t.Name("PopupDialog").Base<UXMLDialog>(); }

}  // namespace game
