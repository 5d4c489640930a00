#include "game/levels/racingline/racing_line_data.h"

#include <cmath>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/play_mode.h"
#include "game/editor/undo/modification_commands.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

// Levels come from strangers, and every metre of a line costs memory and a ray.
constexpr int kLeastNodes = 4, kMostNodes = 4000;
constexpr float kLongestLine = 40'000;

// ---- For races

game::RacingLine* RacingLineData::RacingLine() const { return racingLine_->nodes.empty() ? nullptr : racingLine_.Get(); }

std::vector<float> RacingLineData::GetMinSplits() const {
    return RacingLine() ? RacingLine()->CalculateSplitTimes() : std::vector<float>();
}

float RacingLineData::GetDifficulty(float racingLineLength) const {
    const float byLength =
        Lerp(MIN_DIFFICULTY, MAX_DIFFICULTY, Clamp01(std::log10(std::max(racingLineLength, 0.f) + 1) / 10));
    return (byLength + currentDifficulty_) / 2;
}

// ---- Building the lane from what is saved

void RacingLineData::OnAwake() {
    splineRecorder->onStartRecording.Add(this, &RacingLineData::OnStartRecording);
    splineRecorder->onStopRecording.Add(this, &RacingLineData::OnStopRecording);
    splineRecorder->onRecordCancel.Add(this, &RacingLineData::OnCancelRecording);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &RacingLineData::OnPlayStateChanged);
    Selection::OnSelectionChanged.Add(this, &RacingLineData::ShowEditableNodes);
    UndoManager::OnUndoRedo.Add(this, &RacingLineData::UpdateRacingline);
    UndoManager::OnBuffersModified.Add(this, &RacingLineData::OnLevelEdited);
}

void RacingLineData::SetEditorSplineData(const std::vector<Vec3>& points) {
    float length = 0;
    for (std::size_t i = 1; i < points.size(); i++) length += Distance(points[i - 1], points[i]);
    const bool isSound = points.size() <= kMostNodes && length <= kLongestLine;  // also false if a number is not finite
    if (!isSound) Log::Warning("[LEVELEDITOR] A racing line is too long, and is left out.", this);
    splineRecorder->spline.controlPoints = isSound ? points : std::vector<Vec3>();
}

void RacingLineData::OnDataLoaded() {
    dragLineCreated_.SetValue(Spline().Count() >= kLeastNodes);
    BaseInspectableData::OnDataLoaded();
    onChangeNodeCount.Raise();
}

// The handles are placed relative to the saved pose, since the object itself may get its pose earlier or later.
void RacingLineData::ApplyPropertyChanges() {
    if (!GetObject().ActiveInHierarchy() || splineRecorder->IsRecording()) return;
    std::vector<Vec3> local;
    if (DragLineCreated())
        for (const Vec3 point : Spline().controlPoints)
            local.push_back(Inverse(dragSpawnRotation_) * (point - dragSpawnPosition_));
    nodes_->SetLocalPoints(local);
    RefreshAllNodes();
    ShowEditableNodes();
}

void RacingLineData::RefreshAllNodes() {
    builtAt_ = TransformState::Create(GetTransform());
    if (!DragLineCreated()) {
        racingLine_->nodes.clear();
        return prefabs_->Clear();
    }
    savedTrackLength_ = std::trunc(Spline().Length());
    places_.HoldStart();
    places_.HoldFinish(Spline().Count());
    racingLine_->nodes = MakeNodes(Spline(), places_, splitWidth_);
    racingLine_->RegenerateTrack();
    PlaceGates();
}

void RacingLineData::PlaceGates() {
    const auto preset = [](const Ref<GameObjectPropertyOptions>& list, std::string& key) -> RacingLineNodePrefabs::Preset {
        list->ValidateKey(key, "none");
        return list->TryFind(key) ? &(*list)[key].data : nullptr;
    };
    const auto frame = [&](float place) { return GateFrame::At(Spline(), place); };
    prefabs_->SetStartLine(preset(startLinePresets_, startLinePresetKey_), frame(places_.start));
    prefabs_->SetSplitInstance(0, preset(splitPresets_, splitOnePresetKey_), frame(places_.firstSplit), firstSplitWidth_);
    prefabs_->SetSplitInstance(1, preset(splitPresets_, splitTwoPresetKey_), frame(places_.secondSplit), secondSplitWidth_);
    prefabs_->SetEndLine(preset(finishLinePresets_, finishLinePresetKey_), frame(places_.finish));
}

void RacingLineData::ShowEditableNodes() {
    nodes_->Show(IsEditing() && (Selection::IsSelected(&GetObject()) || nodes_->AnySelected()));
    if (splineRecorder->IsRecording() || (DragLineCreated() && IsEditing())) visual_->TurnOnVisuals();
    else visual_->TurnOffVisuals();
}

