#include "game/shell/pause_menu.h"

#include <algorithm>
#include <optional>
#include <string>

#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/input/input.h"
#include "engine/input/lost_pad.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/kit.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/legacy_language.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/keys_on_top.h"
#include "game/framework/ui/menu_sounds.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/ui/pastimes.h"
#include "game/framework/ui/taken_screen.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

struct UIPause::Choice {
    std::optional<PauseMenuAction> action;  // none: the menu carries it out itself
    Ref<Button> UIPause::* button;
    const char *text, *log;
};

const UIPause::Choice UIPause::kChoices[] = {
    {PauseMenuAction::Resume, &UIPause::resume_, "RESUME RUN", "[PAUSE] Game Mode Resume Play"},
    {PauseMenuAction::Restart, &UIPause::restart_, "RESTART RUN", "[PAUSE] Game Mode Restarted"},
    {PauseMenuAction::EndRun, &UIPause::endRun_, "END RUN", "[PAUSE] Game Mode End Run"},
    {std::nullopt, &UIPause::options_, "OPTIONS", "[PAUSE] Game Mode Options"},
    {PauseMenuAction::MainMenu, &UIPause::mainMenu_, "MAIN MENU", "[PAUSE] Game Mode back to Main Menu"},
};

// ---- The pause

// Resets these, since tests start the engine again and again in one process.
const StartupHook UIPause::beginsUnpaused_{Startup::Earliest, [] { isPaused_ = isPausable_ = everCreated_ = false; }};

void UIPause::SetPaused(bool pause) {
    isPaused_ = pause;
    if (everCreated_) Pause(pause, true);
}
void UIPause::PauseWithoutMenu() {
    isPaused_ = true;
    if (everCreated_) Pause(true, false);
}

void UIPause::MakeWayForRun() { isPaused_ ? SetPaused(false) : Pastimes::Close(); }

void UIPause::Pause(bool pause, bool show) {
    if (!pause) Pastimes::Close();  // else the options would stay when a match goes on
    if (instance_ && (show || !pause)) instance_->SetVisibility(pause);
    GameModeMachine::Pause(pause);
    onPause.Raise(pause);
}

void UIPause::SetDelegate(PauseMenuDelegate handler, PauseLossDelegate losses, bool backToMenu) {
    if (!instance_) return;
    instance_->WithdrawQuestion();
    instance_->pauseDelegate_ = std::move(handler);
    instance_->lossDelegate_ = std::move(losses);
    instance_->backToMenu_ = backToMenu;
    isPausable_ = true;
}
void UIPause::RemoveDelegate() {
    if (instance_) instance_->WithdrawQuestion(), instance_->pauseDelegate_ = nullptr, instance_->lossDelegate_ = nullptr;
    isPausable_ = false;
}

void UIPause::ShowEndRun(bool show) {
    if (instance_) instance_->Offer(*instance_->endRun_, show);
}
bool UIPause::OffersEndRun() { return instance_ && instance_->endRun_->GetObject().ActiveSelf(); }
void UIPause::HideRestart() {
    if (instance_) instance_->Offer(*instance_->restart_, false);
}
void UIPause::TellRunIsOver() {
    if (!instance_) return;
    instance_->resumeText_ = "BACK";
    instance_->OnUpdateLanguage();
    ShowEndRun(false);
}
void UIPause::SetVisible(bool visible) {
    if (instance_) instance_->visibility_ = visible;
}

// ---- The menu

// It is not among the menus that are known by name, and begins hidden.
void UIPause::OnAwake() {
    instance_ = this;
    everCreated_ = true;
    SetVisibility(false);
}

void UIPause::OnStart() {
    if (started_) return;
    Menu::OnStart();
    for (const Choice& choice : kChoices) {
        Button& button = *(this->*choice.button);
        button.input = [this, &choice](const ui::sprite::Input& event) {
            if (event.gesture == ui::sprite::Gesture::Tap) Choose(choice);
        };
        button.hover = [this, &button](const ui::sprite::Input& event) {
            if (event.gesture == ui::sprite::Gesture::Move &&
                Input::MouseDelta() != Vec2())  // a mouse that rests leaves the choice to the keys
                StepTo(int(std::ranges::find(shownButtons_, &button) - shownButtons_.begin()));
        };
    }
    OnUpdateLanguage();
}

