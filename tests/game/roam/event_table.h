#pragma once

#include <map>

#include "engine/net/session/network_object.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_mode.h"
#include "tests/engine_test.h"

namespace game {

// A stand-in for a world, to test the rules of events. It has trucks that the test places where it wants. Objects that an
// event creates are real, in a session of their own.
//     TagMode tag;
//     const int a = Join({0, 0, 0}), b = Join({10, 0, 0});
//     Begin(tag);
//     Play(tag, 4);                     // seconds
//     trucks[b].position = {3, 0, 0};
class EventTable : public engine::EngineTest, public IFreeroamEventContext {
protected:
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;

    EventTable() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    struct Effect {
        uint8_t code;
        Vec3 at;
        int a, b;
    };
    std::array<EventParticipant, kParticipants> participants = {};
    std::map<int, EventTruck> trucks;  // by the player's seat
    std::vector<Effect> effects;
    FreeroamEventPhase phase = FreeroamEventPhase::Joining;
    Vec3 centre, anchor;
    float radius = 35;
    int tick = 100, phaseStart = 100, phaseEnd = 100, local = -1;
    EventFormat format = EventFormat::At(0);
    FreeroamFormation formation = FreeroamFormation::Circle;
    std::vector<Vec3> stroke;

    int Join(Vec3 position, bool bot = false) {
        int slot = 0;
        while (!participants[std::size_t(slot)].IsEmpty()) slot++;
        EventParticipant& one = participants[std::size_t(slot)];
        if (bot) one.entity = {uint32_t(slot + 1)};
        else one.player = {slot + 1};
        one.flags = bot ? Flag::Joined | Flag::Bot : Flag::Joined;
        trucks[slot].position = position;
        return slot;
    }
    EventParticipant& At(int slot) { return participants[std::size_t(slot)]; }

    void Begin(EventModeBase& mode) {
        mode.Setup(*this);
        phase = FreeroamEventPhase::Active;
        phaseStart = tick, phaseEnd = In(mode.ActiveSeconds());
        mode.OnActiveStart(*this);
    }
    void Play(EventModeBase& mode, double seconds) {
        for (const int last = In(seconds); tick < last; tick++) {
            mode.Tick(*this);
            if (session_) Frame();  // moves the session's objects
        }
    }

    int CurrentTick() const override { return tick; }
    double TickSeconds() const override { return 1 / 32.0; }
    FreeroamEventPhase Phase() const override { return phase; }
    int PhaseStartTick() const override { return phaseStart; }
    int PhaseEndTick() const override { return phaseEnd; }
    Vec3 EventCenter() const override { return centre; }
    float EventRadius() const override { return radius; }
    void SetEventArea(Vec3 newCentre, float newRadius) override { centre = newCentre, radius = newRadius; }
    Vec3 StartAnchor() const override { return anchor; }
    FreeroamFormation Formation() const override { return formation; }
    EventFormat Format() const override { return format; }
    int StrokePointCount() const override { return int(stroke.size()); }
    Vec3 StrokePoint(int index) const override { return stroke.at(std::size_t(index)); }
    Vec3 PickRandomGroundPoint(float) const override { return anchor; }
    int GetModeData(int index) const override { return data_.at(std::size_t(index)); }
    void SetModeData(int index, int value) override { data_.at(std::size_t(index)) = value; }
    Vec3 GetModePoint(int index) const override { return points_.at(std::size_t(index)); }
    void SetModePoint(int index, Vec3 point) override { points_.at(std::size_t(index)) = point; }
    std::optional<EventParticipant> TryGetParticipant(int slot) const override {
        if (slot < 0 || slot >= kParticipants || participants[std::size_t(slot)].IsEmpty()) return {};
        return participants[std::size_t(slot)];
    }
    void SetParticipant(int slot, const EventParticipant& one) override { participants.at(std::size_t(slot)) = one; }
    int LocalSlot() const override { return local; }
    std::string GetParticipantName(const EventParticipant& one) const override {
        return "P" + std::to_string(one.player.number);
    }
    std::optional<EventTruck> TruckOf(const EventParticipant& one) const override {
        for (const auto& [slot, truck] : trucks)
            if (participants[std::size_t(slot)].SameAs(one)) return truck;
        return {};
    }
    NetworkTruck* TryGetParticipantTruck(const EventParticipant&) const override { return nullptr; }
    void MoveTruck(const EventParticipant& one, Vec3 where, Quat heading) override {
        for (auto& [slot, truck] : trucks)
            if (At(slot).SameAs(one)) truck.position = where, truck.rotation = heading, truck.velocity = {}, truck.moves++;
    }
    engine::NetworkObject* SpawnObjective(const engine::SceneObject* from, Vec3 at, Quat rotation) override {
        things_.emplace_back(&Session().Spawn(*from, at, rotation));
        return things_.back().Get();
    }
    engine::NetworkObject* TryGetObjective(int index) const override {
        return index < 0 || index >= ObjectiveCount() ? nullptr : things_[std::size_t(index)].Get();
    }
    int ObjectiveCount() const override { return int(things_.size()); }
    void DespawnAllObjectives() override {
        for (const auto& thing : std::exchange(things_, {})) Session().Despawn(*thing);
    }
    void SendModeAction(uint8_t, int) override {}
    void BroadcastModeFx(uint8_t code, Vec3 at, int a, int b) override { effects.push_back({code, at, a, b}); }

private:
    engine::NetworkSession& Session() {
        if (session_) return *session_;
        session_ = &engine::SceneObject::Create("Session").Add<engine::NetworkSession>();
        for (const auto start = session_->Start({.name = "table"}); !start.Done();) Frame();
        return *session_;
    }

    std::array<int, kModeData> data_ = {};
    std::array<Vec3, kModePoints> points_ = {};
    engine::Ref<engine::NetworkSession> session_;
    std::vector<engine::Ref<engine::NetworkObject>> things_;
};

// For events that have no header of their own.
class CatalogEventTable : public EventTable {
protected:
    std::unique_ptr<EventModeBase> mode;

    void Begin(FreeroamEventType type) {
        mode = FreeroamEventCatalog::Create(type);
        EventTable::Begin(*mode);
    }
    void Play(double seconds) { EventTable::Play(*mode, seconds); }
};

}  // namespace game
