#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

// Flights anywhere count by their way over the ground; more for a landing in the bullseye, which moves, and for who is behind
// the best so far. The longest rated one wins, and the longest measured one is a record. Lengths are decimetres.
class LongestJump2MinMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override;
    std::string WinConditionText() const override;
    bool ContributesRecord() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 24; }

    void Setup(Context&) override;
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant&) const override;
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    struct Mark {  // the best rated jump
        Participant holder;
        int dm;
        Vec3 from, to;
    };
    static constexpr float kBullseye = 10;
    static std::optional<Mark> TryGetMark(const Context&);
    static bool IsAirborne(const Participant& p) { return p.role & kAirborne; }
    static Vec3 TakeoffPoint(const Participant& p, float y) { return {float(p.aux2) / 10, y, float(p.aux3) / 10}; }
    static std::string InUnits(int dm);

    // Sent with each rated landing, for its place. a: the length; b: the jumper's slot, plus 256 times the flags below.
    static constexpr uint8_t kLandedFx = 1;
    enum Landing : uint8_t { kAirborne = 1, kInBullseye = 2, kChaser = 4, kOwnBest = 8 };
    static constexpr int kNewMark = 256;

private:
    static void TrackAir(Context&, int slot, Participant&, const EventTruck&);
    static void TryBotJump(Context&, int slot, Participant&, const EventTruck&);
    static void Land(Context&, int slot, Participant&, int dm, Vec3 from, Vec3 to);
    static void UpdateLive(EventWidget&, const Context&, const Participant& self);
};

}  // namespace game
