#pragma once

#include "game/modes/roam/event_visuals.h"

namespace game {

// A zone that goes to another place every 30 seconds. The next place is known ahead, and shown shortly before.
struct MovingZone {
    static constexpr float kEvery = 30, kPreview = 5;  // seconds

    int moveData, nextPoint;  // where the event keeps the tick of the next move, and the next place
    float apart;              // metres from one place to the next, if there is such ground

    // At the event's anchor. The event's area stays as it is: the zone moves within it.
    static void Place(IFreeroamEventContext&, float radius);

    void Begin(IFreeroamEventContext&) const;
    float Tick(IFreeroamEventContext&) const;  // seconds since it came to its place; moves it when it is time

    float SecondsToMove(const IFreeroamEventContext& ctx) const { return ctx.Until(ctx.GetModeData(moveData)); }
    bool WillMove(const IFreeroamEventContext&) const;  // false if the event ends before that
    std::optional<engine::Vec3> Preview(const IFreeroamEventContext&) const;
    engine::Vec3 ForBots(IFreeroamEventContext&, float leaveEarly) const;

private:
    void Plan(IFreeroamEventContext&, engine::Vec3 from, float seconds) const;
    void KeepFromWaiting(IFreeroamEventContext&) const;
};

// The next place as a ghost, and a pulse when the zone has moved. The zone itself looks as its event wants.
class MovingZoneVisuals {
public:
    MovingZoneVisuals(EventWorldKit&, float radius);
    void Tick(const NetworkEventZone*, std::optional<engine::Vec3> next);  // call it each frame. nullptr: nothing is shown

private:
    EventWorldKit& kit_;
    const float radius_;
    EventRing& ring_;
    EventBeam& beam_;
    int segment_ = -1;
};

}  // namespace game
