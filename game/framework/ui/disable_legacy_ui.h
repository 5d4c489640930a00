#pragma once

#include "engine/scene/behaviour.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// Asks the sprite menus and the driving controls to step aside, for as long as anybody holds a token. As a component it
// holds one while it is enabled; popups have one.
class DisableLegacyUI final : public engine::Behaviour {
public:
    static TokenBucket::Token DisableUI() { return Bucket().ObtainToken(); }
    static bool WantsDisableLegacyUI() { return Bucket().AnyTokensActive(); }
    static engine::Event<bool>& OnWantsDisableLegacyUIChanged() { return Bucket().OnStateChanged; }

    void OnEnable() override { m_token = DisableUI(); }
    void OnDisable() override { m_token.Dispose(); }

    static void Describe(engine::Type<DisableLegacyUI>&);

private:
    static TokenBucket& Bucket();

    TokenBucket::Token m_token;
};

}  // namespace game
