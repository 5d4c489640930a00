#pragma once

#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/session/session.h"
#include "engine/scene/scenes.h"

namespace game {

// Opens and closes what the session's scene list says, one scene after the other. Without a session everything goes.
class CustomSceneLoader final : public engine::Behaviour, public engine::SceneKeeper {
public:
    static inline constinit engine::Event<int> onSceneLoadAction;  // the number of a scene that stands now

    bool Has(int scene) const;
    void OpenAnew(int scene);  // loads the scene again, since its content must go although the list still contains it
    engine::Task<> DrainPendingSceneLoadAsync();  // waits until a load that has begun is complete

    void Begin(engine::NetworkSession&) override;
    void End(engine::NetworkSession&) override;
    bool Ready() override { return !switching_; }

    void OnLateUpdate() override;
    static void Describe(engine::Type<CustomSceneLoader>&);

private:
    struct Open {
        int number;
        engine::Scene scene;
        bool isOfSession;  // the scene has networked objects, or a player's level, which don't work without a session
        engine::Ref<engine::NetworkSession> session;
        bool isOld = false;
    };

    bool IsLeftOver(const Open& one) const { return one.isOld || (one.isOfSession && one.session != runner_); }
    engine::Task<> Load(int scene);
    engine::Task<> Unload(Open);

    engine::Ref<engine::NetworkSession> runner_;
    std::vector<Open> open_;
    bool switching_ = false;
    std::optional<int> loading_;  // also empty if the load has become pointless in the meantime
    double nextTry_ = 0;          // when it tries again after a failed load
};

}  // namespace game
