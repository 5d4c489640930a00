#pragma once

#include <functional>
#include <memory>

#include "engine/scene/behaviour.h"

namespace game {

// An action that runs once, later, unless it is cancelled or its host ends. Copies mean the same one.
//     repair = Delayed::Seconds(*host, 2.5f, [this] { OfferRepair(); });
class Delayed {
public:
    Delayed() = default;  // nothing to run

    static Delayed Seconds(engine::Behaviour& host, float seconds, std::function<void()>);  // of game time
    static Delayed Frames(engine::Behaviour& host, float frames, std::function<void()>);    // halves to the even number

    void Run();     // now, if it has not run yet
    void Cancel();  // it never runs
    bool Waiting() const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace game
