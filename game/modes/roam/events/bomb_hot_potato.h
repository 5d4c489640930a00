#pragma once

#include <algorithm>
#include <cmath>

#include "game/modes/roam/event_mode.h"

// Bomb Hot Potato: definitions for its rules and its visuals.
namespace game::bomb_hot_potato {

// Data that the event keeps in the context. IT is the player with the bomb. For a participant, `aux` counts how often they
// were blown up, `aux2` their passes at the last moment, `role` is 1 once they have thrown the bomb that they hold, and
// `markTick` is when the bomb last concerned them.
enum Data {
    kState,    // a value of Bomb
    kBlowsAt,  // ticks, like the next two
    kFuse,
    kArmsAt,
    kBombs,      // how many bombs there have been
    kGiver,      // the player who passed the bomb on last: slot + 1
    kHandedAt,   // a tick
    kFinal,      // 1: this is the last bomb
    kClutchFor,  // number of the bomb that has paid its bonus for a last-moment pass
    kNext        // the player who will get the next bomb: slot + 1
};
enum class Bomb { Arming, Live, Done };

constexpr double kFirstArms = 1.5, kArmsAfter = 2.5, kHold = 0.75, kNoTagBack = 3;  // seconds
constexpr float kArena = 35, kBlast = 9, kRam = 5, kThrow = 16, kClutch = 3;
constexpr uint8_t kThrown = 1, kThrowAction = 1;

enum class Fx : uint8_t {
    Armed = 1,  // a: the player who got the bomb
    Rammed,     // at the receiver. a: the giver; b: the receiver
    Thrown,     // data as for Rammed
    Clutch,     // at the player who has passed it on
    Blast       // a: the player with the bomb; b: how many others it has caught
};

inline std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("bombhotpotato_" + std::string(key), english, arguments...);
}
inline int Up(float seconds) { return int(std::ceil(seconds)); }

// The player with the bomb must pass it on by ramming or throwing before it explodes. Everybody who is far enough away then
// scores.
class BombHotPotatoMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Ram a truck to pass the bomb before it blows. One THROW per bomb.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Score every time the bomb blows somewhere else. Most points wins.");
    }
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 12; }

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), kArena); }
    void OnActiveStart(Context& ctx) override {
        ctx.SetModeData(kArmsAt, ctx.In(kFirstArms));
        ctx.SetModeData(kNext, RandomActiveSlot(ctx) + 1);
    }
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override { return State(ctx) == Bomb::Done; }
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return self.Has(Flag::IsIt) ? Text("nav_pass", "Pass the bomb!") : Text("nav_dodge", "Dodge the bomb!");
    }
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override { return Text("points", "{0} pts", p.score); }
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} pts · blown up {1}x", p.score, p.aux);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return p.Has(Flag::IsIt) ? EventText("bomb_badge", "BOMB!") : EventModeBase::BadgeOf(ctx, p);
    }
    void BindWidget(EventWidget& w, Context& ctx) override {
        w.Click("bhp-throw", [&ctx] { ctx.SendModeAction(kThrowAction); });
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsLive(const Context& ctx) { return ctx.IsActive() && State(ctx) == Bomb::Live; }
    static bool IsArming(const Context& ctx) { return ctx.IsActive() && State(ctx) == Bomb::Arming; }
    static float FuseLeft(const Context& ctx) { return ctx.Until(ctx.GetModeData(kBlowsAt)); }
    static float FuseFraction(const Context& ctx) {
        return FuseLeft(ctx) / std::max(ctx.TicksToSeconds(ctx.GetModeData(kFuse)), 0.01f);
    }
    static int HolderSlot(const Context& ctx) { return IsLive(ctx) ? FlagHolderSlot(ctx, Flag::IsIt) : -1; }
    static std::optional<Participant> TryGetNext(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kNext) - 1);
    }
    static bool CanThrow(const Participant& p) { return p.Has(Flag::IsIt) && p.role != kThrown; }
    static int FindThrowTarget(const Context&, int holder);  // -1: none

private:
    static Bomb State(const Context& ctx) { return Bomb(ctx.GetModeData(kState)); }
    static void SetState(Context& ctx, Bomb bomb) { ctx.SetModeData(kState, int(bomb)); }
    static bool MayPass(const Context& ctx) {
        return ctx.CurrentTick() - ctx.GetModeData(kHandedAt) >= ctx.SecondsToTicks(kHold);
    }
    static bool ClutchOpen(const Context& ctx) {
        return IsLive(ctx) && FuseLeft(ctx) <= kClutch && ctx.GetModeData(kClutchFor) != ctx.GetModeData(kBombs);
    }
    static bool InBlastRing(const Context&, const Participant& self);
    static int TagBackBlockedSlot(const Context& ctx) {
        return ctx.CurrentTick() - ctx.GetModeData(kHandedAt) < ctx.SecondsToTicks(kNoTagBack) ? ctx.GetModeData(kGiver) - 1
                                                                                               : -1;
    }
    static std::optional<Near> NearestReceiver(const Context&, const Participant& holder, Vec3 from);
    static int BountyTarget(const Context&);
    static Vec3 FxPoint(const Context& ctx, const Participant& p) { return TruckPos(ctx, p).value_or(ctx.EventCenter()); }

    static void ArmBomb(Context&);
    static int Rehome(Context&);
    static void GiveBomb(Context&, int slot);
    static int TryBotThrow(Context&, int holder);
    static int TryRamPass(Context&, int holder);
    static void Throw(Context&, int from, int to);
    static void Transfer(Context&, int from, int to, Fx);
    static void Detonate(Context&, int holder);
    static std::string NameOrYou(const Context& ctx, const Participant& p) {
        return ctx.IsLocal(p) ? Language::GetTranslation({"YOU", "YOU"}) : ctx.GetParticipantName(p);
    }
};

}  // namespace game::bomb_hot_potato
