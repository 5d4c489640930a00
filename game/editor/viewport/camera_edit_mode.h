#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// On while the player looks through other cameras than the editor's: in a test drive, or in a preview.
class RuntimeEditorCameraEditMode {
    static inline constinit TokenBucket bucket_;

public:
    // The mode is on as long as any token is held
    static TokenBucket::Token EnterCameraEditMode() { return bucket_.ObtainToken(); }
    static inline constinit engine::Event<bool>& onStateChanged = bucket_.onStateChanged;
};

// Lets a template follow the camera edit mode.
class CameraEditModeEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onStateChanged;
    engine::WiredEvent<> onPlayStart, onPlayEnd;

    void EchoStateChangeCallback(bool state);
    void OnAwake() override;

    static void Describe(engine::Type<CameraEditModeEvents>&);
};

}  // namespace game
