#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/framework/core/token_bucket.h"

namespace VYRGames::RuntimeEditor {

// On while the player looks through other cameras than the editor's: in a test drive, or in a preview.
class RuntimeEditorCameraEditMode {
    static inline constinit TokenBucket _bucket;

public:
    static TokenBucket::Token EnterCameraEditMode() { return _bucket.ObtainToken(); }  // on while any token is held
    static inline constinit engine::Event<bool>& OnStateChanged = _bucket.OnStateChanged;
};

// Lets a template follow that mode.
class CameraEditModeEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> m_onStateChanged;
    engine::WiredEvent<> m_onPlayStart, m_onPlayEnd;

    void EchoStateChangeCallback(bool state);
    void OnAwake() override;

    static void Describe(engine::Type<CameraEditModeEvents>&);
};

}  // namespace VYRGames::RuntimeEditor
