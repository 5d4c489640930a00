#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "game/driving/tricks/trick.h"
#include "game/framework/ui/menu.h"

namespace engine {
class Material;
}
namespace engine::ui::sprite {
class Picture;
}

namespace game {

class LanguageKey;
class TruckRoot;
class TrickMachine;
class UITimerCountDown;

// What a truck's tricks are worth: the trick that runs, the combo it belongs to, what is banked, and the flame that buys
// overtime.
class UITrick final : public Menu {
public:
    using Label = engine::ui::sprite::Label;

    // Set by the template.
    engine::Ref<Label> scoreCurrent, scoreTotal, multiplier, multiplierX;
    engine::Ref<Label> trick, stat, statType;  // "DRIFT", "23", "M"
    engine::Ref<Label> scoreCurrentAnimated;   // a banked combo on its way to the total
    engine::Ref<Label> scoreOvertime;          // shown as overtime begins
    engine::Ref<engine::ui::sprite::Picture> flame;
    engine::Ref<engine::SceneObject> gadget;                         // the panel. Without it the display ends at once
    engine::Ref<engine::SceneObject> gauge;                          // the slot behind the flame, shown while that burns
    engine::Ref<UITimerCountDown> timer;                             // the clock of timed runs
    engine::Ref<engine::Material> flameMaterial, blueflameMaterial;  // blueflameMaterial is for overtime
    float fuelStart = -0.7f, fuelTotal = 0.9f;  // where the flame stands when it is empty, and how far it rises

    bool useComboScore = false;  // shows the best combo in place of the total

    static UITrick* Instance();  // nullptr: there is none
    static bool Visible();
    static void SetVisible(bool);
    static inline constinit engine::Event<> onOvertime, onEndOvertime;

    void Initialise(TruckRoot&);  // shows the tricks of this truck from now on
    void UnbindTrickMachine();
    int bestComboScore() const;
    void ForceUpdate();  // shows the total at once
    void EndScore();     // hides everything but the total

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnUpdateLanguage() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UITrick>&);

private:
    TrickMachine* trickMachine() const;  // nullptr: none, or its truck is gone
    int Banked() const;                  // the points that the total shows

    void OnChangedPhase(TruckRoot&, Trick&, TrickPhase from, TrickPhase to, bool multi);
    void OnTricking(TruckRoot&, Trick&, float score);
    void OnStuck(int multiplier, int score);
    void OnCancel();
    void Overtime();
    void EndOvertime();

    void FitScreen();
    void Announce(const Trick&);
    void DisplayTrick(std::string_view colour, const LanguageKey& name);
    void ShowFigure(const Trick&);
    void ShowCombo(const TrickMachine&);
    void RollTotal();
    void MoveFlame();
    void HideAnimatedScore();
    void HideOverTime();
    void Cancelled();
    void TellLoss(bool hadPoints);
    void TellCost(int seconds);
    bool HoldsMessage() const;
    void HideMessageAfter(double seconds);
    void HideMessage();
    void ResetTrickArray();
    void PlaceMultiplier();
    engine::Task<void> HideScoreDelayed(float delay);

    static inline engine::Ref<UITrick> instance_;

    engine::Ref<TruckRoot> player_;
    std::vector<engine::Subscription> bound_;
    float fitted_ = 1;        // how much it was shrunk to fit the window
    int named_ = -1;          // the trick whose name was shown last
    int secondsLost_ = 0;     // that the end of overtime has taken from the clock
    bool tellsLoss_ = false;  // a combo shakes, and the word that it is lost comes next
    double namedAt_ = 0, messageEnds_ = 0;
    int currentScoreCounter_ = 0, currentMultiplier_ = 0;  // the numbers that are shown now
    int totalScoreCounter_ = 0, currentTotal_ = 0;         // the total that is shown now, and the one that it counts up to
    engine::Vec3 scoreCurrentOriginalPosition_, scoreCurrentOriginalScale_, flyingScale_;
};

}  // namespace game
