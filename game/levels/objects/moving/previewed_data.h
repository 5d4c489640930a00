#pragma once

#include "engine/core/task.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/viewport/selection_set.h"
#include "game/framework/ui/binding/observable_value.h"

namespace VYRGames::RuntimeEditor {

using namespace Inspector;

// Something that can move while game time stands still.
class IPreviewable {
public:
    virtual ~IPreviewable() = default;
    virtual void PreviewUpdate() = 0;  // by a frame of the unscaled clock
    virtual void PreviewReset() = 0;
};

// The data of a prop that can be shown in motion while the level is edited, for as long as it is selected.
class PreviewedData : public BaseInspectableData, public ISelectionCallbackReceiver {
public:
    void StartPreview();
    void StopPreview();
    bool IsPreviewing() const { return m_isPreviewing.Value(); }

    void SetSelected(bool) override;
    static void Describe(engine::Type<PreviewedData>&);

protected:
    void AddPreviewButtons(engine::SceneObject& parent);
    void OnEnableStateChanged(bool enabled) override;
    void OnDrawGizmo() override;

    bool m_isSelected = false;
    engine::Vec3 m_guidePosition, m_guideSize;  // of a box in its own space, drawn while it is selected

private:
    virtual void OnPreviewChanged(bool running) {}
    virtual void StepPreview() = 0;

    void SetPreviewing(bool);
    engine::Task<> RunPreview();

    ObservableBool m_isPreviewing{false}, m_isPreviewAvailable{true};
    engine::Routine m_preview;
};

}  // namespace VYRGames::RuntimeEditor
