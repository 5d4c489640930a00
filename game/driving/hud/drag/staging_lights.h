#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "game/framework/ui/menu.h"

namespace engine::ui::sprite {
class Part;
}

namespace game {

// The tree at the start of a drag race: a column of lamps for each lane.
class StagingLights : public Menu {
public:
    enum class Lights { PreStage, Staged, Ready, Set, Go, Disqualified, None };
    enum class Side { Left, Right };
    using OnLightChanged = std::function<void(Side, Lights)>;
    // for each step of Lights, what is seen while its lamps are lit
    using Lamps = std::vector<engine::Ref<engine::ui::sprite::Part>>;

    Lamps leftLights, rightLights;

    void AddLightChangedDelegate(OnLightChanged);  // replaces all earlier listeners
    void AddMultipleLightChangedDelegate(OnLightChanged);
    void RemoveLightChangedDelegate() { onLightChanged_.clear(); }

    void Stage(Side, Lights);  // lights that lamp and tells the handlers, unless the side is there already
    void PreStage(float delay);
    void HideLight(Lights step) { Light(step, false); }

    void OnAwake() override;
    static void Describe(engine::Type<StagingLights>&);

protected:
    Lights StageOf(Side side) const { return stage_[std::size_t(side)]; }
    // The stage of both sides; nothing if they differ, which means that they wait
    std::optional<Lights> SharedStage() const;
    bool HasLasted(double seconds) const;  // whether so many seconds have passed since the last change
    void StageBoth(Lights);
    void Light(Lights step, bool lit);  // switches the lamps of this step on both sides
    void PutOut();                      // puts out all lamps and goes back to the beginning, without telling anybody
    virtual void PreStageDelayed();

    double startedStaging_ = 0;  // game time

private:
    void Shine(Side, Lights step, bool lit);

    std::vector<OnLightChanged> onLightChanged_;
    std::array<Lights, 2> stage_{Lights::None, Lights::None};
    std::optional<double> lastStageEntered_;
};

// Once armed, the lights run to green by themselves in 0.6 s. lights.Show(0.5f); lights.Drag(2.7f);
class UILights final : public StagingLights {
public:
    engine::Ref<engine::ui::sprite::Label> reactionGood, reactionBad;
    engine::Ref<engine::ui::sprite::Part> background;  // the panel behind the lamps

    void Show(float delay);  // shows the lights. Meanwhile the player has no respawn button
    void Hide(float delay);
    void Drag(float delay);  // the start sequence can begin after this delay
    void Staged(Side side) { Stage(side, Lights::Staged); }
    void React(bool good);   // comments on how quickly the player has started
    void Flash(float time);  // flashes the green lamps
    void Reset();

    void OnUpdate() override;
    static void Describe(engine::Type<UILights>&);

private:
    void After(float delay, std::function<void()>);
    void SetShown(bool);
    void HideReaction();
    engine::Task<void> FlashUntil(double flashTime);

    bool begin_ = false;
};

// A slower tree, which names each step and, at the right, rewards players for how they staged.
class UIDragLights final : public StagingLights {
public:
    enum class LightDescriptions { PreStage, Staged, BhpGained, Ready, Set, Go, Disqualified };

    std::vector<engine::Ref<engine::ui::sprite::Label>> descriptions;  // a label for each of LightDescriptions
    int earntBhp = 0;

    void Show(float duration, float delay) { Slide(110, duration, delay); }
    void Hide(float duration, float delay) { Slide(-110, duration, delay); }
    void Staged(Side);
    void ShowDescription(LightDescriptions);  // the text pulses, then fades out

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UIDragLights>&);

private:
    void PreStageDelayed() override;
    void Slide(float pixels, float duration, float delay);

    engine::Vec3 originalPosition_;  // the offset of its placement
};

}  // namespace game
