#include "game/framework/ui/dialogs/popup_dialog.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/input/screen.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/painter.h"
#include "engine/ui/units.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/input/ui_event_utilities.h"
#include "game/framework/ui/main_thread.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/menu_sounds.h"
#include "game/framework/ui/panel_order.h"

using namespace engine;

namespace game {

const LanguageKey CommonKeys::Ok("menu_ok", "OK"), CommonKeys::Cancel("menu_cancel", "Cancel"),
    CommonKeys::Confirm("menu_confirm", "Yes"), CommonKeys::Yes("menu_yes", "Yes"), CommonKeys::No("menu_no", "No"),
    CommonKeys::Done("menu_done", "Done"), CommonKeys::Close("menu_close", "Close");

namespace {

constexpr double kExitSeconds = 0.1;  // as in PopupDialog.uss

// A tyre with lugs, seen from the side.
void DrawWheel(ui::Painter& painter) {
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
void Spin(doc::Element& wheel) {
    wheel.Paint(&DrawWheel);
    wheel.Every(16, [&wheel] { wheel.Inline().Rotate(float(std::fmod(Time::Real() * 200, 360))); });
}

Task<> DestroyAfter(Awaited lifetime, Ref<PopupDialog> popup, Promise<> over) {
    try {
        co_await lifetime;
    } catch (const std::exception&) {  // reported by the code that has started the task
    }
    over.TrySet();
    if (popup) popup->Destroy();
}

// Focuses the input or the main button, so that Return answers without the mouse. While something loads, it answers nothing: a
// spinner comes unasked, and a Return that is meant for what it covers, such as the end of a line of chat, would press LEAVE.
void FocusFirst(doc::Element& root, const Popup& shown) {
    if (shown.busy) return;
    doc::Ptr<doc::Element> first = shown.input ? root.Find("input") : root.Find<doc::Button>({}, "primary");
    if (!first && !shown.items.empty()) first = root.Find("items")->Find<doc::Button>();
    if (!first && !shown.buttons.empty()) first = root.Find(shown.buttons.front().name);
    if (first) first->Focus();
    // Typing replaces the old text, such as a mistyped code.
    if (const auto field = root.Find<doc::TextField>("input"); field && !field->edit.multiline) field->edit.SelectAll();
}

void ShowIf(bool used, const doc::Ptr<doc::Element>& element) {
    if (element) element->Class("hidden", !used);
}

}  // namespace

// ---- Opening the popup

PopupDialog* PopupDialog::Show(Popup popup) {
    const List<std::string> paths = Addresses::Locate(popup.document.Valid() ? popup.document.key : "UI/PopupDialog");
    doc::Markup* const markup = paths.empty() ? nullptr : Assets::Load<doc::Markup>(paths[0]);
    if (!markup) return nullptr;
    for (int index = 0; Popup::Button & button : popup.buttons) {
        if (button.name.empty()) button.name = "button" + std::to_string(index);
        index++;
    }
    auto& dialog = SceneObject::Create("PopupDialog").Add<PopupDialog>();
    dialog.markup_ = markup;
    dialog.shown_ = std::move(popup);
    Popup& shown = dialog.shown_;
    if (shown.input) dialog.SetInputText(std::move(shown.input->text));
    if (shown.keepAcrossSceneLoads) dialog.GetObject().KeepAcrossLoads();
    dialog.OnDialogClosed(std::move(shown.closed));
    UI::onCreateUiHook.Raise(dialog);
    if (shown.lifetime) {
        const Promise<> over;
        UIEventUtilities::DisableUntilTaskCompletes(over);
        DestroyAfter(*std::exchange(shown.lifetime, std::nullopt), &dialog, over).Forget();
    }
    if (shown.token.Requested()) dialog.Destroy();
    return &dialog;
}
void PopupDialog::ConfigureDocument(doc::Document& document) { document.markup = markup_; }

std::span<const PadHint> PopupDialog::PadHints() const {
    return shown_.buttons.empty() && shown_.items.empty() ? std::span<const PadHint>() : UXMLDialog::PadHints();
}

int PopupDialog::PanelSortingOrder() const {
    constexpr int kAboveScreens = 201;  // also above screens that open while the dialog is being read
    return shown_.sortingOrder.value_or(PanelOrder::AboveDialogs(kAboveScreens));
}

// ---- The popup's elements

bool PopupDialog::WireUI(doc::Element& root) {
    if (const auto row = root.Find("buttons")) {
        row->Clear();
        for (const Popup::Button& button : shown_.buttons) {
            const auto element = row->AddNew<doc::Button>();
            element->SetName(button.name);
            element->Class("primary", button.primary && !shown_.busy);
            WireClick(element, [this, name = button.name] { Press(name); });
        }
    } else {
        shown_.backButton = -1;  // only the code that opened it can close it
    }
    ShowIf(!shown_.buttons.empty(), root.Find("buttons"));
    if (const auto image = root.Find<doc::Image>("picture")) image->Set(shown_.picture, doc::Image::Fit::Crop);
    ShowIf(bool(shown_.picture), root.Find("picture"));
    if (const auto plate = root.Find("plate")) plate->Class("busy", shown_.busy);
    if (const auto wheel = root.Find("wheel"); wheel && shown_.busy) Spin(*wheel);
    ShowIf(shown_.busy, root.Find("wheel"));
    if (const auto list = root.Find("items")) WireItems(*list);
    if (shown_.input) WireInput(root);  // whoever types keeps the keys, wherever the mouse goes
    else FocusFollowsMouse(root);
    ShowIf(shown_.input.has_value(), root.Find("entry"));
    if (shown_.dontShowAgain)
        WireValueChanged<bool>(root.Find("dont-show"),
                               [this](doc::Changed<bool>& e) { shown_.dontShowAgain->DontShowAgain(e.now); });
    ShowIf(bool(shown_.dontShowAgain), root.Find("dont-show"));
    Refresh(root);
    TrackUnwire([following = std::make_shared<Subscription>(
                     Language::OnLanguageChanged.Add([this](LanguageId) { RefreshIfWired(); }))] { following->End(); });
    return true;
}

void PopupDialog::WireItems(doc::Element& list) {
    list.Class("hidden", shown_.items.empty());
    list.Content().Clear();
    for (const ListSelectionItem& item : shown_.items) {
        const auto button = list.Content().AddNew<doc::Button>(item.displayName);
        button->SetMarkup(false);
        if (!item.description.empty()) {
            button->Class("item--described");
            const auto text = button->AddNew<doc::Label>(item.description);
            text->SetMarkup(false);
            text->picks = false;
            text->Class("item__description");
        }
        if (!item.picture.empty()) {
            button->Class("item--pictured");
            const auto picture = button->AddNew();
            picture->picks = false;
            picture->Class("item__picture");
            picture->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>(item.picture)));
        }
        WireClick(button, [this, selected = item.onSelected] { CloseAndCall(selected); });
    }
}

