#include "game/editor/handles/input_settings.h"

#include "engine/assets/preferences.h"
#include "engine/types/type.h"

namespace game {

bool InputSettings::Setting::Set(bool to) {
    engine::Preferences::Set(key, int(to));
    return std::exchange(on, to) != to;
}

void InputSettings::SetObjectSnapping(bool on) {
    if (objectSnapping_.Set(on)) onObjectSnappingChanged.Raise(on);
}
void InputSettings::SetTransformInWorldSpace(bool on) {
    if (transformInWorldSpace_.Set(on)) onTransformInWorldSpaceChanged.Raise(on);
}
void InputSettings::SetTransformFromCenterPoint(bool on) {
    if (transformFromCenterPoint_.Set(on)) onTransformFromCenterPointChanged.Raise(on);
}

void InputSettings::OnStart() {
    if (!invokeEventsOnStart) return;
    onObjectSnappingChanged.Raise(ObjectSnapping());
    onTransformInWorldSpaceChanged.Raise(TransformInWorldSpace());
    onTransformFromCenterPointChanged.Raise(TransformFromCenterPoint());
}

void InputSettings::Describe(engine::Type<InputSettings>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.InputSettings").Base<Behaviour>();
    t.Field("m_invokeEventsOnStart", &InputSettings::invokeEventsOnStart);
    t.Field("m_onObjectSnappingChanged", &InputSettings::onObjectSnappingChanged);
    t.Field("m_onTransformInWorldSpaceChanged", &InputSettings::onTransformInWorldSpaceChanged);
    t.Field("m_onTransformFromCenterPointChanged", &InputSettings::onTransformFromCenterPointChanged);
    t.Method("SetObjectSnapping", &InputSettings::SetObjectSnapping);
    t.Method("SetTransformInWorldSpace", &InputSettings::SetTransformInWorldSpace);
    t.Method("SetTransformFromCenterPoint", &InputSettings::SetTransformFromCenterPoint);
    t.Method("ToggleObjectSnapping", &InputSettings::ToggleObjectSnapping);
    t.Method("ToggleTransformInWorldSpace", &InputSettings::ToggleTransformInWorldSpace);
    t.Method("ToggleTransformFromCenterPoint", &InputSettings::ToggleTransformFromCenterPoint);
}

}  // namespace game
