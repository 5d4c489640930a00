#pragma once

#include <optional>
#include <string>

#include "engine/core/maths.h"
#include "game/modes/roam/event_state.h"
#include "game/multiplayer/truck/network_truck.h"

namespace engine {
class NetworkObject;
class SceneObject;
}  // namespace engine

namespace game {

// A truck, as the rules of an event see it.
struct EventTruck {
    engine::Vec3 position;
    engine::Quat rotation;
    engine::Vec3 velocity;  // m/s
    int moves = 0;          // counts placements: after one, a flight or a run that was measured is worth nothing
    NetworkTruck::TrickStats tricks = {};
    const engine::SceneObject* object = nullptr;  // rays that start at the truck must ignore this object

    engine::Vec3 Forward() const { return rotation * engine::Vec3::Forward(); }
    engine::Vec3 Up() const { return rotation * engine::Vec3::Up(); }
    float Speed() const { return Length(velocity); }
};

// All that an event knows of the world, and all it may keep: the same on every peer, and whoever becomes the host goes on from
// it. Only the host's writes count; elsewhere they do nothing.
class IFreeroamEventContext {
public:
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;
    using Flag = FreeroamParticipantFlags;

    static constexpr int kParticipants = 16, kObjectives = 32, kModeData = 32, kModePoints = 16, kStrokePoints = 48;

    // ---- Time. Deadlines are ticks, which are above 0 and equal on all peers
    virtual int CurrentTick() const = 0;
    virtual double TickSeconds() const = 0;
    virtual FreeroamEventPhase Phase() const = 0;
    virtual int PhaseStartTick() const = 0;
    virtual int PhaseEndTick() const = 0;
    int SecondsToTicks(double seconds) const { return engine::RoundToInt(seconds / TickSeconds()); }
    float TicksToSeconds(double ticks) const { return float(ticks * TickSeconds()); }
    // The tick that is so many seconds away.
    int In(double seconds) const { return CurrentTick() + SecondsToTicks(seconds); }
    // The seconds until this tick; 0: it has passed
    float Until(int tick) const { return std::max(0.f, TicksToSeconds(double(tick) - CurrentTick())); }
    float Since(int tick) const { return TicksToSeconds(double(CurrentTick()) - tick); }
    float PhaseElapsedSeconds() const { return Since(PhaseStartTick()); }
    float PhaseSecondsRemaining() const { return Until(PhaseEndTick()); }
    bool IsActive() const { return Phase() == FreeroamEventPhase::Active; }

    // ---- Place
    virtual Vec3 EventCenter() const = 0;
    virtual float EventRadius() const = 0;
    virtual void SetEventArea(Vec3 centre, float radius) = 0;
    virtual Vec3 StartAnchor() const = 0;  // where it was placed; the first point of a route
    virtual FreeroamFormation Formation() const = 0;
    virtual EventFormat Format() const = 0;
    virtual int StrokePointCount() const = 0;  // how many points the route has that the host drew
    virtual Vec3 StrokePoint(int index) const = 0;
    virtual Vec3 PickRandomGroundPoint(float radius) const = 0;  // open ground around the anchor

    // ---- The event's own numbers and points. All are 0 when it begins, and those out of range read as 0
    virtual int GetModeData(int index) const = 0;
    virtual void SetModeData(int index, int value) = 0;
    virtual Vec3 GetModePoint(int index) const = 0;
    virtual void SetModePoint(int index, Vec3) = 0;

    // ---- Who takes part
    virtual std::optional<EventParticipant> TryGetParticipant(int slot) const = 0;  // none: nobody has this place
    virtual void SetParticipant(int slot, const EventParticipant&) = 0;
    virtual int LocalSlot() const = 0;  // -1: the player does not take part
    virtual std::string GetParticipantName(const EventParticipant&) const = 0;
    bool IsLocal(const EventParticipant&) const;  // false for bots
    std::optional<EventParticipant> TryGetLocalParticipant() const { return TryGetParticipant(LocalSlot()); }

    // Places of those who play, by number:  for (int slot : ctx.JoinedSlots()) ...
    // Each is looked at when its turn comes, so records may change on the way.
    struct Slots;
    Slots JoinedSlots(bool includeEliminated = false) const;

    // ---- Their trucks
    virtual std::optional<EventTruck> TruckOf(const EventParticipant&) const = 0;
    virtual NetworkTruck* TryGetParticipantTruck(const EventParticipant&) const = 0;  // for effects; nullptr: none
    virtual void MoveTruck(const EventParticipant&, Vec3, Quat) = 0;                  // the truck is at rest there

    // ---- Things in the world: see event_objects.h
    // nullptr: this peer isn't the host, or there are too many already
    virtual engine::NetworkObject* SpawnObjective(const engine::SceneObject* from, Vec3, Quat = {}) = 0;
    virtual engine::NetworkObject* TryGetObjective(
        int index) const = 0;  // nullptr: there is none, or it has not arrived yet
    virtual int ObjectiveCount() const = 0;
    virtual void DespawnAllObjectives() = 0;

    // ---- Messages. What the codes mean is the event's own
    virtual void SendModeAction(uint8_t action, int argument = 0) = 0;              // from a player to the rules
    virtual void BroadcastModeFx(uint8_t code, Vec3 at, int a = 0, int b = 0) = 0;  // from the rules to everybody's visuals

protected:
    ~IFreeroamEventContext() = default;
};

struct IFreeroamEventContext::Slots {
    struct Step {
        const Slots* slots;
        int slot;

        int operator*() const { return slot; }
        Step& operator++() { return slot = slots->From(slot + 1), *this; }
        bool operator==(const Step& other) const { return slot == other.slot; }
    };
    const IFreeroamEventContext& context;
    bool includeEliminated;

    Step begin() const { return {this, From(0)}; }
    Step end() const { return {this, kParticipants}; }

private:
    int From(int slot) const;
};

inline IFreeroamEventContext::Slots IFreeroamEventContext::JoinedSlots(bool includeEliminated) const {
    return {*this, includeEliminated};
}

}  // namespace game