// ---- Moving the lane, or a point of it

void RacingLineData::OnLateUpdate() {
    if (!IsEditing() || IsLoadInProgress()) return;
    UpdateRacingline();
    if (std::exchange(groundChanged_, false) && DragLineCreated()) PlaceGates();
}

// Moves of the object are in the history already, so the points need no entry of their own.
void RacingLineData::UpdateRacingline() {
    if (!DragLineCreated() || !ActiveAndEnabled()) return;
    const bool pointsMoved = !nodes_->Match(Spline().controlPoints);
    if (!pointsMoved && builtAt_ == TransformState::Create(GetTransform())) return;
    if (pointsMoved) splineRecorder->spline.controlPoints = nodes_->WorldPoints();
    dragSpawnPosition_ = GetTransform().Position();
    dragSpawnRotation_ = GetTransform().Rotation();
    RefreshAllNodes();
    visual_->TurnOnVisuals();
}

// ---- Giving the lane another line

void RacingLineData::OnStartRecording() {
    previousState_ = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    prefabs_->Clear();
    visual_->TurnOnVisuals();
}

void RacingLineData::OnStopRecording() {
    places_ = GatePlaces::DefaultsFor(Spline().Count());
    firstSplitWidth_ = secondSplitWidth_ = SPLIT_DEFAULT_WIDTH;
    TakeNewLine();
}

void RacingLineData::CleanupEmptyLine() {
    previousState_ = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    splineRecorder->spline.controlPoints.clear();
    TakeNewLine();
}

// The direction of the line's start, without its slope. Points right beside the start are skipped.
static Vec3 HeadingOf(std::span<const Vec3> points) {
    for (const Vec3 point : points)
        if (const Vec3 way = (point - points[0]) * Vec3{1, 0, 1}; Length(way) >= 0.1f) return Normalise(way);
    return {0, 0, 1};
}

void RacingLineData::CopyRacingLine(bool mirrored) {
    if (!pairedRacingLine || !pairedRacingLine->DragLineCreated()) return;
    const RacingLineData& source = *pairedRacingLine;
    const Vec3 aside = Cross(Vec3::Up(), HeadingOf(source.Spline().controlPoints));
    const auto carried = [&](Vec3 way) { return mirrored ? way - aside * (2 * Dot(way, aside)) : way; };

    const auto step = UndoManager::BeginAggregationScope();
    previousState_ = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    const TransformState before = TransformState::Create(GetTransform());
    GetTransform().SetRotation(Quat::Look(carried(source.GetTransform().Forward()), carried(source.GetTransform().Up())));
    if (auto turn = TransformModificationCommand::TryCreateIfChanged(GetObject(), before))
        UndoManager::PushAction(std::move(turn));

    std::vector<Vec3> points = source.Spline().controlPoints;
    for (Vec3& point : points) point = GetTransform().Position() + carried(point - source.GetTransform().Position());
    splineRecorder->spline.controlPoints = std::move(points);
    places_ = source.places_;
    firstSplitWidth_ = source.firstSplitWidth_, secondSplitWidth_ = source.secondSplitWidth_;
    startLinePresetKey_ = source.startLinePresetKey_, finishLinePresetKey_ = source.finishLinePresetKey_;
    splitOnePresetKey_ = source.splitOnePresetKey_, splitTwoPresetKey_ = source.splitTwoPresetKey_;
    TakeNewLine();
}

void RacingLineData::TakeNewLine() {
    dragSpawnPosition_ = GetTransform().Position();
    dragSpawnRotation_ = GetTransform().Rotation();
    dragLineCreated_.SetValue(Spline().Count() >= kLeastNodes);
    Apply(ApplyChangeReason::None);
    DirtyInspector();
    OnCreateUndoCommand();
    onChangeNodeCount.Raise();
}

void RacingLineData::OnCreateUndoCommand() {
    const PropertyMaps now = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    if (auto change = PropertyModificationCommand::TryCreateCommand(GetObject(), std::exchange(previousState_, {}), now))
        UndoManager::PushAction(std::move(change));
}

// ---- In the inspector

// Moves the camera to the start of the lane, since the middle of a long lane would leave the start and its handles outside
// the picture.
void RacingLineData::OnPlayerButtonClick() {
    constexpr float kAround = 8;  // metres
    SelectAndFocus(&GetObject(), Bounds{GetTransform().Position(), Vec3::One() * kAround});
}

Vec2 RacingLineData::SplitRanges() const { return {0, DragLineCreated() ? float(Spline().Count() - 3) : 0}; }

LanguageKey RacingLineData::GetInspectorGroupTitle() const {
    return LanguageKey("scene_racing_line_data_properties", "Racing Line {0}").With(lineNumber);
}

