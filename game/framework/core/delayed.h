#pragma once

#include <functional>
#include <memory>

#include "engine/scene/behaviour.h"

namespace game {

// An action that runs once, later, unless it is cancelled or its host is destroyed. All copies stand for the same action.
//     repair = Delayed::Seconds(*host, 2.5f, [this] { OfferRepair(); });
class Delayed {
public:
    Delayed() = default;  // without a function to run

    static Delayed Seconds(engine::Behaviour& host, float seconds, std::function<void()>);  // of game time
    static Delayed Frames(engine::Behaviour& host, float frames, std::function<void()>);    // halves to the even number

    void Run();     // calls the function now, unless it has been called
    void Cancel();  // the function won't be called
    bool Waiting() const;

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace game
