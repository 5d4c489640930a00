#pragma once

#include <string>
#include <vector>

#include "game/framework/ui/lists/virtual_selectables.h"
#include "game/framework/ui/screen_owner.h"
#include "game/framework/ui/widgets/button_extended.h"
#include "game/framework/ui/widgets/text_field.h"

// An on-screen keyboard for players with a pad. The code that opens it decides what a click does.
namespace game {

enum class KeyboardMode { Alphanumeric, Symbol, Arabic };

class OnScreenKeyboardKey final : public ButtonExtended {
public:
    std::string alphaModeCharacter, symModeCharacter;
    std::string arabicCharacter, arabicCapsCharacter;  // empty: as alphaModeCharacter, as arabicCharacter

    void ChangeKeyMode(KeyboardMode, bool caps);
    char32_t GetCharacter() const;  // throws FormatError unless its text is one letter

    static void Describe(engine::Type<OnScreenKeyboardKey>&);

private:
    const std::string& Sign() const;

    KeyboardMode mode_ = KeyboardMode::Alphanumeric;
    bool caps_ = false;
};

// Shows what has been typed.
class OnScreenKeyboardTextField final : public AdvancedTextField {
public:
    void Move(int newPos);
    void MoveLeft() { Move(edit.Caret() - 1); }
    void MoveRight() { Move(edit.Caret() + 1); }
    void MoveToEnd();
    void Mirror(const engine::ui::TextEdit&);  // shows the text of the field that is being written, in one line
    bool CanInsertCharacter(std::string_view text, int pos, char32_t ch) const;

    void OnEnable() override;
    static void Describe(engine::Type<OnScreenKeyboardTextField>&);
};

class OnScreenKeyboardUI final : public UI {
public:
    engine::Ref<canvas::Button> capsLock, backSpace, enter, symbols, left, right;
    engine::Ref<OnScreenKeyboardTextField> previewField;
    engine::Ref<VirtualSelectableKeyboardGrid> controllerGroup;
    std::vector<engine::Ref<OnScreenKeyboardKey>> keys;  // empty: all keys below this object
    engine::Ref<AdvancedTextField> focus;                // the field that is typed into

    bool CapsEnabled() const { return capsEnabled_; }
    void SetCaps(bool);
    void SetKeyboardMode(KeyboardMode);
    void FocusNext() { FocusNeighbour(canvas::Direction::Right, canvas::Direction::Down); }
    void FocusPrevious() { FocusNeighbour(canvas::Direction::Left, canvas::Direction::Up); }

    void OnAwake() override;
    static void Describe(engine::Type<OnScreenKeyboardUI>&);

private:
    void FocusNeighbour(canvas::Direction first, canvas::Direction second);

    KeyboardMode mode_ = KeyboardMode::Alphanumeric;
    bool capsEnabled_ = false;
};

class OnScreenKeyboardMenu : public ScreenMenu<OnScreenKeyboardUI> {
public:
    using KeyboardMode = game::KeyboardMode;

protected:
    using ScreenMenu::ScreenMenu;
};

}  // namespace game