void UIPause::OnUpdateLanguage() {
    for (const Choice& choice : kChoices) {
        LegacyLanguage::Update((this->*choice.button)->Get<ui::sprite::Label>(Where::Below, Inactive::Include),
                               TextOf(choice));
    }
    const PadHint kHints[] = {kPadNavigates, kPadSelects, {"START", resumeText_}};
    LanguageKey hints;  // one text, or it would read backwards in Arabic
    for (const auto& [button, does] : kHints) {
        const LanguageKey hint =
            LanguageKey::Format("<color=#FFC53D>{0}<color=#F6EAD6> {1}", std::string(button), LanguageKey(does, does));
        hints = hints.HasKey() ? LanguageKey::Format("{0}     {1}", hints, hint) : hint;
    }
    padHints_->Set(Language::GetTranslation(hints));
}

void UIPause::Choose(const Choice& choice) {
    MenuSounds::OnTap.Raise();
    if (!choice.action) return ShowOptions();
    const bool leaves = choice.action != PauseMenuAction::Resume;
    PauseLoss loss = leaves && lossDelegate_ ? lossDelegate_(*choice.action) : PauseLoss();
    loss.question.HasKey() ? Ask(choice, std::move(loss)) : Obey(choice);
}

// The game stays paused, and the menu makes room for the question.
void UIPause::Ask(const Choice& choice, PauseLoss loss) {
    SetVisibility(false);
    const std::string_view text = TextOf(choice);
    Popup popup{.message = std::move(loss.question), .backButton = 0, .token = Life()};
    popup.buttons.push_back(
        {.label = Or(loss.keep, {resumeText_, resumeText_}), .pressed = [] { SetPaused(false); }, .primary = true});
    if (loss.instead.HasKey())
        popup.buttons.push_back({.label = std::move(loss.instead), .pressed = [take = std::move(loss.takeInstead)] {
                                     SetPaused(false);
                                     take();
                                 }});
    popup.buttons.push_back({.label = Or(loss.lose, {text, text}), .pressed = [this, &choice] { Obey(choice); }});
    question_ = PopupDialog::Show(std::move(popup));
}

// In a match, the run may end while the player is asked about it.
void UIPause::WithdrawQuestion() {
    PopupDialog* const open = std::exchange(question_, nullptr).Get();
    if (!open || open->AnimState() > PopupDialog::AnimationState::Open) return;
    open->Destroy();
    if (isPaused_) SetVisibility(true);
}

void UIPause::Obey(const Choice& choice) {
    Log::Info(choice.log);
    const PauseMenuDelegate handler = pauseDelegate_;  // a copy, since the call may remove the handler and this menu
    SetPaused(false);
    if (handler && choice.action) handler(*choice.action);
}

void UIPause::OnEscapeKey() { Choose(kChoices[0]); }

const char* UIPause::TextOf(const Choice& choice) const {
    if (choice.action == PauseMenuAction::Resume) return resumeText_;
    return choice.action == PauseMenuAction::MainMenu && fromEditor && fromEditor() ? "BACK TO EDITOR" : choice.text;
}

// The game stays paused.
void UIPause::ShowOptions() {
    openOptions([self = Ref(this)] {
        if (self && isPaused_) self->SetVisibility(true);
    });
    SetVisibility(false);
}

void UIPause::OnVisibility() {
    if (!Visibility()) return;
    Generator::UI::UpdateRootScale();
    Arrange();
    Mark(0);
    keys_.Ignore();
}

// The player may look at the menu when a run ends in a match, for instance.
void UIPause::Offer(Button& button, bool offer) {
    if (button.GetObject().ActiveSelf() == offer) return;
    button.GetObject().SetActive(offer);
    if (Visibility()) Arrange(), Mark(0);
}

// One below the other, without gaps where a mode has hidden some.
void UIPause::Arrange() {
    constexpr float kStep = 0.2f, kHead = 0.34f, kFoot = 0.1f;
    shownButtons_.clear();
    for (const Choice& choice : kChoices)
        if (Button* button = (this->*choice.button).Get(); button->GetObject().ActiveSelf()) shownButtons_.push_back(button);

    const float height = kHead + kStep * float(shownButtons_.size()) + kFoot;
    panel_->SetSize({panel_->Size().x, height});
    panel_->GetTransform().SetLocalPosition({0, -height / 2, 0});
    constexpr float kHints = -0.95f;  // in the screen, which ends at -1: below what results say there
    padHints_->GetTransform().SetLocalPosition({0, kHints - height / 2, 0});
    GetTransform().SetLocalPosition({0, height / 2, GetTransform().LocalPosition().z});
    for (float y = -kHead; Button * button : shownButtons_) {
        button->GetTransform().SetLocalPosition({0, y - kStep / 2, -0.02f});
        y -= kStep;
    }
}

