#pragma once

#include "engine/core/event.h"
#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// The frame around the account's panels; ParseAccountAPI::OpenLoginMenu makes one.
class LoginMenu final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> deleteTab;  // only shown to signed-in players
    engine::Ref<canvas::Selectable> first;       // selected when the menu opens, so that keys work

    void Close();
    void SignOutAndClose();

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kSignIn;
    static void Describe(engine::Type<LoginMenu>&);

private:
    engine::Subscription otherServer_;
};

}  // namespace game
