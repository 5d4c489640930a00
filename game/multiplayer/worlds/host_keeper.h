#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/net/session/session.h"
#include "engine/scene/behaviour.h"

namespace game {

// Tells the backend every ten seconds that a world's session stands, while this player hosts it, so that others may join. It
// sits on the runner of free roam, and does nothing outside of worlds.
class BuildSessionHostKeeper final : public engine::Behaviour {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<BuildSessionHostKeeper>&);

    // Call it before the last player leaves: frees the world for others, once what was built in it is saved.
    static void ReleaseIfLastHost(const engine::NetworkSession*, engine::Task<> saving = {});

private:
    engine::Task<> Beat(std::string worldId, std::string session);

    double nextBeat_ = 0;
    bool warned_ = false;
};

}  // namespace game
