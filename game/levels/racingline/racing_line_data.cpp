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

namespace KRBRacingLine {

// Levels come from anybody, and every metre of a line costs a point and a ray.
constexpr int kLeastNodes = 4, kMostNodes = 4000;
constexpr float kLongestLine = 40'000;

// ---- For races

KRBRacingLine::RacingLine* RacingLineData::RacingLine() const {
    return m_racingLine->nodes.empty() ? nullptr : m_racingLine.Get();
}

std::vector<float> RacingLineData::GetMinSplits() const {
    return RacingLine() ? RacingLine()->CalculateSplitTimes() : std::vector<float>();
}

float RacingLineData::GetDifficulty(float racingLineLength) const {
    const float byLength =
        Lerp(MIN_DIFFICULTY, MAX_DIFFICULTY, Clamp01(std::log10(std::max(racingLineLength, 0.f) + 1) / 10));
    return (byLength + currentDifficulty) / 2;
}

// ---- All follows from what is saved

void RacingLineData::OnAwake() {
    splineRecorder->OnStartRecording.Add(this, &RacingLineData::OnStartRecording);
    splineRecorder->OnStopRecording.Add(this, &RacingLineData::OnStopRecording);
    splineRecorder->OnRecordCancel.Add(this, &RacingLineData::OnCancelRecording);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &RacingLineData::OnPlayStateChanged);
    Selection::OnSelectionChanged.Add(this, &RacingLineData::ShowEditableNodes);
    UndoManager::OnUndoRedo.Add(this, &RacingLineData::UpdateRacingline);
}

void RacingLineData::SetEditorSplineData(const std::vector<Vec3>& points) {
    float length = 0;
    for (std::size_t i = 1; i < points.size(); i++) length += Distance(points[i - 1], points[i]);
    const bool isSound = points.size() <= kMostNodes && length <= kLongestLine;  // no, if a number is not finite
    if (!isSound) Log::Warning("[LEVELEDITOR] A racing line is too long, and is left out.", this);
    splineRecorder->Spline.ControlPoints = isSound ? points : std::vector<Vec3>();
}

void RacingLineData::OnDataLoaded() {
    m_dragLineCreated.SetValue(Spline().Count() >= kLeastNodes);
    BaseInspectableData::OnDataLoaded();
    onChangeNodeCount.Raise();
}

// The handles are placed as seen from the saved pose: the object itself may get its pose before or after this.
void RacingLineData::ApplyPropertyChanges() {
    if (!GetObject().ActiveInHierarchy() || splineRecorder->IsRecording()) return;
    std::vector<Vec3> local;
    if (DragLineCreated())
        for (const Vec3 point : Spline().ControlPoints)
            local.push_back(Inverse(DragSpawnRotation) * (point - DragSpawnPosition));
    m_nodes->SetLocalPoints(local);
    RefreshAllNodes();
    ShowEditableNodes();
}

void RacingLineData::RefreshAllNodes() {
    builtAt_ = TransformState::Create(GetTransform());
    if (!DragLineCreated()) {
        m_racingLine->nodes.clear();
        return m_prefabs->Clear();
    }
    SavedTrackLength = std::trunc(Spline().Length());
    places_.HoldStart();
    places_.HoldFinish(Spline().Count());
    m_racingLine->nodes = MakeNodes(Spline(), places_, m_splitWidth);
    m_racingLine->RegenerateTrack();

    const auto preset = [](const Ref<GameObjectPropertyOptions>& list, std::string& key) -> RacingLineNodePrefabs::Preset {
        list->ValidateKey(key, "none");
        return list->TryFind(key) ? &(*list)[key].Data : nullptr;
    };
    const auto frame = [&](float place) { return GateFrame::At(Spline(), place); };
    m_prefabs->SetStartLine(preset(m_startLinePresets, m_startLinePresetKey), frame(places_.start));
    m_prefabs->SetSplitInstance(0, preset(m_splitPresets, m_splitOnePresetKey), frame(places_.firstSplit),
                                m_firstSplitWidth);
    m_prefabs->SetSplitInstance(1, preset(m_splitPresets, m_splitTwoPresetKey), frame(places_.secondSplit),
                                m_secondSplitWidth);
    m_prefabs->SetEndLine(preset(m_finishLinePresets, m_finishLinePresetKey), frame(places_.finish));
}

void RacingLineData::ShowEditableNodes() {
    m_nodes->Show(IsEditing() && (Selection::IsSelected(&GetObject()) || m_nodes->AnySelected()));
    if (splineRecorder->IsRecording() || (DragLineCreated() && IsEditing())) m_visual->TurnOnVisuals();
    else m_visual->TurnOffVisuals();
}

