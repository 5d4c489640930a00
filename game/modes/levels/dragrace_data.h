#pragma once

#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/racingline/racing_line_data.h"

namespace game {

// A race on two lanes. Their lines are recorded by driving, or copied from each other.
class DragraceData final : public GameModeData {
public:
    std::vector<Ref<RacingLineData>> racingDatas;  // the two lanes
    bool collisionPenaltyToggle = false;
    float collisionPenaltySeconds = 1;  // added for each loose prop that the truck hits

    // Chooses one of the lanes that have a line; -1: by lot. Returns nullptr if there is no such lane.
    RacingLineData* SetSpawnPoint(int index = -1) const;
    int ConditionAmountCallback() const { return int(LanesWithLine().size()); }

    // Lanes count from 0. Both ask before they replace a line.
    void GenerateRacingLine(int lane);
    void GenerateFirstRacingLine();
    void CopyFirstRacingLine(int source, int target, bool mirrored);

    int PlayerCount() const override { return 2; }
    LanguageKey Lacks() const override;
    std::string DataGuid() const override { return "scene_dragrace_data"; }
    std::string GamemodeTag() const override { return "DRAGRACE"; }
    void ApplyPropertyChanges() override;
    void OnDataLoadCompleted(bool) override;
    void OnAwake() override;

    static void Describe(engine::Type<DragraceData>&);

private:
    std::vector<RacingLineData*> LanesWithLine() const;
    void CheckLanes();
    void DisplayPopup(int target);
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;

    // These follow from the lanes, and decide which rows are shown. "SetUp": this line is to be made next.
    ObservableBool firstTrackSetUp_{true}, secondTrackSetUp_, firstDragLineCreated_, secondDragLineCreated_;
    bool dragraceToggle_ = false;  // the level has both lanes

    bool firstLineCopied_ = false, secondLineCopied_ = false, flipFirstToggle_ = false,
         flipSecondToggle_ = false;  // only stored; no code uses them
};

}  // namespace game
