#pragma once

#include <array>

#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/objects/course/start_checks.h"

namespace game {
class LavaData;

// A course from a start to a finish, within a time. Four checks keep it from being saved or played while it makes no sense.
class PointToPointData : public GameModeData {
public:
    int timeLimit = 120, twoStarsTimeLimit = 105;  // seconds
    Ref<engine::SceneObject> startPosition, finishTriggerData;
    Ref<engine::Transform> positionsParent;  // the parent of the triggers that the level's maker adds
    Ref<StartRestartOverlapChecker> startRestartOverlapChecker;
    Ref<StartFinishOverlapChecker> startFinishOverlapChecker;
    Ref<StartAboveLavaChecker> startAboveLavaChecker;
    Ref<FinishTriggerOverlapChecker> finishTriggerOverlapChecker;

    int TimeLimit() const;
    int TwoStarsTimeLimit() const { return twoStarsTimeLimit; }
    bool AllowPointToPoint() const;  // true: the course has passed all checks
    void ClampTimeLimits();
    void EditPositions(int index);  // selects the start, the finish, a new checkpoint, a new restart area

    void ApplyPropertyChanges() override;
    void OnAwake() override;

    static void Describe(engine::Type<PointToPointData>&);

protected:
    void CreateControlsUI_PointToPoint(engine::SceneObject& parent);

private:
    std::array<SaveBlocker*, 4> Checks() const;
    engine::Task<> ValidateSaveBlockers();
    void ShowWarnings(bool = false);
    void AddTrigger(const char* path, const char* name);

    int buttonGridCount_ = 4;
    Ref<engine::SceneObject> startRestartOverlapWarning_, startOutOfBoundsWarning_, startFinishOverlapWarning_,
        finishRestartOverlapWarning_;
    engine::Task<> validating_;
};

// A course from a start to a finish over lava, which may rise.
class FloorIsLavaData final : public PointToPointData {
public:
    static constexpr float LAVA_RISING_SPEED_MULTIPLIER = 0.1f;

    bool enableRisingLava = false;
    float risingLavaSpeed = 0;
    Ref<LavaData> lava;

    std::string DataGuid() const override { return "scene_floorIsLava_data"; }
    std::string GamemodeTag() const override { return "FLOORISLAVA"; }
    LanguageKey Lacks() const override;
    void ShowExclusiveProps(bool isSelectedGamemode) override;
    void ApplyPropertyChanges() override;

    static void Describe(engine::Type<FloorIsLavaData>&);

private:
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;

    Ref<canvas::CanvasGroup> risingLavaSubContent_;
};

}  // namespace game
