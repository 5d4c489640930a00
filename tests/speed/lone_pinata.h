#pragma once

#include <array>

#include "game/modes/roam/event_visuals.h"
#include "game/modes/roam/events/pinata_smash.h"

namespace game::speed {

// The piñata of free roam, hanging as it does during the event, but without any players.
class LonePinata final : public IFreeroamEventContext {
public:
    explicit LonePinata(Vec3 spot) : spot_(spot), visuals_(pinata_smash::PinataSmashMode().MakeVisuals()) {
        data_[pinata_smash::kHealth] = data_[pinata_smash::kFull] = 16;
        data_[pinata_smash::kNumber] = 1;
        visuals_->Begin(*this, "Event");
    }
    void Frame(float seconds) { visuals_->Frame(seconds); }

    int CurrentTick() const override { return 100; }
    double TickSeconds() const override { return 1 / 32.0; }
    FreeroamEventPhase Phase() const override { return FreeroamEventPhase::Active; }
    int PhaseStartTick() const override { return 1; }
    int PhaseEndTick() const override { return 100'000; }
    Vec3 EventCenter() const override { return spot_; }
    float EventRadius() const override { return 60; }
    void SetEventArea(Vec3, float) override {}
    Vec3 StartAnchor() const override { return spot_; }
    FreeroamFormation Formation() const override { return FreeroamFormation::Circle; }
    EventFormat Format() const override { return EventFormat::At(0); }
    int StrokePointCount() const override { return 0; }
    Vec3 StrokePoint(int) const override { return {}; }
    Vec3 PickRandomGroundPoint(float) const override { return spot_; }
    int GetModeData(int index) const override { return data_.at(std::size_t(index)); }
    void SetModeData(int, int) override {}
    Vec3 GetModePoint(int index) const override { return index == pinata_smash::kPinata ? spot_ : Vec3(); }
    void SetModePoint(int, Vec3) override {}
    std::optional<EventParticipant> TryGetParticipant(int) const override { return {}; }
    void SetParticipant(int, const EventParticipant&) override {}
    int LocalSlot() const override { return -1; }
    std::string GetParticipantName(const EventParticipant&) const override { return {}; }
    std::optional<EventTruck> TruckOf(const EventParticipant&) const override { return {}; }
    NetworkTruck* TryGetParticipantTruck(const EventParticipant&) const override { return nullptr; }
    void MoveTruck(const EventParticipant&, Vec3, Quat) override {}
    engine::NetworkObject* SpawnObjective(const engine::SceneObject*, Vec3, Quat) override { return nullptr; }
    engine::NetworkObject* TryGetObjective(int) const override { return nullptr; }
    int ObjectiveCount() const override { return 0; }
    void DespawnAllObjectives() override {}
    void SendModeAction(uint8_t, int) override {}
    void BroadcastModeFx(uint8_t, Vec3, int, int) override {}

private:
    const Vec3 spot_;
    std::array<int, kModeData> data_ = {};
    std::unique_ptr<EventModeVisuals> visuals_;
};

}  // namespace game::speed
