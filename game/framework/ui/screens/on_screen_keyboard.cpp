#include "game/framework/ui/screens/on_screen_keyboard.h"

#include <algorithm>

#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/units.h"

using namespace engine;

namespace game {

const std::string& OnScreenKeyboardKey::Sign() const {
    if (mode_ == KeyboardMode::Symbol) return symModeCharacter;
    if (mode_ == KeyboardMode::Alphanumeric || arabicCharacter.empty()) return alphaModeCharacter;
    return caps_ && !arabicCapsCharacter.empty() ? arabicCapsCharacter : arabicCharacter;
}
void OnScreenKeyboardKey::ChangeKeyMode(KeyboardMode now, bool caps) {
    mode_ = now, caps_ = caps;
    if (!Text()) return;
    Text()->text = Sign();
    if (!caps) return;
    for (char& letter : Text()->text)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
}
char32_t OnScreenKeyboardKey::GetCharacter() const {
    if (Sign().empty() || ui::FirstLetter(Sign()).bytes != int(Sign().size()))
        throw FormatError("A key must have exactly one character.");
    return ui::FirstLetter(Sign()).code;
}

// ---- What has been typed

void OnScreenKeyboardTextField::OnEnable() {
    AdvancedTextField::OnEnable();
    caretVisible = true;
    caretBlinks = 0;
}
void OnScreenKeyboardTextField::Move(int newPos) {
    edit.MoveTo(newPos);
    Refresh();
}
void OnScreenKeyboardTextField::Mirror(const ui::TextEdit& field) {
    std::string text = field.Text();
    std::ranges::replace(text, '\n', ' ');
    if (text == Text() && field.Caret() == edit.Caret() && field.Anchor() == edit.Anchor()) return;
    password = field.secret;
    edit.SetText(std::move(text));
    edit.Select(field.Anchor(), field.Caret());
    Refresh();
}
void OnScreenKeyboardTextField::MoveToEnd() { Move(ui::Units(Text())); }
bool OnScreenKeyboardTextField::CanInsertCharacter(std::string_view text, int pos, char32_t ch) const {
    return (edit.validate ? edit.validate(text, pos, ch) : ch) != 0;
}

// ---- The on-screen keyboard

void OnScreenKeyboardUI::OnAwake() {
    UI::OnAwake();
    if (keys.empty())
        for (OnScreenKeyboardKey* key : GetAll<OnScreenKeyboardKey>(Where::Below, Inactive::Include)) keys.push_back(key);
    SetKeyboardMode(KeyboardMode::Alphanumeric);
}

void OnScreenKeyboardUI::SetCaps(bool caps) {
    capsEnabled_ = caps;
    SetKeyboardMode(mode_);
}
void OnScreenKeyboardUI::SetKeyboardMode(KeyboardMode mode) {
    mode_ = mode;
    for (const auto& key : keys) key->ChangeKeyMode(mode_, capsEnabled_);
}

void OnScreenKeyboardUI::FocusNeighbour(canvas::Direction first, canvas::Direction second) {
    if (!focus) return;
    canvas::Selectable* next = focus->Find(first);
    if (!next) next = focus->Find(second);
    if (!next) return;
    if (auto* field = next->Get<AdvancedTextField>()) {
        canvas::PointerEvent click;
        field->OnPointerClick(click);
        focus = field;
    }
    next->Selectable::Select();
}

// ---- Names in scenes and templates

void OnScreenKeyboardKey::Describe(Type<OnScreenKeyboardKey>& t) {
    t.Name("VYRFramework.OnScreenKeyboardKey").Base<ButtonExtended>();
    t.Field("alphaModeCharacter", &OnScreenKeyboardKey::alphaModeCharacter);
    t.Field("symModeCharacter", &OnScreenKeyboardKey::symModeCharacter);
    t.Field("arabicCharacter", &OnScreenKeyboardKey::arabicCharacter);
    t.Field("arabicCapsCharacter", &OnScreenKeyboardKey::arabicCapsCharacter);
}
void OnScreenKeyboardTextField::Describe(Type<OnScreenKeyboardTextField>& t) {
    t.Name("VYRFramework.OnScreenKeyboardTextField").Base<AdvancedTextField>();
}
void OnScreenKeyboardUI::Describe(Type<OnScreenKeyboardUI>& t) {
    t.Name("VYRFramework.OnScreenKeyboardUI").Base<UI>();
    t.Field("capsLock", &OnScreenKeyboardUI::capsLock);
    t.Field("backSpace", &OnScreenKeyboardUI::backSpace);
    t.Field("enter", &OnScreenKeyboardUI::enter);
    t.Field("symbols", &OnScreenKeyboardUI::symbols);
    t.Field("left", &OnScreenKeyboardUI::left);
    t.Field("right", &OnScreenKeyboardUI::right);
    t.Field("previewField", &OnScreenKeyboardUI::previewField);
    t.Field("controllerGroup", &OnScreenKeyboardUI::controllerGroup);
    t.Field("keys", &OnScreenKeyboardUI::keys);
    t.Field("focus", &OnScreenKeyboardUI::focus);
    t.Field("capsEnabled", &OnScreenKeyboardUI::capsEnabled_);
}

}  // namespace game
