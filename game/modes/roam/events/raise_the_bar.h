#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

// A bar hangs in the air. Who jumps higher takes it, and it hangs as high as that jump; then it sinks. The longest time as
// its holder wins, and the best jump is a record. Heights are decimetres above the ground below.
class HighestJump2MinMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override;
    std::string WinConditionText() const override;
    bool ContributesRecord() const override { return true; }
    bool HasNavObjective() const override { return false; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant&) const override;
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    static int BarDm(const Context&);
    static bool IsSinking(const Context&);
    static EventRole BarRole(const Context&);
    static std::optional<Participant> TryGetHolder(const Context&);
    static std::optional<Vec3> TryGetBarSpot(const Context&);  // the ground below the jump that has set the bar
    static int LiveDm(const Participant&);                     // the player's present height in decimetres
    static std::string InUnits(int dm);

    enum class Fx : uint8_t { Taken = 1, Jumped = 2 };  // at the ground below. a: who; b: how high

private:
    static void TickFlight(Context&, int slot);
    static void TickBot(Context&, int slot, int bots);
    static void BankJump(Context&, int slot, int dm, Vec3 ground);
};

}  // namespace game
