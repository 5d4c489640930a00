#pragma once

#include "game/framework/ui/dialogs/popup_dialog_base.h"

namespace game {

// Asks for a text. Its enter button, and Return, work only while the validator agrees.
class TextInputDialog : public PopupDialogBase {
public:
    using Validator = std::function<bool(const std::string&)>;
    using Sanitizer = std::function<std::string(std::string)>;
    using Entered = std::function<void(std::string)>;

    static constexpr const char* kDefaultAssetPath = "UI/TextInputDialog";

    static TextInputDialog* CreateTextInputDialog(Validator, LanguageKey message, LanguageKey cancelKey,
                                                  LanguageKey enterKey, LanguageKey placeholder, Callback cancelled, Entered,
                                                  AssetKey = {});

    void SetInputText(std::string);
    void SetSanitizer(Sanitizer);  // rewrites the text after each change, and refuses letters of which it leaves nothing
    void SetInputFont(engine::Ref<engine::ui::Font>);
    void SetInputValidity(bool valid) { EnableButton("enter", valid); }  // until the text changes
    void PasteFromClipboard();
    void HideInput() { password_ = true; }  // dots in place of letters; right after creation

    // Whether they are there.
    bool CancelButtonEnabled() { return IsButtonShown("cancel"); }
    void SetCancelButtonEnabled(bool shown) { ShowButton("cancel", shown); }
    bool EnterButtonEnabled() { return IsButtonShown("enter"); }
    void SetEnterButtonEnabled(bool shown) { ShowButton("enter", shown); }
    bool PasteButtonEnabled() const { return showsPaste_; }
    void SetPasteButtonEnabled(bool);

    static void Describe(engine::Type<TextInputDialog>&);

private:
    bool WireUI(doc::Element& root) override;
    void Refresh(doc::Element& root) override;
    doc::Ptr<doc::Element> FirstFocus() override { return Root()->Find("input"); }
    char32_t Admit(char32_t letter) const;

    std::string text_;
    LanguageKey placeholderText_;
    Validator validator_;
    Sanitizer sanitizer_;
    engine::Ref<engine::ui::Font> font_;
    bool showsPaste_ = false, password_ = false;
};

}  // namespace game
