#pragma once

#include "game/run/run.h"
#include "game/run/scripts/local_host.h"
#include "game/run/scripts/truck_news.h"

namespace game {

class TruckRoot;

// One match of a scripted mode for a single player: points, rounds, countdown, timer, and the computer's trucks.
class ScriptedMatch final : public LocalMatchHost {
public:
    using Truck = game::Truck;
    using Pose = RunPlace::Pose;

    std::function<void(bool)> allowPlayer;  // decides whether the player can drive
    std::function<void(Truck winner)> ended;

    void Add(TruckRoot&, Pose spawn);  // it stands still until a countdown is over
    void Tick(float dt);               // each frame, from the start of the mode to its end
    void SendBack(Truck);              // puts the truck back to where it started
    void NoteHit(Truck, Truck by, float impact);

    Truck LastHitBy(Truck) const override;
    int Points(Truck truck) const override { return Of(truck) ? Of(truck)->points : 0; }
    bool IsEliminated(Truck truck) const override { return Of(truck) && Of(truck)->eliminated; }

    int RoundCount() const override { return roundCount_; }
    void SetRoundCount(int count) override { roundCount_ = count; }
    float RoundTime() const override { return roundTime_; }
    void SetRoundTime(float seconds) override { roundTime_ = seconds; }
    int Round() const override { return round_; }
    bool Running() const override { return running_; }
    float TimeLeft() const override { return timer_.value_or(0); }

    void AdvanceLoopAfter(float seconds) override { advance_ = seconds; }
    void NextRound() override { round_++, ResetParticipants(); }
    void ResetParticipants() override;
    void Countdown(int seconds) override;
    void EndRound() override;
    void StartTimer(float seconds) override { timer_ = std::max(0.f, seconds); }
    void StopTimer() override { timer_.reset(); }
    void AddPoints(Truck, int points) override;
    void Eliminate(Truck) override;
    void End(Truck winner) override;

private:
    struct Participant {
        engine::Ref<TruckRoot> car;
        Pose spawn;
        int points = 0;
        bool eliminated = false, finished = false;
        engine::Ref<engine::SceneObject> hitBy{};
        double hitAt = 0;
        std::vector<engine::Transform*> checkpoints = {};  // checkpoints that the player has passed
    };

    Participant* Of(Truck) const;
    void SetControls(const Participant&, bool on);
    void Listen(TruckRoot&);
    void ListenToCourse();
    void TickCountdown(float dt);
    void Go();

    mutable std::deque<Participant> participants_;
    std::vector<engine::Subscription> listeners_;
    std::vector<TruckNews> news_;
    std::vector<std::function<void()>> untold_;  // scripts hear them in the next Tick, never inside a step of the physics
    int roundCount_ = 0, round_ = 0, shownSecond_ = 0;
    float roundTime_ = 0;
    bool running_ = false, over_ = false, hasGone_ = false;
    std::optional<float> countdown_, timer_, advance_;  // seconds left
};

}  // namespace game
