#include "game/framework/ui/menu_keys.h"

#include <algorithm>
#include <optional>

#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/event_system.h"
#include "engine/ui/gui.h"
#include "engine/ui/sprite/kit.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/menu_sounds.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/ui/taken_screen.h"

using namespace engine;

namespace game {

doc::PanelSettings& FrontEndPanel(int sortingOrder) {
    auto& settings = UIPanelSettingsFactory::CreateHud(sortingOrder);
    settings.scale.by = ui::ScreenScale::By::Fit;
    return settings;
}

// ---- Keys, sticks and swipes

static MenuKeys::Step StepOf(Vec2 way) {
    constexpr float kDeadZone = 0.6f;
    const auto [right, up] = way;
    if (std::max(std::abs(right), std::abs(up)) < kDeadZone) return {};
    if (std::abs(right) > std::abs(up)) return {.right = right > 0 ? 1 : -1};
    return {.down = up > 0 ? -1 : 1};
}

static MenuKeys::Step HeldWay() {
    const bool movesCaret = Input::Held(Key::LeftArrow) || Input::Held(Key::RightArrow);
    if (PlayerActions::blocked || TakenActions::Any() || (movesCaret && ui::EventSystem::IsEditingText())) return {};
    return StepOf(TakenActions::AreRead() && !ui::EventSystem::IsEditingText()
                      // Read directly, since an open dialog takes each press away from all others
                      ? Hands::AnyStick(Hands::Sticks::All)
                      : Vec2{Input::Named("horizontal").Raw(), Input::Named("vertical").Raw()});
}

void ShowKeyHints(doc::Element& root) {
    root.Class("pad", UsesPad());
    const UXMLDialog* const top = UXMLDialog::TopModal();  // the dialog on top has a line of its own
    root.Class("covered", top && !root.IsUnder(*top->Root()));
}

// Whether something lies over all menus.
static bool IsCovered() { return UXMLDialog::TopModal() || TakenScreen::byLogin || ui::sprite::Kit::Blocked(); }

bool ScreenIsFree() { return !IsCovered() && !TakenScreen::byPause; }

MenuKeys::Step MenuKeys::Read() {
    if (!PlayerActions::blocked && Input::Pressed(Key::Tab) && !IsCovered() && !ui::gui::HasControls()) {
        Input::Consume(Key::Tab);
        return {.down = Has(Input::ModifiersAt(Key::Tab), Modifiers::Shift) ? -1 : 1};
    }
    // A key that was pressed in a dialog must not move the focus here once that has closed. And a player who left the window
    // with the throttle held, and comes back to the pause menu, hasn't chosen another button.
    ignores_ |= TakenActions::Any() || !std::exchange(hadFocus_, Screen::HasInputFocus());
    if (ignores_) ignores_ = TakenActions::Any() || Hands::AnyWayIsHeld();
    const Step way = ignores_ ? Step() : HeldWay();
    return RepeatsNow(std::exchange(held_, way) != way) ? way : Step();
}

// Of a long frame only a part counts, or a short press during one would step twice.
bool MenuKeys::RepeatsNow(bool isNew) {
    constexpr double kFirstRepeat = 0.45, kRepeat = 0.16, kLongestFrame = 0.1;  // seconds
    untilStep_ -= std::min(double(Time::UnscaledDelta()), kLongestFrame);
    if (!isNew && untilStep_ > 0) return false;
    untilStep_ = isNew ? kFirstRepeat : kRepeat;
    return true;
}

int Swipe() {
    // The finger, if it began where nothing takes it. This is decided at the start, since what it drags away would be gone
    // at the end
    static std::optional<int> free;
    const float least = float(Screen::Height()) / 8;
    for (const Touch& finger : Input::Touches()) {
        if (finger.phase == TouchPhase::Began)
            free = ui::EventSystem::IsOverAny(finger.position) ? std::nullopt : std::optional(finger.id);
        const Vec2 stroke = finger.position - finger.start;
        const bool counts = finger.phase == TouchPhase::Ended && free == finger.id && Length(stroke) > least;
        if (counts && std::abs(stroke.x) > std::abs(stroke.y)) return stroke.x < 0 ? 1 : -1;
    }
    return 0;
}

// ---- The focus

// By class, because styles follow a frame later.
static bool IsUsable(const doc::Element& element) {
    for (const doc::Element* at = &element; at; at = at->Parent())
        if (at->Has("hidden")) return false;
    return element.Enabled();
}

void StepFocus(doc::Element& root, int places) {
    auto all = root.FindAll();
    std::erase_if(all, [](const auto& element) { return !element->focusable || !IsUsable(*element); });
    if (all.empty()) return;
    const auto at = std::ranges::find_if(all, [](const auto& element) { return element->Focused(); });
    if (at == all.end() && ui::EventSystem::IsEditingText()) return;  // the player is typing on another screen
    if (places) root.OnPanel()->LetMouseRest();
    if (places && at != all.end()) {
        doc::Step step;
        step.direction = {0, float(places)};
        (*at)->Send(step);
        if (step.stopped) return;
    }
    const auto count = std::ssize(all);
    doc::Element& next = *all[at == all.end() ? 0 : std::size_t((at - all.begin() + places + count) % count)];
    if (places && !next.Focused()) MenuSounds::OnStep.Raise();
    next.Focus();
    if (auto* input = dynamic_cast<doc::TextInput*>(&next)) input->MarkOldText();
}

void BoardKeys::Begin(std::string_view wayOn, double waits) {
    keys_.Ignore();
    wayOn_ = wayOn;
    free_ = Time::Unscaled() + waits;
}

void BoardKeys::Update(doc::Element& root) {
    const int places = keys_.Read().down;
    const auto button = wayOn_.empty() ? nullptr : root.Find(wayOn_);
    const bool leadsOn = button && IsUsable(*button);
    if (leadsOn && !root.OnPanel()->Focused()) button->Focus();
    else if (places && (leadsOn || Time::Unscaled() >= free_)) StepFocus(root, places);
}

void FocusFollowsMouse(doc::Element& root) {
    root.On<doc::PointerMove>([](doc::PointerMove& event) {
        if (event.delta == Vec2() || event.held) return;
        for (doc::Element* at = event.target.get(); at; at = at->Parent())
            if (at->focusable) {
                if (at->Focused()) return;
                at->Focus();
                if (at->Focused()) MenuSounds::OnStep.Raise();  // a button that is off takes no focus
                return;
            }
    });
    // What opens then may have another button where the mouse happens to lie.
    root.On<doc::Submit>(
        [](doc::Submit& event) {
            if (doc::Panel* const panel = event.target->OnPanel()) panel->LetMouseRest();
        },
        doc::Phase::Down);
}

void PressByKeys(doc::Element& root, std::span<const ButtonKey> all) {
    if (!ScreenIsFree() || ui::EventSystem::IsEditingText()) return;
    for (const auto& [name, key, pad] : all) {
        if (!Input::Pressed(key) && !Hands::Presses(pad)) continue;
        const auto button = root.Find(name);
        if (!button || !IsUsable(*button)) continue;
        Input::Consume(key);
        Input::Consume(pad);
        return button->Send(doc::Submit{});
    }
}

// ---- What is shown

template <class T> static T& Named(doc::Element& root, std::string_view name) {
    const auto found = root.Find<T>(name);
    if (!found) throw ArgumentError("The document has no " + std::string(name), "name");
    return *found;
}

void ShowElement(doc::Element& root, std::string_view name, bool shown) {
    auto& element = Named<doc::Element>(root, name);
    element.Class("hidden", !shown);
    if (!shown) element.Blur();
}

void WriteText(doc::Element& root, std::string_view name, std::string_view text) { Named<doc::Text>(root, name).Set(text); }

std::string NumberText(int number) { return FormatNumber(number, "N0", Language::FormattingCulture()); }
std::string CashText(int cash) { return "$" + NumberText(cash); }

}  // namespace game
