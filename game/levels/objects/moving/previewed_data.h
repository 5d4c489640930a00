#pragma once

#include "engine/core/task.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/viewport/selection_set.h"
#include "game/framework/ui/binding/observable_value.h"

namespace game {

// Something that can move while game time stands still, as a preview.
class IPreviewable {
public:
    virtual ~IPreviewable() = default;
    virtual void PreviewUpdate() = 0;  // moves it on by a frame of unscaled time
    virtual void PreviewReset() = 0;
};

// The data of a prop that can be shown in motion while the level is edited, for as long as it is selected.
class PreviewedData : public BaseInspectableData, public ISelectionCallbackReceiver {
public:
    void StartPreview();
    void StopPreview();
    bool IsPreviewing() const { return isPreviewing_.Value(); }

    void SetSelected(bool) override;
    static void Describe(engine::Type<PreviewedData>&);

protected:
    void AddPreviewButtons(engine::SceneObject& parent);
    void OnEnableStateChanged(bool enabled) override;
    void OnDrawGizmo() override;

    bool isSelected_ = false;
    engine::Vec3 guidePosition_, guideSize_;  // a box in the object's own space, drawn while the object is selected

private:
    virtual void OnPreviewChanged(bool running) {}
    virtual void StepPreview() = 0;

    void SetPreviewing(bool);
    engine::Task<> RunPreview();

    ObservableBool isPreviewing_{false}, isPreviewAvailable_{true};
    engine::Routine preview_;
};

}  // namespace game
