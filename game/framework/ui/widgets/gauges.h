#pragma once

#include <vector>

#include "engine/core/curve.h"
#include "engine/scene/behaviour.h"
#include "engine/ui/edges.h"
#include "game/framework/ui/canvas_names.h"

// Progress bars.
namespace game {

class ProgressBar : public engine::Behaviour {
public:
    float Progress() const { return progress_; }
    void SetProgress(float);  // values are limited to 0 to 1

    void OnEnable() override { OnProgressChanged(); }
    static void Describe(engine::Type<ProgressBar>&);

protected:
    virtual void OnProgressChanged() = 0;

private:
    float progress_ = 0;
};

// Shows the progress by filling its images.
class ProgressBarMasked final : public ProgressBar {
public:
    engine::Ref<canvas::Image> barGraphic, mask;

    static void Describe(engine::Type<ProgressBarMasked>&);

private:
    void OnProgressChanged() override;
};

// Shows the progress by the width and colour of a bar on a background.
class ProgressBarSliced final : public ProgressBar {
public:
    engine::Ref<canvas::RectTransform> background;
    engine::Ref<canvas::Graphic> bar;
    engine::ui::Edges padding;
    engine::Gradient barGradient;

    static void Describe(engine::Type<ProgressBarSliced>&);

private:
    void OnProgressChanged() override;
};

// A row of images of which the first few are filled. It takes the place of all children of its object.
class SegmentedBar final : public engine::Behaviour {
public:
    engine::Ref<engine::Sprite> startSegmentFilled, middleSegmentFilled, endSegmentFilled;
    engine::Ref<engine::Sprite> startSegmentUnfilled, middleSegmentUnfilled, endSegmentUnfilled;

    int MaxSegments() const { return maxSegments_; }
    void SetMaxSegments(int);
    int CurrentSegments() const { return currentSegments_; }
    void SetCurrentSegments(int);

    void OnStart() override;
    static void Describe(engine::Type<SegmentedBar>&);

private:
    std::vector<engine::Ref<canvas::Image>> segments_;
    int maxSegments_ = 10, currentSegments_ = 0;
};

// Turns its object, also while the game is paused.
class UISpinner final : public engine::Behaviour {
public:
    float cycleTime = 1;       // seconds a turn
    bool useDiscrete = false;  // true: it turns in steps of `interval`
    float interval = 10;       // degrees

    float AngleAt(double seconds) const;

    void OnUpdate() override;
    static void Describe(engine::Type<UISpinner>&);
};

}  // namespace game
