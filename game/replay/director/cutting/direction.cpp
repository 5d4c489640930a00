#include "game/replay/director/cutting/direction.h"

#include "game/replay/director/chance.h"

namespace game::directing {

constexpr float kStep = 0.25f;

float Direction::Roll(float x) const { return Hash(set.salt + x); }

float Direction::LaunchTime() const {
    float t = start;
    for (; t < end; t += kStep)
        for (int truck = 0; truck < set.footage.TruckCount(); truck++)
            if (Length(set.footage.Velocity(truck, t)) > kMoveSpeed) return t;
    return t;
}

Direction::Marks Direction::ClockMarks() const {
    Marks marks;
    bool wasRunning = false;
    for (float t = start; t <= end && !marks.horn; t += kStep) {
        bool countdown = false;
        const float clock = Recording().ClockAt(t, countdown);
        if (countdown && !marks.runStart) marks.runStart = t;
        if (countdown && clock <= 0 && wasRunning) marks.horn = t;
        wasRunning = countdown && clock > 0;
    }
    return marks;
}

std::optional<float> Direction::Finish() const {
    const auto finish = set.footage.FinishAt(set.focusTruck);
    return finish && *finish > start && *finish < end ? finish : std::nullopt;
}

}  // namespace game::directing
