#pragma once

#include "game/modes/roam/event_mode.h"
#include "game/modes/roam/event_world_kit.h"

namespace game {

// The visible side of one kind of event, on every peer, from its announcement until its results are gone. It reads the same
// context as the rules, but changes nothing there.
class EventModeVisuals {
public:
    using Vec3 = engine::Vec3;
    using Phase = FreeroamEventPhase;
    using Context = IFreeroamEventContext;
    using Participant = EventParticipant;
    using Flag = FreeroamParticipantFlags;

    virtual ~EventModeVisuals() = default;

    virtual void OnInit() {}  // create here what exists as long as the event does
    virtual void OnPhaseChanged(Phase) {}
    virtual void Tick(float seconds) {}                            // called each frame, after everything else has moved
    virtual void OnPhysics(float seconds) {}                       // called in each physics step, for forces that last
    virtual void OnModeFx(uint8_t code, Vec3 at, int a, int b) {}  // from BroadcastModeFx

    // Only called by the object that hosts the events.
    void Begin(Context&, std::string_view name);
    void Frame(float seconds);

protected:
    static Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
    Context& Ctx() const { return *context_; }
    EventWorldKit& Kit() const { return *kit_; }

private:
    Context* context_ = nullptr;
    std::unique_ptr<EventWorldKit> kit_;
    int lastPhase_ = -1;
};

}  // namespace game