// ---- Moving the lane, or a point of it

void RacingLineData::OnLateUpdate() {
    if (IsEditing() && !IsLoadInProgress()) UpdateRacingline();
}

// These moves are in the history as those of objects, so the points need no entry of their own.
void RacingLineData::UpdateRacingline() {
    if (!DragLineCreated() || !ActiveAndEnabled()) return;
    const bool pointsMoved = !m_nodes->Match(Spline().ControlPoints);
    if (!pointsMoved && builtAt_ == TransformState::Create(GetTransform())) return;
    if (pointsMoved) splineRecorder->Spline.ControlPoints = m_nodes->WorldPoints();
    DragSpawnPosition = GetTransform().Position();
    DragSpawnRotation = GetTransform().Rotation();
    RefreshAllNodes();
    m_visual->TurnOnVisuals();
}

// ---- Another line

void RacingLineData::OnStartRecording() {
    previousState = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    m_prefabs->Clear();
    m_visual->TurnOnVisuals();
}

void RacingLineData::OnStopRecording() {
    places_ = GatePlaces::DefaultsFor(Spline().Count());
    m_firstSplitWidth = m_secondSplitWidth = SPLIT_DEFAULT_WIDTH;
    TakeNewLine();
}

void RacingLineData::CleanupEmptyLine() {
    previousState = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    splineRecorder->Spline.ControlPoints.clear();
    TakeNewLine();
}

// Level, towards the first point that is not right beside the first.
static Vec3 HeadingOf(std::span<const Vec3> points) {
    for (const Vec3 point : points)
        if (const Vec3 way = (point - points[0]) * Vec3{1, 0, 1}; Length(way) >= 0.1f) return Normalise(way);
    return {0, 0, 1};
}

void RacingLineData::CopyRacingLine(bool mirrored) {
    if (!pairedRacingLine || !pairedRacingLine->DragLineCreated()) return;
    const RacingLineData& source = *pairedRacingLine;
    const Vec3 aside = Cross(Vec3::Up(), HeadingOf(source.Spline().ControlPoints));
    const auto carried = [&](Vec3 way) { return mirrored ? way - aside * (2 * Dot(way, aside)) : way; };

    const auto step = UndoManager::BeginAggregationScope();
    previousState = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    const TransformState before = TransformState::Create(GetTransform());
    GetTransform().SetRotation(Quat::Look(carried(source.GetTransform().Forward()), carried(source.GetTransform().Up())));
    if (auto turn = TransformModificationCommand::TryCreateIfChanged(GetObject(), before))
        UndoManager::PushAction(std::move(turn));

    std::vector<Vec3> points = source.Spline().ControlPoints;
    for (Vec3& point : points) point = GetTransform().Position() + carried(point - source.GetTransform().Position());
    splineRecorder->Spline.ControlPoints = std::move(points);
    places_ = source.places_;
    m_firstSplitWidth = source.m_firstSplitWidth, m_secondSplitWidth = source.m_secondSplitWidth;
    m_startLinePresetKey = source.m_startLinePresetKey, m_finishLinePresetKey = source.m_finishLinePresetKey;
    m_splitOnePresetKey = source.m_splitOnePresetKey, m_splitTwoPresetKey = source.m_splitTwoPresetKey;
    TakeNewLine();
}

void RacingLineData::TakeNewLine() {
    DragSpawnPosition = GetTransform().Position();
    DragSpawnRotation = GetTransform().Rotation();
    m_dragLineCreated.SetValue(Spline().Count() >= kLeastNodes);
    Apply(ApplyChangeReason::None);
    DirtyInspector();
    OnCreateUndoCommand();
    onChangeNodeCount.Raise();
}

void RacingLineData::OnCreateUndoCommand() {
    const PropertyMaps now = SerializationHelper::SaveDataToPropertyMaps(GetObject());
    if (auto change = PropertyModificationCommand::TryCreateCommand(GetObject(), std::exchange(previousState, {}), now))
        UndoManager::PushAction(std::move(change));
}

// ---- In the inspector

void RacingLineData::OnPlayerButtonClick() { KRB::RuntimeEditor::SelectAndFocus(&GetObject()); }

Vec2 RacingLineData::SplitRanges() const { return {0, DragLineCreated() ? float(Spline().Count() - 3) : 0}; }

LanguageKey RacingLineData::GetInspectorGroupTitle() const {
    return LanguageKey("scene_racing_line_data_properties", "Racing Line {0}").With(LineNumber);
}

