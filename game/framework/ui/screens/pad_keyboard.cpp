#include "game/framework/ui/screens/pad_keyboard.h"

#include <algorithm>
#include <cmath>

#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/core/utf16.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/event_system.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/input/hands.h"

using namespace engine;

namespace game {
namespace {

using Grid = VirtualSelectableKeyboardGrid;

struct PadKey {
    Key button;
    ActionableType does = ActionableType::None;
    canvas::Direction way = canvas::Direction::None;
    bool repeats = false;
};
constexpr PadKey kPadKeys[] = {
    {.button = Key::PadA, .does = ActionableType::Confirm},
    {.button = Key::PadB, .does = Grid::BACKSPACE, .repeats = true},
    {.button = Key::PadX, .does = Grid::CAPSLOCK},
    {.button = Key::PadY, .does = Grid::SYMBOLS},
    {.button = Key::PadStart, .does = Grid::ENTER},
    {.button = Key::PadLeftShoulder, .does = Grid::CARATLEFT, .repeats = true},
    {.button = Key::PadRightShoulder, .does = Grid::CARATRIGHT, .repeats = true},
    {.button = Key::PadBack},
    {.button = Key::PadLeft, .way = canvas::Direction::Left, .repeats = true},
    {.button = Key::PadUp, .way = canvas::Direction::Up, .repeats = true},
    {.button = Key::PadRight, .way = canvas::Direction::Right, .repeats = true},
    {.button = Key::PadDown, .way = canvas::Direction::Down, .repeats = true},
};
const PadKey* DoneBy(Key button) {
    const auto found = std::ranges::find(kPadKeys, button, &PadKey::button);
    return found == std::end(kPadKeys) ? nullptr : found;
}

Key HeldOnPads() {
    for (const PadKey& key : kPadKeys)
        if (Hands::Hold(key.button)) return key.button;
    const canvas::Direction way = canvas::DirectionOf(Hands::PadStick());
    return way == canvas::Direction::None ? Key::None : std::ranges::find(kPadKeys, way, &PadKey::way)->button;
}

Ref<PadKeyboard> current;

}  // namespace

// ---- The keyboard on the screen

class PadKeyboard::Screen final : public OnScreenKeyboardMenu {
public:
    Screen(Keyboard& keys, const ui::TextEdit& field) : OnScreenKeyboardMenu(AssetKey("UI/PadKeyboard")), keys_(keys) {
        const auto on = [](const Ref<canvas::Button>& button, auto call) { button->clicked.Add(call).Forget(); };
        for (const auto& key : UI().keys)
            on(key, [this, key] {
                for (const char16_t unit : ToUtf16(key->Text()->text)) keys_.Type(unit), sent_++;
            });
        on(UI().backSpace, [this] { Press(Key::Backspace); });
        on(UI().left, [this] { Press(Key::LeftArrow); });
        on(UI().right, [this] { Press(Key::RightArrow); });
        on(UI().capsLock, [this] { UI().SetCaps(!UI().CapsEnabled()); });
        on(UI().symbols, [this] { ShowNextSheet(); });
        on(UI().enter, [this] { Enter(); });
        SetActive(true);
        if (HasArabic()) ShowSheet(IsForWords(field) ? KeyboardMode::Arabic : KeyboardMode::Alphanumeric);
        UI().previewField->Activate();  // shows its caret
        canvas::EventData data;
        UI().controllerGroup->OnSelect(data);
    }

    const ui::TextEdit& Preview() const { return UI().previewField->edit; }
    Grid& Keys() const { return *UI().controllerGroup; }
    void Mirror(const ui::TextEdit& field) {
        isMultiline_ = field.multiline;
        UI().previewField->Mirror(field);
    }

    // Whether the player types on a real keyboard: more keys were pressed than this one has sent.
    bool IsOvertyped() {
        return std::ranges::count_if(Input::Typed(), &KeyEvent::down) > std::exchange(sent_, 0) && !ending_;
    }
    bool HasEnded() { return ending_ && --ending_ == 0; }

private:
    static bool HasArabic() { return Language::CurrentLanguage() == LanguageId::Arabic; }
    // Passwords mostly have Latin letters, and numbers need the signs of that sheet.
    static bool IsForWords(const ui::TextEdit& field) {
        return !field.secret && (!field.validate || field.validate(field.Text(), field.Caret(), U'ا'));
    }
    void ShowNextSheet() {
        if (sheet_ == KeyboardMode::Arabic) return ShowSheet(KeyboardMode::Alphanumeric);
        if (sheet_ == KeyboardMode::Alphanumeric) return ShowSheet(KeyboardMode::Symbol);
        ShowSheet(HasArabic() ? KeyboardMode::Arabic : KeyboardMode::Alphanumeric);
    }
    void ShowSheet(KeyboardMode sheet) {
        sheet_ = sheet;
        UI().SetKeyboardMode(sheet);
        if (!HasArabic()) return;
        const auto write = [](canvas::Button& key, const char* text) { key.Get<ButtonExtended>()->Text()->text = text; };
        write(*UI().capsLock, sheet == KeyboardMode::Arabic ? "أ إ آ" : "ABC");
        write(*UI().symbols, sheet == KeyboardMode::Arabic ? "abc" : sheet == KeyboardMode::Symbol ? "ا ب ت" : "#+=");
    }

