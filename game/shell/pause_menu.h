#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/lifecycle.h"
#include "engine/core/turns.h"
#include "engine/ui/event_system.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/picture.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/menu.h"
#include "game/framework/ui/menu_keys.h"

namespace game {

class PopupDialog;

enum class PauseMenuAction { Resume = 0, MainMenu = 1, Restart = 2, EndRun = 3 };
using PauseMenuDelegate = std::function<void(PauseMenuAction)>;

// What a choice in the menu would take from the player, as the question that they are asked before. Only what can't be kept
// belongs here: whatever can, the mode keeps by itself.
struct PauseLoss {
    LanguageKey question = {};  // none: nothing is lost, and the choice is carried out at once
    LanguageKey lose = {};      // the answer that carries it out; none: what the menu's button says
    LanguageKey keep = {};      // the harmless answer, which has the focus; none: what the menu's first button says
    LanguageKey instead = {};   // a third way, such as ending a match for everybody
    std::function<void()> takeInstead = {};
};
using PauseLossDelegate = std::function<PauseLoss(PauseMenuAction)>;

// The pause of a single player's game, and its menu. A mode makes the template "ui_pause" and then says what the buttons do,
// and what the player would lose by each:
//     UIPause::SetDelegate([this](PauseMenuAction action) { ... },  // the game goes on already when this is called
//                          [this](PauseMenuAction action) { return PauseLoss{...}; });
//     pauseTapped = UIButtonDrive::Instance()->Hud().pauseTapped.Add([] { UIPause::SetPaused(true); });
class UIPause final : public Menu {
public:
    static bool IsPaused() { return isPaused_; }
    static void SetPaused(bool);  // if there hasn't been a menu yet, it is only stored
    static void PauseWithoutMenu();
    static void MakeWayForRun();  // ends the pause, and closes all that the player has opened to pass the time
    static inline constinit engine::Event<bool> onPause;  // raised after everybody else has heard of the pause

    // Lays the options over the menu, and calls back when they are closed. Set by the options.
    static inline std::function<void(std::function<void()> onHide)> openOptions;

    // Whether a test drive leads back to the level editor, which sets this.
    static inline constinit bool (*fromEditor)() = nullptr;

    // Whether the player is in a session with others, where the game goes on behind the menu. The session sets this.
    static inline constinit bool (*goesOn)() = nullptr;

    // If there is no menu, these do nothing. Escape only pauses the game while there is a delegate.
    static void SetDelegate(PauseMenuDelegate, PauseLossDelegate = {}, bool backToMenu = false);
    static void RemoveDelegate();
    static bool IsPausable() { return isPausable_; }
    static void ShowEndRun(bool);
    static bool OffersEndRun();
    static void HideRestart();
    static void TellRunIsOver();  // the player sees results, or watches others: there is no run to end or to resume
    static bool Visible() { return instance_ && instance_->Visibility(); }
    static void SetVisible(bool);  // only tells Escape whether the menu counts as visible; the menu itself stays as it is

    engine::ui::sprite::Button& MainMenu() const { return *mainMenu_; }

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisable() override;
    static constexpr int kOrder = engine::Order::kKeysOnTop + 1;  // beneath the dialogs, and above all else
    static void Describe(engine::Type<UIPause>&);

protected:
    void OnVisibility() override;
    void OnUpdateLanguage() override;
    void OnEscapeKey() override;

private:
    using Button = engine::ui::sprite::Button;
    struct Choice;
    static const Choice kChoices[5];

    static void Pause(bool pause, bool show);
    const char* TextOf(const Choice&) const;
    void Choose(const Choice&);
    void Ask(const Choice&, PauseLoss);
    void Obey(const Choice&);
    void WithdrawQuestion();
    void ShowOptions();
    void Offer(Button&, bool offer);
    void Arrange();
    void TakeKeys();
    void Mark(int shown);
    void StepTo(int shown);  // by the player, who hears it

    static inline bool isPaused_ = false, isPausable_ = false;
    static inline bool everCreated_ = false;  // stays true when the menu has gone, so that pausing still works
    static inline engine::Ref<UIPause> instance_;
    static const engine::StartupHook beginsUnpaused_;

    engine::Ref<Button> resume_, restart_, endRun_, options_, mainMenu_;
    engine::Ref<engine::ui::sprite::Picture> panel_, marker_;  // the marker frames the button that keys would choose
    engine::Ref<engine::ui::sprite::Label> padHints_;          // below the panel, for who holds a controller
    std::vector<Button*> shownButtons_;                        // from top to bottom
    int marked_ = 0;
    MenuKeys keys_;
    std::optional<engine::ui::NavigationPause> navigationPause_;  // as long as the menu is shown
    engine::Subscription eachFrame_;
    const char* resumeText_ = "RESUME RUN";
    PauseMenuDelegate pauseDelegate_;
    PauseLossDelegate lossDelegate_;
    engine::Ref<PopupDialog> question_;
    bool backToMenu_ = false;
};

// Pauses by Escape and the pause action, when the player looks at another window, and when the controller is gone by which they
// drive. It stands above the menu, which is inactive in the game, and resumes a pause without a menu.
class UIPauser final : public engine::Behaviour {
public:
    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<UIPauser>&);

private:
    bool MustPause();

    engine::Subscription padLost_;
    bool usesPad_ = false, hasLostPad_ = false;
};

}  // namespace game
