#include "game/editor/viewport/camera_edit_mode.h"

#include "engine/types/type.h"

namespace VYRGames::RuntimeEditor {

void CameraEditModeEvents::OnAwake() {
    RuntimeEditorCameraEditMode::OnStateChanged.Add(this, &CameraEditModeEvents::EchoStateChangeCallback);
}

void CameraEditModeEvents::EchoStateChangeCallback(bool state) {
    m_onStateChanged.Raise(state);
    (state ? m_onPlayStart : m_onPlayEnd).Raise();
}

void CameraEditModeEvents::Describe(engine::Type<CameraEditModeEvents>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraEditModeEvents").Base<Behaviour>();
    t.Field("m_onStateChanged", &CameraEditModeEvents::m_onStateChanged);
    t.Field("m_onPlayStart", &CameraEditModeEvents::m_onPlayStart);
    t.Field("m_onPlayEnd", &CameraEditModeEvents::m_onPlayEnd);
}

}  // namespace VYRGames::RuntimeEditor
