#pragma once

#include <string_view>
#include <vector>

#include "engine/ui/canvas/handlers.h"
#include "game/driving/racingline/racing_line.h"
#include "game/framework/core/delayed.h"
#include "game/framework/ui/menu.h"

namespace game {

class UITimerCountUp;
class UVTimerText;

inline constexpr float kSplitHold = 1.5f;  // seconds for which a split hides the running time

// The clock of a drag race, and who leads. It feeds the times of UIDrag.
class UIDragSplits final : public Menu {
public:
    using Label = engine::ui::sprite::Label;

    // Set by the template. The mode writes the best time and the reaction.
    engine::Ref<UVTimerText> bestTime, totalTime, reaction;
    engine::Ref<Label> position, lead, leadLabel;  // "1st", "12", "M"

    float timePenalty = 0;          // seconds, added to the race time
    int currentSplit = 0;           // splits and finishes that were passed
    bool allowSplitUpdate = false;  // true: the large time follows the clock

    void Begin(double time);   // `time`: the game time of the green light
    void ManualFixedUpdate();  // call it in each physics step
    void CheckpointReached(const TrackNode&);
    void Reset();
    float TimeSinceStart() const;                        // seconds, without the penalty
    float RaceTime() const { return currentTimeSpan_; }  // time with the penalty, as of the last step

    void Positions(float player, float competitor, float trackLength);  // shares of the track; metres
    void UpdateLead();

    void Show(float delay);
    void Hide(float delay);
    void FadeIn(Label&, float delay, float duration);   // the panel comes with the label
    void FadeOut(Label&, float delay, float duration);  // the panel fades out with the label

    void OnAwake() override {}  // does nothing, so that this isn't one of the menus that are found by name
    static void Describe(engine::Type<UIDragSplits>&);

private:
    void ShowAfter(float delay, bool shown);
    void AllowSplitUpdate(float delay);

    double startTime_ = 0, lastDisplayRefresh_ = 0;
    float currentTimeSpan_ = 0;
    bool allowUpdate_ = false;  // true while the clock runs
    int currentPosition_ = 0;   // 0: not shown yet
    float leadMetres_ = 0;
};

// The time of a truck that the computer drives.
class UIDragSplitsAI final : public engine::Behaviour {
public:
    engine::Ref<UVTimerText> splitAI;
    bool allowToUpdate = false;  // true while it shows the time. The mode sets it at the green light
    float currentTime = 0;

    void CheckpointReached(const TrackNode&, float time);
    void DisplaySplit(std::string_view text);

    static void Describe(engine::Type<UIDragSplitsAI>&);

private:
    Delayed cooldown_;
    bool allowUpdate_ = false;  // true until this truck has finished
};

// A board of times with a stopwatch of its own.
class UIDragTime final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::ui::sprite::Label>> splits;
    engine::Ref<engine::ui::sprite::Label> totalTime, bestTime;
    engine::Ref<UITimerCountUp> totalTimer;

    static UIDragTime* Instance();  // nullptr: there is none
    void Drag(int time);            // the stopwatch runs for so many seconds at most

    void OnAwake() override;
    static void Describe(engine::Type<UIDragTime>&);
};

// Tells whether a pointer is dragging this element of a canvas.
class UIDragState final : public engine::Behaviour,
                          public engine::ui::canvas::BeginDragHandler,
                          public engine::ui::canvas::EndDragHandler {
public:
    bool isDragging = false;

    void OnBeginDrag(engine::ui::canvas::PointerEvent&) override { isDragging = true; }
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override { isDragging = false; }
    static void Describe(engine::Type<UIDragState>&);
};

}  // namespace game
