#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/framework/scene/hierarchy.h"
#include "game/framework/ui/binding/observable_value.h"
#include "game/levels/racingline/line_gizmos.h"
#include "game/levels/racingline/line_markers.h"

namespace game {

// One lane of a drag race in a player's level, on the object where its truck starts. Only the points of its line and the
// places of its gates are saved; the racing line, markers and handles are made from them. RuntimeEditor/Lanes/lane contains
// everything.
class RacingLineData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;
    static constexpr float SPLIT_DEFAULT_WIDTH = 4.37f, MIN_DIFFICULTY = 1, MAX_DIFFICULTY = 3;

    std::string dataGUID;
    int lineNumber = 1;
    Ref<RacingLineData> pairedRacingLine;
    Ref<SplineRecorder> splineRecorder;

    // Raised when the lane gets another line or loses its line, also by a load, an undo or a redo
    engine::Event<> onChangeNodeCount;

    bool DragLineCreated() const { return dragLineCreated_.Value(); }
    float TrackLength() const { return DragLineCreated() ? savedTrackLength_ : 0; }  // whole metres
    game::RacingLine* RacingLine() const;  // nullptr: it has none, or the lane has not been switched on yet
    std::vector<float> GetMinSplits() const;

    // How hard the computer drives here, from 1 to 3. It grows with the player's wins.
    float GetDifficulty(float racingLineLength) const;
    void IncreaseSetDifficulty() { currentDifficulty_ = std::min(currentDifficulty_ + 1, MAX_DIFFICULTY); }
    void SetDefaultDifficulty() { currentDifficulty_ = MIN_DIFFICULTY; }

    // Each of these adds one undo step, and so does the end of a recording: see EditTrackModeRunner.
    void CopyRacingLine(bool mirrored);  // copies line and gates of the paired lane. Does nothing if that lane has none
    void CleanupEmptyLine();             // takes the line away

    void OnPlayerButtonClick();  // selects the lane, which shows its rows and handles

    std::string DataGuid() const override { return "scene_dragrace_data_" + dataGUID; }
    std::string GlobalSettingsTag() const override { return "RACELINE"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDataLoaded() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<RacingLineData>&);

private:
    const SplineCatmullRom& Spline() const { return splineRecorder->spline; }
    std::vector<Vec3> EditorSplineData() const { return Spline().controlPoints; }
    void SetEditorSplineData(const std::vector<Vec3>&);
    engine::Vec2 SplitRanges() const;
    LanguageKey GetInspectorGroupTitle() const;

    void OnStartRecording();
    void OnStopRecording();
    void OnCancelRecording() { Apply(ApplyChangeReason::None); }
    void OnPlayStateChanged(bool) { ShowEditableNodes(); }
    void OnLevelEdited() { groundChanged_ = true; }

    void TakeNewLine();
    void OnCreateUndoCommand();
    void UpdateRacingline();
    void RefreshAllNodes();
    void PlaceGates();
    void ShowEditableNodes();

    // Set by the template
    Ref<game::RacingLine> racingLine_;
    Ref<RacingLineVisualGizmos> visual_;
    Ref<RacingLineNodePrefabs> prefabs_;
    Ref<DraggableNodes> nodes_;
    Ref<GameObjectPropertyOptions> splitPresets_, startLinePresets_, finishLinePresets_;
    float splitWidth_ = 20;  // metres, for the gates that the referee watches

    // Saved, in addition to the points
    GatePlaces places_;
    float firstSplitWidth_ = SPLIT_DEFAULT_WIDTH, secondSplitWidth_ = SPLIT_DEFAULT_WIDTH;  // from the middle to each post
    std::string startLinePresetKey_, splitOnePresetKey_, splitTwoPresetKey_, finishLinePresetKey_;
    float savedTrackLength_ = 0;
    Vec3 dragSpawnPosition_;  // position of this object that the saved points refer to
    engine::Quat dragSpawnRotation_;

    ObservableBool dragLineCreated_;
    PropertyMaps previousState_;  // the state before the present edit
    TransformState builtAt_;      // the pose of this object when the gates were placed
    bool groundChanged_ = false;  // something was edited, so the ground may have changed
    float currentDifficulty_ = MIN_DIFFICULTY;
};

}  // namespace game
