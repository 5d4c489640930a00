#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

// An ordered course of gates, laid along the route that the host has drawn, else as a loop around the event. The first
// through the last gate wins, and the others get a last call.
//
// A step is the passage through one gate: on a loop, gate 0 ends each lap; on an open course it is only the start.
class CheckpointRaceMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override;
    std::string WinConditionText() const override;
    float ActiveSeconds() const override { return 180; }
    bool ConsumesRouteAsPath() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void Setup(Context&) override;
    Vec3 GetStartPosition(const Context&, int joinIndex, int joinCount) const override;
    Quat GetStartRotation(const Context&, int joinIndex, int joinCount) const override;
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    bool IsComplete(Context&) const override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant&) const override;
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    static constexpr float kReach = 9, kCatchUpReach = 16;  // metres around a gate

    static int GateCount(const Context&);
    static int GatesPerLap(const Context&);
    static int TotalSteps(const Context&);
    static Vec3 GatePos(const Context& ctx, int gate) { return ctx.GetModePoint(gate); }
    static int LeaderSteps(const Context&);
    static float ReachRadius(const Participant&, int leaderSteps);  // wider for who is two steps behind
    static std::optional<Participant> TryGetFocus(const Context&);  // the player, else the leader
    static std::string SplitText(int tenths);                       // "+1.3s"

    enum class Fx : uint8_t {
        Cleared = 1,  // a: who; b: their steps * 100000 + tenths behind the first
        Finished = 2  // a: the player; b: their place
    };

private:
    static bool IsLoop(const Context&);
    static int LapCount(const Context&);
    static int TargetGate(const Context&, int step);
    static float SecondsToLastCall(const Context&);
    static int PositionOf(const Context&, const Participant&);
    static void LayRouteCourse(Context&);
    static void LayLoopCourse(Context&);
    static void ClearGate(Context&, int slot, Participant&, int step);
};

}  // namespace game
