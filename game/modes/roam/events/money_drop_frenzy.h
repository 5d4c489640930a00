#pragma once

#include "game/modes/roam/event_mode.h"

// Money Drop Frenzy: definitions for its rules and its visuals.
namespace game::money_drop_frenzy {

// Data that the event keeps in the context. The first objective is the vault. The others are bundles and jackpots, whose
// `state` is their worth: a hidden one waits above to be dropped, one below 0 is about to be thrown out of a truck, and one
// with 0 isn't in use. For a participant, `score` is what they have banked, `aux` what they carry, `aux2` the tick until
// which they can't be rammed again, `aux3` what they last banked, and `markTick` when that was.
// The event's own data: the tick of the next wave, or 0 if none will come; 1 once its cash is ready to fall; the number of
// waves so far.
enum Data { kDropsAt, kStaged, kWaves };
enum Point { kDrop };

constexpr int kBundles = 22, kJackpots = 2, kProps = kBundles + kJackpots;
constexpr int kWorth = 100, kJackpotWorth = 500, kBigLoad = 500;
constexpr float kVault = 8, kHigh = 35, kStagedFor = 3, kFrenzy = 20;
constexpr double kSpillEvery = 3;

enum class Fx : uint8_t {
    Grabbed = 1,  // a: its worth; b: the player
    Banked,       // data as for Grabbed
    Spilled,      // a: its worth; b: the player who has rammed the truck
    Dropped
};

inline std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("moneydropfrenzy_" + std::string(key), english, arguments...);
}
inline std::string Money(int amount) { return "$" + std::to_string(amount); }

// Cash falls in waves. It counts once it is in the vault; until then, others can ram it out of a truck.
class MoneyDropFrenzyMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Grab falling cash and bank it at the vault. Ram carriers to spill theirs.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Most cash banked when time's up wins. Unbanked cash is lost.");
    }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 18; }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override { ctx.SetModeData(kDropsAt, ctx.In(3)); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return self.aux < 1 ? Text("nav", "Grab the cash") : Text("nav_bank", "Bank at the vault");
    }
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override {
        return p.aux < 1 ? Money(p.score) : Money(p.score) + "  +" + std::to_string(p.aux);
    }
    std::string ResultText(const Participant& p) const override { return Text("result", "BANKED {0}", Money(p.score)); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsStaged(const Context& ctx) { return ctx.IsActive() && ctx.GetModeData(kStaged); }
    static float SecondsToDrop(const Context& ctx) { return ctx.Until(ctx.GetModeData(kDropsAt)); }
    static NetworkEventProp* Cash(const Context& ctx, int i) { return Objective<NetworkEventProp>(ctx, i + 1); }
    static bool Lies(const NetworkEventProp* prop) { return prop && !prop->hidden && prop->state > 0; }

private:
    static bool Rammed(const Context& ctx, const Participant& p) { return ctx.CurrentTick() < p.aux2; }
    static int TopBanked(const Context&, const Participant* except = nullptr);
    static NetworkEventProp* FreeProp(const Context&, EventPropKind);  // nullptr: there is none
    static bool Stage(Context&, EventPropKind, Vec3 ground, int worth);
    static void StageWave(Context&, Vec3 vault, bool frenzy);
    static void RunDrops(Context&, Vec3 vault);
    static void ThrowSpilled(Context&);
    static void GrabAndBank(Context&, const NetworkEventZone& vault);
    static void TryRams(Context&);
    static void Spill(Context&, int victim, Vec3 at, int rammer);
    static std::optional<Vec3> NearestCash(const Context&, Vec3 from);

    int carriedBefore_ = 0;  // the amount that the widget showed last
};

}  // namespace game::money_drop_frenzy
