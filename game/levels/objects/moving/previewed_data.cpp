#include "game/levels/objects/moving/previewed_data.h"

#include "engine/core/wait.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/viewport/selection.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/tools/gizmos.h"

namespace VYRGames::RuntimeEditor {

void PreviewedData::SetSelected(bool selected) {
    m_isSelected = Selection::IsSelected(&GetObject());
    if (!selected) StopPreview();
}

void PreviewedData::StartPreview() {
    if (!m_isSelected || IsPreviewing()) return;
    SetPreviewing(true);
    m_preview = StartRoutine(RunPreview());
}

void PreviewedData::StopPreview() {
    m_preview.Stop();
    if (IsPreviewing()) SetPreviewing(false);
}

void PreviewedData::SetPreviewing(bool running) {
    m_isPreviewing.SetValue(running);
    m_isPreviewAvailable.SetValue(!running);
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
    if (m_isSelected && m_guideSize != Vec3{}) game::DrawGuideBox(GetTransform(), m_guidePosition, m_guideSize);
}

void PreviewedData::AddPreviewButtons(SceneObject& parent) {
    const auto tint = [](InspectorButton& button) { button.ChangeGraphicColor(Colour32{253, 79, 30}); };
    Button(*this, "StartPreview", LanguageKey("Preview", "Preview"), parent);
    Button(*this, "StopPreview", LanguageKey("Stop Preview", "Stop Preview"), parent, {.onGetButton = tint});
}

void PreviewedData::Describe(Type<PreviewedData>& t) {
    t.Name("VYRGames.RuntimeEditor.PreviewedData").Base<BaseInspectableData>();
    t.Field("m_guidePosition", &PreviewedData::m_guidePosition);
    t.Field("m_guideSize", &PreviewedData::m_guideSize);
    t.Field("m_isPreviewing", &PreviewedData::m_isPreviewing).Passing();
    t.Field("m_isPreviewAvailable", &PreviewedData::m_isPreviewAvailable).Passing();
    t.Method("StartPreview", &PreviewedData::StartPreview).With(InspectableConditionalAttribute{"m_isPreviewAvailable"});
    t.Method("StopPreview", &PreviewedData::StopPreview).With(InspectableConditionalAttribute{"m_isPreviewing"});
}

}  // namespace VYRGames::RuntimeEditor