void RacingLineData::CreateControlsUI(SceneObject& parent) {
    using namespace InspectorControlFactory;
    const auto place = [&](std::string_view label, std::string_view member, std::function<void()> hold) {
        RangeProperty(*this, label, member, "SplitRanges", parent, {.onValueChange = std::move(hold)});
    };
    PresetProperty(*this, "Startline Preset", "m_startLinePresetKey", m_startLinePresets.Get(), parent);
    place("Start Line", "m_startSlide", [this] { places_.HoldStart(); });
    PresetProperty(*this, "Split One Preset", "m_splitOnePresetKey", m_splitPresets.Get(), parent);
    place("First Split Position", "m_firstSplit", [this] { places_.HoldFirstSplit(); });
    RangeProperty(*this, "First Split Width", "m_firstSplitWidth", 4, 8, parent);
    PresetProperty(*this, "Split Two Preset", "m_splitTwoPresetKey", m_splitPresets.Get(), parent);
    place("Second Split Position", "m_secondSplit", [this] { places_.HoldSecondSplit(); });
    RangeProperty(*this, "Second Split Width", "m_secondSplitWidth", 4, 8, parent);
    PresetProperty(*this, "Finishline Preset", "m_finishLinePresetKey", m_finishLinePresets.Get(), parent);
    place("Finish Line", "m_endSlide", [this] { places_.HoldFinish(Spline().Count()); });
}

void RacingLineData::Describe(Type<RacingLineData>& t) {
    using Self = RacingLineData;
    t.Name("RacingLineData").Base<BaseInspectableData>();
    t.With(InspectorOrderAttribute{51}, InspectableGroupingDynamicAttribute{"GetInspectorGroupTitle"});
    t.Field("m_dataGUID", &Self::m_dataGUID);
    t.Field("m_lineNumber", &Self::LineNumber);
    t.Field("pairedRacingLine", &Self::pairedRacingLine);
    t.Field("m_splineRecorder", &Self::splineRecorder);
    t.Field("m_racingLine", &Self::m_racingLine);
    t.Field("m_visual", &Self::m_visual);
    t.Field("m_prefabs", &Self::m_prefabs);
    t.Field("m_nodes", &Self::m_nodes);
    t.Field("m_splitPresets", &Self::m_splitPresets);
    t.Field("m_startLinePresets", &Self::m_startLinePresets);
    t.Field("m_finishLinePresets", &Self::m_finishLinePresets);
    t.Field("m_splitWidth", &Self::m_splitWidth);

    const InspectableConditionalAttribute withLine{"m_dragLineCreated"};
#define PLACE(part) \
    [](const Self& lane) { return lane.places_.part; }, [](Self& lane, float value) { lane.places_.part = value; }
    t.Property("m_startSlide", PLACE(start)).With(Saveable{"StartSlide"}, withLine);
    t.Property("m_firstSplit", PLACE(firstSplit)).With(Saveable{"FirstSplit"}, withLine);
    t.Property("m_secondSplit", PLACE(secondSplit)).With(Saveable{"SecondSplit"}, withLine);
    t.Property("m_endSlide", PLACE(finish)).With(Saveable{"EndSlide"}, withLine);
#undef PLACE
    t.Field("m_firstSplitWidth", &Self::m_firstSplitWidth).With(Saveable{"FirstSplitWidth"}, withLine);
    t.Field("m_secondSplitWidth", &Self::m_secondSplitWidth).With(Saveable{"SecondSplitWidth"}, withLine);
    t.Field("m_startLinePresetKey", &Self::m_startLinePresetKey).With(Saveable{"StartLinePresets"}, withLine);
    t.Field("m_splitOnePresetKey", &Self::m_splitOnePresetKey).With(Saveable{"SplitOnePresets"}, withLine);
    t.Field("m_splitTwoPresetKey", &Self::m_splitTwoPresetKey).With(Saveable{"SplitTwoPresets"}, withLine);
    t.Field("m_finishLinePresetKey", &Self::m_finishLinePresetKey).With(Saveable{"FinishLinePresets"}, withLine);
    t.Field("SavedTrackLength", &Self::SavedTrackLength).With(Saveable{"SavedLength"});
    t.Field("DragSpawnPosition", &Self::DragSpawnPosition).With(Saveable{"DragSpawnPosition"});
    t.Field("DragSpawnRotation", &Self::DragSpawnRotation).With(Saveable{"DragSpawnRotation"});
    t.Property("EditorSplineData", &Self::EditorSplineData, &Self::SetEditorSplineData).With(Saveable{"EditorSplineData"});

    t.Field("m_dragLineCreated", &Self::m_dragLineCreated).Passing();
    t.Property("SplitRanges", &Self::SplitRanges);
    t.Method("GetInspectorGroupTitle", &Self::GetInspectorGroupTitle);
}

}  // namespace KRBRacingLine