void UIPause::Mark(int shown) {
    if (shownButtons_.empty()) return;
    marked_ = std::clamp(shown, 0, int(shownButtons_.size()) - 1);
    marker_->GetTransform().SetLocalPosition(shownButtons_[std::size_t(marked_)]->GetTransform().LocalPosition() +
                                             Vec3{0, 0, 0.01f});
}

void UIPause::StepTo(int shown) {
    if (shown == marked_) return;
    MenuSounds::OnStep.Raise();
    Mark(shown);
}

// ---- Keys

// While the menu is shown, it has all keys, as dialogs do.
void UIPause::OnEnable() {
    Menu::OnEnable();
    TakenScreen::byPause = true;
    navigationPause_.emplace();
    eachFrame_ = Loop::Add(Turns::kKeysOfDialogs, [] { KeysOnTop::TakeFocus(kInfinity); });
}

void UIPause::OnDisable() {
    TakenScreen::byPause = false;
    navigationPause_.reset();
    eachFrame_.End();
    KeysOnTop::ReturnFocus();
}

void UIPause::OnUpdate() {
    if (!Visibility() || ui::sprite::Kit::Blocked() || shownButtons_.empty()) return;
    padHints_->Hide(!UsesPad());
    if (UXMLDialog::TopModal() || TakenScreen::byLogin) return;
    TakeKeys();  // which may end this menu
    KeysOnTop::CoverAll();
}

void UIPause::TakeKeys() {
    const TakenActions areOurs;
    // Before the step: who presses Enter and then the throttle, both in one long frame, has chosen what was marked. The list
    // has ends, since these keys also drive, and one step up from the first button would leave the run.
    const int down = keys_.Read().down;
    if (PlayerActions::select.IsDown())
        return shownButtons_[std::size_t(marked_)]->input({ui::sprite::Gesture::Tap, {}, nullptr});
    if (PlayerActions::cancel.IsDown() || PlayerActions::pause.IsDown()) {
        MenuSounds::OnTap.Raise();
        return SetPaused(false);
    }
    if (down) StepTo(std::clamp(marked_ + down, 0, int(shownButtons_.size()) - 1));
}

void UIPause::OnLateUpdate() { RefreshLanguageIfChanged(); }

// ---- What pauses the game

void UIPauser::OnAwake() {
    padLost_ = Input::PadLost.Add([this] { hasLostPad_ = usesPad_; });
}

bool UIPauser::MustPause() {
    usesPad_ = UsesPad();
    const bool hasLostPad = std::exchange(hasLostPad_, false) && !(UIPause::goesOn && UIPause::goesOn());
    return hasLostPad || (!Screen::HasInputFocus() && !Input::IgnoresFocus());
}

void UIPauser::OnLateUpdate() {
    const bool mustPause = MustPause();
    if (UXMLDialog::TopModal() || TakenScreen::byLogin || TakenScreen::byPhoto) return;
    if (TakenScreen::byMap || TakenScreen::byBuilder) return;
    if (!UIPause::IsPaused() && UIPause::IsPausable() && (mustPause || Input::Released(Key::Escape))) {
        Input::Consume(Key::Escape);  // or a menu beneath would close
        UIPause::SetPaused(true);
    } else if (PlayerActions::pause.WasPressed()) UIPause::SetPaused(!UIPause::IsPaused());
}

void UIPause::Describe(Type<UIPause>& t) {
    t.Name("UIPause").Base<Menu>();
    t.Field("resume", &UIPause::resume_);
    t.Field("restart", &UIPause::restart_);
    t.Field("endRun", &UIPause::endRun_);
    t.Field("options", &UIPause::options_);
    t.Field("mainMenu", &UIPause::mainMenu_);
    t.Field("panel", &UIPause::panel_);
    t.Field("marker", &UIPause::marker_);
    t.Field("padHints", &UIPause::padHints_);
}
void UIPauser::Describe(Type<UIPauser>& t) { t.Name("UIPauser").Base<Behaviour>(); }

}  // namespace game
