#pragma once

#include <string_view>
#include <vector>

#include "game/framework/core/delayed.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu.h"

namespace engine::ui::sprite {
class Control;
}

namespace game {

class UIDragSplits;
class UIDragSplitsAI;
class UILights;
class UVTimerText;
struct TrackNode;

// Shows who races against whom, before the start.
class UIVS final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Label> player, competitor, vs;
    engine::Ref<engine::ui::sprite::Control> screenButton;  // covers the screen

    void SetNames(std::string_view own, std::string_view rival, bool ownIsOnRight);
    void Hide();  // the words fade out after a second

    static void Describe(engine::Type<UIVS>&);
};

// All that is seen during a drag race: the template "ui_drag". A mode drives its parts in this order:
//     Reset, versus, dragLights (Show, Drag), ShowGadget; at green dragSplits->Begin, and its ManualFixedUpdate in each
//     step; DisplaySplit for the reaction; ShowTimers at the end.
class UIDrag final : public Menu {
public:
    template <class T> using Ref = engine::Ref<T>;

    // Set by the template.
    Ref<UIVS> versus;
    Ref<UILights> dragLights;
    Ref<UIDragSplits> dragSplits;
    Ref<UVTimerText> split;                    // the large time
    Ref<engine::ui::sprite::Label> splitName;  // names the split whose time is shown
    Ref<Menu> splitMenu, gadgetMenu;
    Ref<engine::SceneObject> dragAi;                // holds the next ones; for races in which the computer drives
    std::vector<Ref<UIDragSplitsAI>> dragAISplits;  // one for each lane
    Ref<engine::ui::sprite::Label> tooEarly, timePenalty, advice;

    static UIDrag* Instance();  // nullptr: there is none

    // Shows a time for a moment, before the running time comes back. The name is English: "REACTION".
    void DisplaySplit(std::string_view text, std::string_view name);
    void DisplaySplit(const TrackNode&, std::string_view text);  // does the same for a gate with a split time
    void DisplayRunningTime(std::string_view text);
    void DisplayPenalty(std::string_view penaltyText);
    void TooEarly();
    // Tells the player what to do now. `seconds` 0: until the next advice
    void Advise(const LanguageKey&, float seconds = 0);
    void StopAdvising();
    void ShowGadget();  // the bar at the top, with its clock at zero
    void ShowTimers();
    void HideTimers();
    void UpdateAISplits(float currentTimeSpan, std::string_view timeString);
    void Reset();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UIDrag>&);

protected:
    void OnUpdateLanguage() override;

private:
    void RemoveTooEarly();
    void FitWindow();
    void FitAdvice();

    static inline Ref<UIDrag> instance_;

    float aspect_ = 16.f / 9;  // of the window for which all has its place
    Delayed hidePenalty_, hideAdvice_;
};

}  // namespace game