void RacingLineData::CreateControlsUI(SceneObject& parent) {
    using namespace InspectorControlFactory;
    const auto place = [&](std::string_view label, std::string_view member, std::function<void()> hold) {
        RangeProperty(*this, label, member, "SplitRanges", parent, {.onValueChange = std::move(hold)});
    };
    PresetProperty(*this, "Startline Preset", "m_startLinePresetKey", startLinePresets_.Get(), parent);
    place("Start Line", "m_startSlide", [this] { places_.HoldStart(); });
    PresetProperty(*this, "Split One Preset", "m_splitOnePresetKey", splitPresets_.Get(), parent);
    place("First Split Position", "m_firstSplit", [this] { places_.HoldFirstSplit(); });
    RangeProperty(*this, "First Split Width", "m_firstSplitWidth", 4, 8, parent);
    PresetProperty(*this, "Split Two Preset", "m_splitTwoPresetKey", splitPresets_.Get(), parent);
    place("Second Split Position", "m_secondSplit", [this] { places_.HoldSecondSplit(); });
    RangeProperty(*this, "Second Split Width", "m_secondSplitWidth", 4, 8, parent);
    PresetProperty(*this, "Finishline Preset", "m_finishLinePresetKey", finishLinePresets_.Get(), parent);
    place("Finish Line", "m_endSlide", [this] { places_.HoldFinish(Spline().Count()); });
}

void RacingLineData::Describe(Type<RacingLineData>& t) {
    using Self = RacingLineData;
    t.Name("RacingLineData").Base<BaseInspectableData>();
    t.With(InspectorOrderAttribute{51}, InspectableGroupingDynamicAttribute{"GetInspectorGroupTitle"});
    t.Field("m_dataGUID", &Self::dataGUID);
    t.Field("m_lineNumber", &Self::lineNumber);
    t.Field("pairedRacingLine", &Self::pairedRacingLine);
    t.Field("m_splineRecorder", &Self::splineRecorder);
    t.Field("m_racingLine", &Self::racingLine_);
    t.Field("m_visual", &Self::visual_);
    t.Field("m_prefabs", &Self::prefabs_);
    t.Field("m_nodes", &Self::nodes_);
    t.Field("m_splitPresets", &Self::splitPresets_);
    t.Field("m_startLinePresets", &Self::startLinePresets_);
    t.Field("m_finishLinePresets", &Self::finishLinePresets_);
    t.Field("m_splitWidth", &Self::splitWidth_);

    const InspectableConditionalAttribute withLine{"m_dragLineCreated"};
#define PLACE(part) \
    [](const Self& lane) { return lane.places_.part; }, [](Self& lane, float value) { lane.places_.part = value; }
    t.Property("m_startSlide", PLACE(start)).With(Saveable{"StartSlide"}, withLine);
    t.Property("m_firstSplit", PLACE(firstSplit)).With(Saveable{"FirstSplit"}, withLine);
    t.Property("m_secondSplit", PLACE(secondSplit)).With(Saveable{"SecondSplit"}, withLine);
    t.Property("m_endSlide", PLACE(finish)).With(Saveable{"EndSlide"}, withLine);
#undef PLACE
    t.Field("m_firstSplitWidth", &Self::firstSplitWidth_).With(Saveable{"FirstSplitWidth"}, withLine);
    t.Field("m_secondSplitWidth", &Self::secondSplitWidth_).With(Saveable{"SecondSplitWidth"}, withLine);
    t.Field("m_startLinePresetKey", &Self::startLinePresetKey_).With(Saveable{"StartLinePresets"}, withLine);
    t.Field("m_splitOnePresetKey", &Self::splitOnePresetKey_).With(Saveable{"SplitOnePresets"}, withLine);
    t.Field("m_splitTwoPresetKey", &Self::splitTwoPresetKey_).With(Saveable{"SplitTwoPresets"}, withLine);
    t.Field("m_finishLinePresetKey", &Self::finishLinePresetKey_).With(Saveable{"FinishLinePresets"}, withLine);
    t.Field("SavedTrackLength", &Self::savedTrackLength_).With(Saveable{"SavedLength"});
    t.Field("DragSpawnPosition", &Self::dragSpawnPosition_).With(Saveable{"DragSpawnPosition"});
    t.Field("DragSpawnRotation", &Self::dragSpawnRotation_).With(Saveable{"DragSpawnRotation"});
    t.Property("EditorSplineData", &Self::EditorSplineData, &Self::SetEditorSplineData).With(Saveable{"EditorSplineData"});

    t.Field("m_dragLineCreated", &Self::dragLineCreated_).Passing();
    t.Property("SplitRanges", &Self::SplitRanges);
    t.Method("GetInspectorGroupTitle", &Self::GetInspectorGroupTitle);
}

}  // namespace game
