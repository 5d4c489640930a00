#include "game/editor/handles/input_settings.h"

#include "engine/assets/preferences.h"
#include "engine/types/type.h"

namespace VYRGames::RuntimeEditor::Handles {

bool InputSettings::Setting::Set(bool to) {
    engine::Preferences::Set(key, int(to));
    return std::exchange(on, to) != to;
}

void InputSettings::SetObjectSnapping(bool on) {
    if (_objectSnapping.Set(on)) m_onObjectSnappingChanged.Raise(on);
}
void InputSettings::SetTransformInWorldSpace(bool on) {
    if (_transformInWorldSpace.Set(on)) m_onTransformInWorldSpaceChanged.Raise(on);
}
void InputSettings::SetTransformFromCenterPoint(bool on) {
    if (_transformFromCenterPoint.Set(on)) m_onTransformFromCenterPointChanged.Raise(on);
}

void InputSettings::OnStart() {
    if (!m_invokeEventsOnStart) return;
    m_onObjectSnappingChanged.Raise(ObjectSnapping());
    m_onTransformInWorldSpaceChanged.Raise(TransformInWorldSpace());
    m_onTransformFromCenterPointChanged.Raise(TransformFromCenterPoint());
}

void InputSettings::Describe(engine::Type<InputSettings>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.InputSettings").Base<Behaviour>();
    t.Field("m_invokeEventsOnStart", &InputSettings::m_invokeEventsOnStart);
    t.Field("m_onObjectSnappingChanged", &InputSettings::m_onObjectSnappingChanged);
    t.Field("m_onTransformInWorldSpaceChanged", &InputSettings::m_onTransformInWorldSpaceChanged);
    t.Field("m_onTransformFromCenterPointChanged", &InputSettings::m_onTransformFromCenterPointChanged);
    t.Method("SetObjectSnapping", &InputSettings::SetObjectSnapping);
    t.Method("SetTransformInWorldSpace", &InputSettings::SetTransformInWorldSpace);
    t.Method("SetTransformFromCenterPoint", &InputSettings::SetTransformFromCenterPoint);
    t.Method("ToggleObjectSnapping", &InputSettings::ToggleObjectSnapping);
    t.Method("ToggleTransformInWorldSpace", &InputSettings::ToggleTransformInWorldSpace);
    t.Method("ToggleTransformFromCenterPoint", &InputSettings::ToggleTransformFromCenterPoint);
}

}  // namespace VYRGames::RuntimeEditor::Handles