void PopupDialog::WireInput(doc::Element& root) {
    const auto field = root.Find<doc::TextField>("input");
    if (!field) return;
    field->password = shown_.input->password;
    if (shown_.input->sanitizer) field->edit.multiline = false;
    field->edit.validate = [this](std::string_view text, int, char32_t letter) {
        std::string longer(text);
        ui::Append(longer, letter);
        const auto& sanitizer = shown_.input->sanitizer;
        return sanitizer && sanitizer(longer).size() <= sanitizer(std::string(text)).size() ? 0 : letter;
    };
    TrackUnwire([field] { field->edit.validate = nullptr; });
    WireValueChanged<std::string>(field, [this](doc::Changed<std::string>& e) { SetInputText(e.now); });
    WireCallback<doc::Submit>(field, [this, field = field.get()](doc::Submit&) {
        const auto primary = std::ranges::find(shown_.buttons, true, &Popup::Button::primary);
        if (!field->edit.multiline && primary != shown_.buttons.end()) Press(primary->name);
    });
    WireClick(root.Find<doc::Button>("paste"), [this, field = field.get()] {
        if (std::string text = Screen::Clipboard(); !text.empty()) SetInputText(std::move(text));
        field->Focus();  // so that Return confirms the input
    });
    ShowIf(shown_.input->showPasteButton, root.Find("paste"));
}

void PopupDialog::OnWired() {
    if (animState_ == AnimationState::Closing) return;  // the dialog was closed before it appeared
    const bool isHidden = State() == VisualState::Hidden;
    animState_ = AnimationState::Open;
    UXMLDialog::OnWired();
    Root()->After(1, [cover = DialogRoot().get()] { cover->Class(DialogsCfg::PopupEnterAnimationName(), false); });
    if (isHidden) return Hide();
    FocusFirst(*Root(), shown_);
    if (const auto field = Root()->Find<doc::TextField>("input"); field && shown_.input && !field->edit.multiline)
        field->edit.SelectAll();  // what one types takes the old text's place
}

