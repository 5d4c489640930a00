#include "game/shell/pause_menu.h"

#include <algorithm>
#include <optional>

#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/kit.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/legacy_language.h"
#include "game/framework/ui/taken_screen.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

struct UIPause::Choice {
    std::optional<PauseMenuAction> action;  // none: the menu does it itself
    Ref<Button> UIPause::* button;
    const char *text, *log;
};

const UIPause::Choice UIPause::kChoices[] = {
    {PauseMenuAction::Resume, &UIPause::resume, "RESUME RUN", "[PAUSE] Game Mode Resume Play"},
    {PauseMenuAction::Restart, &UIPause::restart, "RESTART RUN", "[PAUSE] Game Mode Restarted"},
    {PauseMenuAction::EndRun, &UIPause::endRun, "END RUN", "[PAUSE] Game Mode End Run"},
    {std::nullopt, &UIPause::options, "OPTIONS", "[PAUSE] Game Mode Options"},
    {PauseMenuAction::MainMenu, &UIPause::mainMenu, "MAIN MENU", "[PAUSE] Game Mode back to Main Menu"},
};

// ---- The pause

// Tests start the engine again and again in one process.
const StartupHook UIPause::beginsUnpaused{Startup::Earliest, [] { isPaused = isPausable = everCreated = false; }};

void UIPause::SetPaused(bool pause) {
    isPaused = pause;
    if (everCreated) Pause(pause, true);
}
void UIPause::PauseWithoutMenu() {
    isPaused = true;
    if (everCreated) Pause(true, false);
}

void UIPause::Pause(bool pause, bool show) {
    if (instance && (show || !pause)) instance->SetVisibility(pause);
    GameModeMachine::Pause(pause);
    OnPause.Raise(pause);
}

void UIPause::SetDelegate(PauseMenuDelegate handler, bool backToMenu) {
    if (!instance) return;
    instance->pauseDelegate = std::move(handler);
    instance->backToMenu = backToMenu;
    isPausable = true;
}
void UIPause::RemoveDelegate() {
    if (instance) instance->pauseDelegate = nullptr;
    isPausable = false;
}

void UIPause::ShowEndRun(bool show) {
    if (instance) instance->endRun->GetObject().SetActive(show);
}
void UIPause::SetVisible(bool visible) {
    if (instance) instance->visibility = visible;
}

// ---- The menu

// It is not among the menus that are known by name, and begins hidden.
void UIPause::OnAwake() {
    instance = this;
    everCreated = true;
    SetVisibility(false);
}

void UIPause::OnStart() {
    if (started) return;
    Menu::OnStart();
    for (const Choice& choice : kChoices) {
        Button& button = *(this->*choice.button);
        button.input = [this, &choice](const ui::sprite::Input& event) {
            if (event.gesture == ui::sprite::Gesture::Tap) Choose(choice);
        };
        button.hover = [this, &button](const ui::sprite::Input& event) {
            if (event.gesture == ui::sprite::Gesture::Move &&
                Input::MouseDelta() != Vec2())  // one that rests leaves it to the keys
                Mark(int(std::ranges::find(shownButtons, &button) - shownButtons.begin()));
        };
    }
    OnUpdateLanguage();
}

void UIPause::OnUpdateLanguage() {
    for (const Choice& choice : kChoices)
        LegacyLanguage::Update((this->*choice.button)->Get<ui::sprite::Label>(Where::Below), choice.text);
}

void UIPause::Choose(const Choice& choice) {
    Log::Info(choice.log);
    if (!choice.action) return ShowOptions();
    const PauseMenuDelegate handler = pauseDelegate;  // it may remove itself, and this menu
    SetPaused(false);
    if (handler) handler(*choice.action);
}

void UIPause::OnEscapeKey() { Choose(kChoices[0]); }

// The game stays paused.
void UIPause::ShowOptions() {
    openOptions([self = Ref(this)] {
        if (self && isPaused) self->SetVisibility(true);
    });
    SetVisibility(false);
}

void UIPause::OnVisibility() {
    if (!Visibility()) return;
    Generator::UI::UpdateRootScale();
    Arrange();
    Mark(0);
    keys.Ignore();
}

// One below the other, without gaps where a mode has hidden some.
void UIPause::Arrange() {
    constexpr float kStep = 0.2f, kHead = 0.34f, kFoot = 0.1f;
    shownButtons.clear();
    for (const Choice& choice : kChoices)
        if (Button* button = (this->*choice.button).Get(); button->GetObject().ActiveSelf()) shownButtons.push_back(button);

    const float height = kHead + kStep * float(shownButtons.size()) + kFoot;
    panel->SetSize({panel->Size().x, height});
    panel->GetTransform().SetLocalPosition({0, -height / 2, 0});
    GetTransform().SetLocalPosition({0, height / 2, GetTransform().LocalPosition().z});
    for (float y = -kHead; Button * button : shownButtons) {
        button->GetTransform().SetLocalPosition({0, y - kStep / 2, -0.02f});
        y -= kStep;
    }
}

void UIPause::Mark(int shown) {
    if (shownButtons.empty()) return;
    marked = std::clamp(shown, 0, int(shownButtons.size()) - 1);
    marker->GetTransform().SetLocalPosition(shownButtons[std::size_t(marked)]->GetTransform().LocalPosition() +
                                            Vec3{0, 0, 0.01f});
}

void UIPause::OnUpdate() {
    if (!Visibility() || ui::sprite::Kit::Blocked() || shownButtons.empty()) return;
    if (const int down = keys.Read().down) Mark(marked + down);
    if (PlayerActions::Select.WasPressed())
        shownButtons[std::size_t(marked)]->input({ui::sprite::Gesture::Tap, {}, nullptr});
}

void UIPause::OnLateUpdate() {
    RefreshLanguageIfChanged();
    if (!isPaused || !Visible() || !Input::Released(Key::Escape)) return;
    Input::Consume(Key::Escape);  // or UIPauser would pause again
    SetPaused(false);
}

void UIPauser::OnLateUpdate() {
    if (UXMLDialog::TopModal() || TakenScreen::byPhoto) return;
    if (!Screen::HasInputFocus() && !UIPause::IsPaused() && UIPause::IsPausable()) UIPause::SetPaused(true);
    if (!UIPause::IsPaused() && UIPause::IsPausable() && Input::Released(Key::Escape)) {
        Input::Consume(Key::Escape);  // or the menu would resume
        UIPause::SetPaused(true);
    }
    if (PlayerActions::Pause.WasPressed()) UIPause::SetPaused(!UIPause::IsPaused());
}

void UIPause::Describe(Type<UIPause>& t) {
    t.Name("UIPause").Base<Menu>();
    t.Field("resume", &UIPause::resume);
    t.Field("restart", &UIPause::restart);
    t.Field("endRun", &UIPause::endRun);
    t.Field("options", &UIPause::options);
    t.Field("mainMenu", &UIPause::mainMenu);
    t.Field("panel", &UIPause::panel);
    t.Field("marker", &UIPause::marker);
}
void UIPauser::Describe(Type<UIPauser>& t) { t.Name("UIPauser").Base<Behaviour>(); }

}  // namespace game
