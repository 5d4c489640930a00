#pragma once

#include <memory>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

// Shows an arena behind a menu, from its own camera point. The arena stands far from the showroom, and goes with this.
// However quickly the player steps, one is loaded at a time, and it ends on the one that was asked for last.
class SingleEventLevelController final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> levelCamera;  // off until there is something to see
    engine::Event<> onShown;                     // an arena has come into view

    void LoadSingleEventLevel(std::string levelID, bool unlocked);  // a locked arena is seen without its colours
    bool Loading() const;                                           // true while the arena that was asked for isn't seen yet
    void Cleanup();                                                 // removes the arena

    static engine::Task<> AllGone();  // waits until no arena is being loaded or unloaded, for any backdrop

    void OnDestroy() override { Cleanup(); }
    static void Describe(engine::Type<SingleEventLevelController>&);

private:
    struct Stage;

    static engine::Task<> Change(std::shared_ptr<Stage>);

    std::shared_ptr<Stage> stage_;  // exists longer than this object if an arena is still being loaded
};

}  // namespace game
