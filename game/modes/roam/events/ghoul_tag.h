#pragma once

#include <algorithm>

#include "game/modes/roam/event_mode.h"

// Ghoul Tag: definitions for its rules and its visuals.
namespace game::ghoul_tag {

// Data that the event keeps in the context. For a participant, `aux` is their time alive in ticks, `aux2` the tick from
// which they can lunge, `aux3` the tick until which a ghoul is held or a survivor is shielded, and `markTick` when they last
// turned, bit or were cured. `role` is twice the number of their bites, plus 1 if they have used their flare.
enum Data { kCureAt, kCureLive };  // a tick, 0: none will come; 0 or 1
enum Point { kCure };

constexpr double kFirstHold = 3, kLungeAfter = 1.5, kLungeEvery = 6, kBiteEvery = 1.5, kStun = 2.5, kShield = 4;  // seconds
constexpr double kCureEvery = 25, kCureAgain = 5, kLastCure = 8;
constexpr float kBite = 5.5f, kBiteHeight = 3.5f, kFlare = 14, kCureReach = 3.5f;
constexpr int kPerBite = 15, kTwoGhoulsFrom = 6;
constexpr uint8_t kFlareUsed = 1, kOneBite = 2;

enum Action : uint8_t { kLunge = 1, kFire };
enum class Fx : uint8_t {
    Bitten = 1,  // at the victim. a: the ghoul; b: the victim
    Lunge,       // a: the ghoul
    Flare,       // a: the player who fired it
    Cured,       // a: the player
    CureOut
};

inline std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("ghoultag_" + std::string(key), english, arguments...);
}

// Whom a ghoul bites becomes one. Points come by the second alive, and by bites.
class GhoulTagMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override { return Text("objective_v2", "Dodge the ghouls. Bitten? Hunt the rest."); }
    std::string WinConditionText() const override {
        return Text("win_v2", "Most points wins: 1 a second alive, 15 per bite.");
    }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context& ctx) const override { return 0.6f * ctx.EventRadius(); }

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), std::clamp(ctx.EventRadius(), 32.f, 55.f)); }
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override {
        const Sides sides = CountSides(ctx);
        return sides.survivors == 0 && sides.ghouls > 0;
    }
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} PTS, {1} BITES", p.score, p.role / kOneBite);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return IsGhoul(p) ? EventText("ghoul_badge", "GHOUL") : "";
    }
    void BindWidget(EventWidget&, Context&) override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsGhoul(const Participant& p) { return p.Has(Flag::IsIt); }
    static bool IsShielded(const Context& ctx, const Participant& p) { return !IsGhoul(p) && ctx.CurrentTick() < p.aux3; }
    static bool IsStunned(const Context& ctx, const Participant& p) { return IsGhoul(p) && ctx.CurrentTick() < p.aux3; }
    static bool BiteReady(const Context& ctx, const Participant& p) {
        return IsGhoul(p) && !IsStunned(ctx, p) && ctx.CurrentTick() - p.markTick >= ctx.SecondsToTicks(kBiteEvery);
    }
    static bool InArena(const Context& ctx, Vec3 at) { return DistXZ(at, ctx.EventCenter()) <= ctx.EventRadius(); }
    static std::optional<Vec3> TryGetCure(const Context& ctx) {
        return ctx.IsActive() && ctx.GetModeData(kCureLive) ? std::optional(ctx.GetModePoint(kCure)) : std::nullopt;
    }
    static std::optional<Vec3> TryGetCurePreview(const Context& ctx) {
        const float left = SecondsToCure(ctx);
        return left > 0 && left <= 5 ? std::optional(ctx.GetModePoint(kCure)) : std::nullopt;
    }

private:
    struct Sides {
        int survivors = 0, ghouls = 0;
    };
    static Sides CountSides(const Context&);
    static bool IsLastStand(const Context& ctx) {
        const Sides sides = CountSides(ctx);
        return ctx.IsActive() && sides.survivors == 1 && sides.ghouls > 0;
    }
    static float SecondsToCure(const Context&);  // 0: none comes
    static float LungeSecondsLeft(const Context& ctx, const Participant& p) { return ctx.Until(std::max(p.aux2, p.aux3)); }
    static int RandomSurvivorSlot(const Context&);
    static void Turn(Context&, int slot, double hold);
    static void ScheduleCure(Context&);
    static bool TryBite(Context&, int ghoul);
    static void TickCure(Context&, Sides&);
    static void TickBots(Context&);
    static bool Rests(const Context&, const Participant&);
    static void TryLunge(Context&, int slot, Participant, Vec3 at);
    static void TryFlare(Context&, int slot, Participant, Vec3 at);
};

}  // namespace game::ghoul_tag
