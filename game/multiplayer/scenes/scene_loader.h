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
    void OpenAnew(int scene);                     // what is in it must go, though the list goes on naming it
    engine::Task<> DrainPendingSceneLoadAsync();  // a load that has begun comes to its end

    void Begin(engine::NetworkSession&) override;
    void End(engine::NetworkSession&) override;
    bool Ready() override { return !switching_; }

    void OnLateUpdate() override;
    static void Describe(engine::Type<CustomSceneLoader>&);

private:
    struct Open {
        int number;
        engine::Scene scene;
        bool isOfSession;  // has networked objects, or a player's level, which are dead without
        engine::Ref<engine::NetworkSession> session;
        bool isOld = false;
    };

    bool IsLeftOver(const Open& one) const { return one.isOld || (one.isOfSession && one.session != runner_); }
    engine::Task<> Load(int scene);
    engine::Task<> Unload(Open);

    engine::Ref<engine::NetworkSession> runner_;
    std::vector<Open> open_;
    bool switching_ = false;
    std::optional<int> loading_;  // nothing too when that one has become old meanwhile
    double nextTry_ = 0;          // after a load that failed
};

}  // namespace game
