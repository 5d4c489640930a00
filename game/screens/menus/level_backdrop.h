#pragma once

#include <memory>
#include <string>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

// Shows an arena behind a menu, from its own camera point. The arena stands far from the showroom, and goes with this.
// However quickly the player steps, one is loaded at a time, and it ends on the one that was asked for last.
class SingleEventLevelController final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> levelCamera;  // off until there is something to see

    void LoadSingleEventLevel(std::string levelID, bool unlocked);  // a locked one is seen without its colours
    bool Loading() const;                                           // what is seen is not yet what was asked for
    void Cleanup();                                                 // no arena any more

    static engine::Task<> AllGone();  // until none is loaded or unloaded any more, for any backdrop

    void OnDestroy() override { Cleanup(); }
    static void Describe(engine::Type<SingleEventLevelController>&);

private:
    struct Stage;

    static engine::Task<> Change(std::shared_ptr<Stage>);

    std::shared_ptr<Stage> stage_;  // outlives this while an arena is on its way
};

}  // namespace game
