#pragma once

#include "game/modes/roam/event_mode.h"
#include "game/modes/roam/events/firework_weapons.h"

// Firework Shootout: definitions for its rules and its visuals.
namespace game::firework_shootout {

// Data that the event keeps in the context. Its objectives are crates. The `state` of a hidden crate is the tick at which it
// comes back. For a participant, `role` is their weapon, `aux` its rounds, `aux2` when they last fired, `aux3` their hits,
// and `markTick` when they were last hit.
enum Data { kBounty };  // the only leader, once they have 2 points: slot + 1

constexpr double kShield = 2, kReload = 0.7, kCrateBack = 8;  // seconds
constexpr uint8_t kFire = 1;

enum class Fx : uint8_t {
    // At the place that was hit. a: the player + 256 * weapon + 65536 * bounty (slot + 1); b: a bit for each player who was
    // hit
    Shot = 1,
    Pickup  // a: the player; b: the weapon
};

inline std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("fireworkshootout_" + std::string(key), english, arguments...);
}

// Crates hold fireworks, trucks aim with their nose, and each hit is a point. Two for the leader.
class FireworkShootoutMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Grab crates for fireworks, then blast rival trucks.");
    }
    std::string WinConditionText() const override {
        return Text("win_points", "Most points wins. Hit the bounty for double!");
    }
    float ActiveSeconds() const override { return 90; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    Quat GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const override {
        const Vec3 to = Flat(ctx.EventCenter() - GetStartPosition(ctx, joinIndex, joinCount));
        return Length(to) > 0.1f ? Quat::Look(to) : Quat();
    }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override {
        UpdateJoined(ctx, [](Participant& p) { p.role = uint8_t(FireworkWeapon::Rocket), p.aux = 1; });
    }
    void Tick(Context&) override;
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return IsArmed(self) ? Text("nav_hunt", "Hunt a rival!") : Text("nav_grab", "Grab a weapon");
    }
    std::optional<Vec3> NavPoint(const Context& ctx, const Participant& self) const override { return WhereTo(ctx, self); }
    std::string FormatRowValue(const Participant& p) const override { return Text("pts", "{0} pts", p.score); }
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} pts · {1} hits", p.score, p.aux3);
    }
    EventRole RoleOf(const Context& ctx, const Participant& p) const override {
        return IsBounty(ctx, p) ? EventRole::Leader : IsShielded(ctx, p) ? EventRole::Safe : EventRole::Neutral;
    }
    void BindWidget(EventWidget& w, Context& ctx) override {
        w.Click("fwk-fire", [&ctx] { ctx.SendModeAction(kFire); });
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static FireworkWeapon WeaponOf(const Participant& p) { return FireworkWeapon(p.role); }
    static bool IsArmed(const Participant& p) { return p.role && p.aux >= 1; }
    static bool IsShielded(const Context& ctx, const Participant& p) {
        return p.markTick && ctx.CurrentTick() - p.markTick < ctx.SecondsToTicks(kShield);
    }
    struct Targets {
        int all = 0, nearest = -1;  // all: a bit for each slot; nearest: a slot
    };
    static Targets FindTargets(const Context&, const Participant& shooter, const EventTruck&);
    static std::optional<Vec3> NearestCrate(const Context&, Vec3 from);

private:
    static bool IsBounty(const Context& ctx, const Participant& p) {
        const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
        return bounty && bounty->SameAs(p);
    }
    static bool Rests(const Context& ctx, const Participant& p, double seconds) {
        return p.aux2 && ctx.CurrentTick() - p.aux2 < ctx.SecondsToTicks(seconds);
    }
    static Vec3 WhereTo(const Context&, const Participant&);
    static void TryPickup(Context&, int slot);
    static int FindBounty(const Context&);
    static void BotsFire(Context&);
    static void Fire(Context&, int slot, const EventTruck&);
};

}  // namespace game::firework_shootout