    void Press(Key key) { keys_.Repeat(key), sent_++; }
    void Enter() {
        constexpr int kUntilHeard = 3;  // frames until the text field has heard of Return, and the keyboard can close
        if (!isMultiline_) {            // in a field with several lines, Return starts a new one
            keys_.Queue({Key::Enter});
            keys_.Queue({});
        }
        ending_ = kUntilHeard;
    }

    Keyboard& keys_;
    std::ptrdiff_t sent_ = 0;
    int ending_ = 0;
    KeyboardMode sheet_ = KeyboardMode::Alphanumeric;
    bool isMultiline_ = false;
};

// ---- When it opens and closes

bool PadKeyboard::IsOpen() { return current && (current->screen_ || current->isWanted_); }
void PadKeyboard::Open() {
    if (current) current->isWanted_ = true;
}

void PadKeyboard::OnEnable() {
    current = this;
    beginFrame_ = Loop::Add(Turns::kKeysOfPadKeyboard, [this] { BeginFrame(); });
}
void PadKeyboard::OnDisable() {
    beginFrame_.End();
    screen_.reset();
    if (keys_) std::exchange(keys_, nullptr)->Remove();
}

ui::TextEdit* PadKeyboard::Written() const {
    for (ui::TextEdit* const edit : ui::WhileEditing::All())
        if (!edit->readOnly && !(screen_ && edit == &screen_->Preview())) return edit;
    return nullptr;
}

void PadKeyboard::BeginFrame() {
    if (screen_ && (screen_->IsDestroyed() || !Written() || screen_->HasEnded() || screen_->IsOvertyped())) screen_.reset();
    if (!screen_) {
        if (!std::exchange(isWanted_, false) && !Input::Pressed(Key::PadA)) return;
        const ui::EventSystem* const system = ui::EventSystem::Current();
        SceneObject* const selected = system && !Written() && !ui::NavigationPause::Any() ? system->Selected() : nullptr;
        if (auto* const field = selected ? selected->Get<canvas::InputField>() : nullptr) field->Activate();
        if (!Written()) return;
        Show();
    }
    const Key struck = ReadPad();
    if (struck != Key::None) Strike(struck);
    if (screen_) screen_->Mirror(*Written());
}

// When editing begins, a canvas field selects all its text, and the first letter would replace it. So this moves the caret
// to the end.
static void GoOnWriting(ui::TextEdit& written) {
    const ui::EventSystem* const system = ui::EventSystem::Current();
    const SceneObject* const selected = system ? system->Selected() : nullptr;
    const auto* const field = selected ? selected->Get<canvas::InputField>() : nullptr;
    if (field && &field->edit == &written) written.MoveTo(ui::Units(written.Text()));
}

void PadKeyboard::Show() {
    GoOnWriting(*Written());
    if (!keys_ || !keys_->Added()) keys_ = Keyboard::Add("On-screen keyboard");
    screen_ = std::make_unique<Screen>(*keys_, *Written());
    for (const PadKey& key : kPadKeys) Input::Consume(key.button);
    held_ = HeldOnPads();
    nextRepeat_ = kInfinity;
}

// ---- The pad

Key PadKeyboard::ReadPad() {
    constexpr double kFirstRepeat = 0.45, kRepeat = 0.09;  // seconds
    Key struck = Key::None;
    for (const PadKey& key : kPadKeys) {
        if (Input::Pressed(key.button)) struck = key.button;
        Input::Consume(key.button);
    }
    for (const PadAxis axis : {PadAxis::LeftX, PadAxis::LeftY}) Input::Consume(axis);
    const Key now = HeldOnPads(), before = std::exchange(held_, now);
    const PadKey* const key = DoneBy(now);
    // the stick has moved
    if (struck == Key::None && key && now != before && key->way != canvas::Direction::None) struck = now;
    if (struck != Key::None) nextRepeat_ = Time::Real() + kFirstRepeat;
    else if (key && key->repeats && Time::Real() >= nextRepeat_) struck = now, nextRepeat_ = Time::Real() + kRepeat;
    return struck;
}

void PadKeyboard::Strike(Key button) {
    const PadKey& key = *DoneBy(button);
    const bool isEmptied = button == Key::PadB && Written()->Text().empty();
    if (isEmptied || button == Key::PadBack) return screen_.reset();
    if (key.way != canvas::Direction::None) {
        canvas::MoveEvent move;
        move.direction = key.way;
        return screen_->Keys().OnMove(move);
    }
    VirtualPointerEvent click(key.does);
    screen_->Keys().OnPointerClick(click);
}

void PadKeyboard::Describe(Type<PadKeyboard>& t) { t.Name("PadKeyboard").Base<Behaviour>(); }

}  // namespace game
