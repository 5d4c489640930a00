#include "game/framework/ui/dialogs/text_input_dialog.h"

#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/font.h"
#include "engine/ui/units.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

TextInputDialog* TextInputDialog::CreateTextInputDialog(Validator validator, LanguageKey message, LanguageKey cancelKey,
                                                        LanguageKey enterKey, LanguageKey placeholder, Callback cancelled,
                                                        Entered entered, AssetKey key) {
    if (!validator) throw NullArgument("validator");
    auto* popup = CreateDialog<TextInputDialog>(key.Valid() ? key : kDefaultAssetPath);
    if (!popup) return nullptr;
    popup->validator_ = std::move(validator);
    popup->placeholderText_ = std::move(placeholder);
    popup->SetMessage(message);
    popup->SetText("paste", {"menu_paste", "Paste"});
    popup->AddButton("cancel", Or(cancelKey, CommonKeys::Cancel), std::move(cancelled), Role::Back);
    const auto enter = [popup, entered = std::move(entered)] {
        if (entered) entered(popup->text_);
    };
    popup->AddButton("enter", Or(enterKey, CommonKeys::Done), enter, Role::Primary);
    popup->SetInputText({});
    return popup;
}

void TextInputDialog::SetInputText(std::string text) {
    text_ = sanitizer_ ? sanitizer_(std::move(text)) : std::move(text);
    SetInputValidity(validator_(text_));
    RefreshIfWired();
}
void TextInputDialog::PasteFromClipboard() {
    if (std::string text = Screen::Clipboard(); !text.empty()) SetInputText(std::move(text));
}

void TextInputDialog::SetSanitizer(Sanitizer sanitizer) {
    sanitizer_ = std::move(sanitizer);
    RefreshIfWired();
}
char32_t TextInputDialog::Admit(char32_t letter) const {
    std::string alone;
    ui::Append(alone, letter);
    return sanitizer_ && sanitizer_(alone).empty() ? 0 : letter;
}

void TextInputDialog::SetInputFont(Ref<ui::Font> font) {
    font_ = font;
    RefreshIfWired();
}
void TextInputDialog::SetPasteButtonEnabled(bool shown) {
    showsPaste_ = shown;
    RefreshIfWired();
}

bool TextInputDialog::WireUI(doc::Element& root) {
    const auto field = root.Find<doc::TextField>("input");
    if (!field) return false;
    field->password = password_;
    field->edit.validate = [this](std::string_view, int, char32_t letter) { return Admit(letter); };
    TrackUnwire([field] { field->edit.validate = nullptr; });
    WireValueChanged<std::string>(field, [this](doc::Changed<std::string>& e) { SetInputText(e.now); });
    WireCallback<doc::Submit>(field, [this, field = field.get()](doc::Submit&) {
        if (!field->edit.multiline) Press("enter");
    });
    WireClick(root.Find<doc::Button>("paste"), [this] { PasteFromClipboard(); });
    return PopupDialogBase::WireUI(root);
}

void TextInputDialog::Refresh(doc::Element& root) {
    PopupDialogBase::Refresh(root);
    const auto field = root.Find<doc::TextField>("input");
    if (placeholderText_ != LanguageKey::None) field->placeholder = Language::GetTranslation(placeholderText_);
    if (sanitizer_) field->edit.multiline = false;
    if (font_) field->Inline().FontFace(font_);
    if (field->Value() != text_) field->SetQuietly(text_);
    if (const auto paste = root.Find("paste")) paste->Class("hidden", !showsPaste_);
}

void TextInputDialog::Describe(Type<TextInputDialog>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.TextInputDialog").Base<PopupDialogBase>();
}

}  // namespace game
