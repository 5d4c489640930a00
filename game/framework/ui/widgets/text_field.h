#pragma once

#include <string>

#include "engine/input/input.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// The text field of the game's canvases. Return ends the edit only when it is released, so that nothing else reacts to the
// same press.
class AdvancedTextField : public canvas::InputField {
public:
    engine::WiredEvent<> onClick;
    engine::WiredEvent<std::string> onInputFieldSelected, onInputFieldDeselected;
    engine::WiredEvent<std::string> onSubmitText;  // raised when Return goes down

    bool IsSelected() const { return selected_; }

    Selectable* Find(canvas::Direction) override;
    void OnSelect(canvas::EventData&) override;
    void OnDeselect(canvas::EventData&) override;
    void OnSubmit(canvas::EventData&) override;
    void OnPointerClick(canvas::PointerEvent&) override;
    void OnUpdateSelected(canvas::EventData&) override;
    void OnUpdate() override;

    static void Describe(engine::Type<AdvancedTextField>&);

private:
    bool TakeKey(const engine::KeyEvent&);  // whether the field has used the key
    void ShowPlaceholder(bool);

    engine::Key ending_{};  // the key that went down during this edit, and may end it
    int64_t activatedFrame_ = -1;
    bool selected_ = false;
};

// Filters the letters that the player types into the field on its object, after the field's previous filter.
class InputValidator : public engine::Behaviour {
public:
    virtual char32_t Validate(std::string_view text, int at, char32_t letter) { return letter; }  // 0 refuses it

    void OnAwake() override;
    static void Describe(engine::Type<InputValidator>&);
};

class HexInputValidator final : public InputValidator {
public:
    bool lowercaseHex = false;

    char32_t Validate(std::string_view text, int at, char32_t letter) override;

    static void Describe(engine::Type<HexInputValidator>&);
};

}  // namespace game
