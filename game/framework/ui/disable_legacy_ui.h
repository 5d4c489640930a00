#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// Asks the sprite menus and the driving controls to step aside, for as long as anybody holds a token. As a component it
// holds one while it is enabled; popups have such a component.
class DisableLegacyUI final : public engine::Behaviour {
public:
    static TokenBucket::Token DisableUI() { return Bucket().ObtainToken(); }
    static bool WantsDisableLegacyUI() { return Bucket().AnyTokensActive(); }
    static engine::Event<bool>& OnWantsDisableLegacyUIChanged() { return Bucket().onStateChanged; }

    void OnEnable() override { token_ = DisableUI(); }
    void OnDisable() override { token_.Dispose(); }

    static void Describe(engine::Type<DisableLegacyUI>&);

private:
    static TokenBucket& Bucket();

    TokenBucket::Token token_;
};

}  // namespace game