void PopupDialog::Refresh(doc::Element& root) {
    const auto cover = root.Find("dialog");
    cover->Class("from-right", Language::Current().isRightToLeft);
    if (shown_.background) cover->Inline().BackgroundColour(*shown_.background);
    const auto write = [&](std::string_view element, const LanguageKey& text) {
        const auto label = root.Find<doc::Text>(element);
        if (label) label->Set(text == LanguageKey::None ? "" : Language::GetTranslation(text));
        return label;
    };
    for (const auto& [element, text] : {std::pair("title", &shown_.title), std::pair("message", &shown_.message)})
        if (const auto label = write(element, *text)) label->Class("hidden", label->Get().empty());
    for (const Popup::Button& button : shown_.buttons)
        if (const auto element = write(button.name, button.label)) element->Enable(IsUsable(button));
    if (const auto field = root.Find<doc::TextField>("input"); field && shown_.input) {
        write("paste", {"menu_paste", "Paste"});
        if (shown_.input->placeholder != LanguageKey::None)
            field->placeholder = Language::GetTranslation(shown_.input->placeholder);
        if (field->Value() != shown_.input->text) field->SetQuietly(shown_.input->text);
    }
    if (const auto toggle = root.Find<doc::Toggle>("dont-show"); toggle && shown_.dontShowAgain)
        toggle->SetCaption(
            Language::GetTranslation(Or(shown_.dontShowAgain->ToggleKey(), {"menu_dont_show_again", "Don't Show Again"})));
}
void PopupDialog::RefreshIfWired() {
    if (IsWired()) Refresh(*Root());
}

void PopupDialog::SetMessage(const LanguageKey& message) {
    if (message == LanguageKey::None) return;
    OnMainThread(*this, "UI.LocalizeOnMainThread", [this, message] {
        shown_.message = message;
        RefreshIfWired();
    });
}
void PopupDialog::SetInputText(std::string text) {
    PopupInput& input = *shown_.input;
    input.text = input.sanitizer ? input.sanitizer(std::move(text)) : std::move(text);
    RefreshIfWired();
}
void PopupDialog::SetActive(bool active) {
    OnMainThread(*this, "UI.SetActive", [this, active] { active ? Show() : Hide(); });
}

// ---- Answers

bool PopupDialog::IsUsable(const Popup::Button& button) const {
    if (!button.available) return false;
    return !button.primary || !shown_.input || !shown_.input->validator || shown_.input->validator(shown_.input->text);
}
Popup::Button& PopupDialog::ButtonOf(std::string_view name) {
    const auto found = std::ranges::find(shown_.buttons, name, &Popup::Button::name);
    if (found == shown_.buttons.end()) throw ArgumentError("The popup has no such button.", std::string(name));
    return *found;
}
void PopupDialog::SetButtonAvailable(std::string_view name, bool available) {
    ButtonOf(name).available = available;
    RefreshIfWired();
}
void PopupDialog::Press(std::string_view name) {
    const Popup::Button& button = ButtonOf(name);
    if (!IsUsable(button)) return;
    MenuSounds::OnTap.Raise();
    CloseAndCall([entered = button.primary && shown_.input ? shown_.input->entered : nullptr,
                  text = shown_.input ? shown_.input->text : "", pressed = button.pressed] {
        if (entered) entered(text);
        if (pressed) pressed();
    });
}
void PopupDialog::CloseAndCall(Callback call) {
    if (animState_ != AnimationState::Open) return;
    CloseDialog();
    if (call) call();
}
bool PopupDialog::OnBackRequested() {
    if (shown_.back) CloseAndCall(shown_.back);
    else if (shown_.backButton >= 0) Press(shown_.buttons[std::size_t(shown_.backButton)].name);
    return shown_.back || shown_.backButton >= 0;
}

// ---- Closing the popup

void PopupDialog::CloseDialog() {
    OnMainThread(*this, "PopupDialog.CloseDialog", [this] {
        if (animState_ >= AnimationState::Closing) return;
        animState_ = AnimationState::Closing;
        CloseAsync().Forget();
    });
}
// What lies beneath has pointers and keys again at once.
Task<> PopupDialog::HideAsync() {
    if (!IsWired() || State() == VisualState::Hidden) co_return;
    ReleaseKeys();
    for (const auto& element : Root()->FindAll()) element->picks = false;
    DialogRoot()->Inline().BackgroundColour(Colour());
    DialogRoot()->Class(DialogsCfg::PopupExitAnimationName());
    co_await RealSeconds(kExitSeconds);
}
void PopupDialog::Destroy() {
    OnMainThread(*this, "UI.Destroy", [this] {
        animState_ = std::max(animState_, AnimationState::Closing);
        engine::Destroy(&GetObject());
    });
}

void PopupDialog::OnUpdate() {
    if (shown_.token.Requested()) return Destroy();
    const bool isInFront = animState_ == AnimationState::Open && IsWired() && TopModal() == this;
    if (isInFront && !Root()->OnPanel()->Focused()) FocusFirst(*Root(), shown_);  // a click beside the buttons took it away
    UXMLDialog::OnUpdate();
}

void PopupDialog::OnUnwire() {
    UXMLDialog::OnUnwire();
    animState_ = AnimationState::Closed;
    onDialogClosed_.Raise();
}

void PopupDialog::Describe(Type<PopupDialog>& t) { t.Name("PopupDialog").Base<UXMLDialog>(); }

}  // namespace game
