#include "game/editor/viewport/camera_edit_mode.h"

#include "engine/types/type.h"

namespace game {

void CameraEditModeEvents::OnAwake() {
    RuntimeEditorCameraEditMode::onStateChanged.Add(this, &CameraEditModeEvents::EchoStateChangeCallback);
}

void CameraEditModeEvents::EchoStateChangeCallback(bool state) {
    onStateChanged.Raise(state);
    (state ? onPlayStart : onPlayEnd).Raise();
}

void CameraEditModeEvents::Describe(engine::Type<CameraEditModeEvents>& t) {
    t.Name("VYRGames.RuntimeEditor.CameraEditModeEvents").Base<Behaviour>();
    t.Field("m_onStateChanged", &CameraEditModeEvents::onStateChanged);
    t.Field("m_onPlayStart", &CameraEditModeEvents::onPlayStart);
    t.Field("m_onPlayEnd", &CameraEditModeEvents::onPlayEnd);
}

}  // namespace game
