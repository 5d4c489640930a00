#include "game/levels/objects/moving/previewed_data.h"

#include "engine/core/wait.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/viewport/selection.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/tools/gizmos.h"

namespace game {

void PreviewedData::SetSelected(bool selected) {
    isSelected_ = Selection::IsSelected(&GetObject());
    if (!selected) StopPreview();
}

void PreviewedData::StartPreview() {
    if (!isSelected_ || IsPreviewing()) return;
    SetPreviewing(true);
    preview_ = StartRoutine(RunPreview());
}

void PreviewedData::StopPreview() {
    preview_.Stop();
    if (IsPreviewing()) SetPreviewing(false);
}

void PreviewedData::SetPreviewing(bool running) {
    isPreviewing_.SetValue(running);
    isPreviewAvailable_.SetValue(!running);
    OnPreviewChanged(running);
    DirtyInspector();
}

Task<> PreviewedData::RunPreview() {
    for (;;) {
        co_await At(Stage::End);
        StepPreview();
        co_await NextFrame();
    }
}

void PreviewedData::OnEnableStateChanged(bool enabled) {
    if (enabled) return RegisterGizmo();
    UnregisterGizmo();
    StopPreview();
}

void PreviewedData::OnDrawGizmo() {
    if (isSelected_ && guideSize_ != Vec3{}) DrawGuideBox(GetTransform(), guidePosition_, guideSize_);
}

void PreviewedData::AddPreviewButtons(SceneObject& parent) {
    const auto tint = [](InspectorButton& button) { button.ChangeGraphicColor(Colour32{253, 79, 30}); };
    Button(*this, "StartPreview", LanguageKey("Preview", "Preview"), parent);
    Button(*this, "StopPreview", LanguageKey("Stop Preview", "Stop Preview"), parent, {.onGetButton = tint});
}

void PreviewedData::Describe(Type<PreviewedData>& t) {
    t.Name("VYRGames.RuntimeEditor.PreviewedData").Base<BaseInspectableData>();
    t.Field("m_guidePosition", &PreviewedData::guidePosition_);
    t.Field("m_guideSize", &PreviewedData::guideSize_);
    t.Field("m_isPreviewing", &PreviewedData::isPreviewing_).Passing();
    t.Field("m_isPreviewAvailable", &PreviewedData::isPreviewAvailable_).Passing();
    t.Method("StartPreview", &PreviewedData::StartPreview).With(InspectableConditionalAttribute{"m_isPreviewAvailable"});
    t.Method("StopPreview", &PreviewedData::StopPreview).With(InspectableConditionalAttribute{"m_isPreviewing"});
}

}  // namespace game
