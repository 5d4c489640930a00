#include "game/framework/ui/widgets/text_field.h"

#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/widgets/button_extended.h"

using namespace engine;

namespace game {

canvas::Selectable* AdvancedTextField::Find(canvas::Direction direction) { return FindUnblocked(*this, direction); }

// ---- Start and end of an edit

void AdvancedTextField::ShowPlaceholder(bool shown) {
    if (placeholder) placeholder->GetObject().SetActive(shown);
}
void AdvancedTextField::OnSelect(canvas::EventData& data) {
    InputField::OnSelect(data);
    activatedFrame_ = Time::Frame();
    ShowPlaceholder(false);
    selected_ = true;
    onInputFieldSelected.Raise(Text());
}
void AdvancedTextField::OnDeselect(canvas::EventData& data) {
    InputField::OnDeselect(data);
    ending_ = Key::None;
    ShowPlaceholder(true);
    selected_ = false;
    onInputFieldDeselected.Raise(Text());
}
void AdvancedTextField::OnSubmit(canvas::EventData& data) {
    InputField::OnSubmit(data);
    activatedFrame_ = Time::Frame();
}
void AdvancedTextField::OnPointerClick(canvas::PointerEvent& event) {
    InputField::OnPointerClick(event);
    activatedFrame_ = Time::Frame();
    onClick.Raise();
}

// ---- Keys

void AdvancedTextField::OnUpdate() {
    if (!selected_ || activatedFrame_ == Time::Frame()) return;
    if (Input::Pressed(Key::Enter)) onSubmitText.Raise(Text());
}

void AdvancedTextField::OnUpdateSelected(canvas::EventData& data) {
    if (Editing() && Input::Pressed(Key::PadB)) data.used = true, Deactivate();
    for (const KeyEvent& key : data.typed)
        if (Editing()) data.used |= TakeKey(key);
}

bool AdvancedTextField::TakeKey(const KeyEvent& typed) {
    using enum ui::TextEdit::Result;
    KeyEvent key = typed;
    if (key.key == Key::Enter || key.key == Key::NumpadEnter || key.key == Key::Escape) {
        if (key.down && !key.repeat) ending_ = key.key;
        if (key.down || std::exchange(ending_, Key::None) != key.key)
            return false;  // only the release of a key that was pressed during this edit counts
        key.down = true;
    }
    const auto result = Take(key);
    if (result == Nothing) return false;
    Refresh();
    if (result == Submitted) submitted.Raise(Text());
    if (result == Submitted || result == Cancelled) Deactivate();
    return true;
}

// ---- Validators

void InputValidator::OnAwake() {
    auto* field = Get<AdvancedTextField>();
    if (!field) return;
    field->edit.validate = [self = Ref(this), before = std::move(field->edit.validate)](std::string_view text, int at,
                                                                                        char32_t letter) {
        if (before) letter = before(text, at, letter);
        return self && letter ? self->Validate(text, at, letter) : letter;
    };
}

char32_t HexInputValidator::Validate(std::string_view, int, char32_t letter) {
    if (letter >= '0' && letter <= '9') return letter;
    if (letter >= 'a' && letter <= 'f') letter -= 'a' - 'A';
    if (letter < 'A' || letter > 'F') return 0;
    return lowercaseHex ? letter + ('a' - 'A') : letter;
}

// ---- Names in scenes and templates

void AdvancedTextField::Describe(Type<AdvancedTextField>& t) {
    t.Name("VYRFramework.AdvancedTextField").Base<InputField>();
    t.Field("onClick", &AdvancedTextField::onClick);
    t.Field("onInputFieldSelected", &AdvancedTextField::onInputFieldSelected);
    t.Field("onInputFieldDeselected", &AdvancedTextField::onInputFieldDeselected);
    t.Field("onSubmitText", &AdvancedTextField::onSubmitText);
}
void InputValidator::Describe(Type<InputValidator>& t) { t.Name("VYRFramework.InputValidator").Base<Behaviour>(); }
void HexInputValidator::Describe(Type<HexInputValidator>& t) {
    t.Name("VYRFramework.HexInputValidator").Base<InputValidator>();
    t.Field("lowercaseHex", &HexInputValidator::lowercaseHex);
}

}  // namespace game
