#pragma once

#include <algorithm>

#include "game/modes/roam/event_mode.h"

// Piñata Smash: definitions for its rules and its visuals.
namespace game::pinata_smash {

using engine::Vec3;

constexpr int kCandies = 14;

// Data that the event keeps in the context. For a participant, `aux` is all damage that they have done, `aux2` when they
// last hit, `aux3` when they last rammed the target, and `markTick` when their latest moment was. `role` is twice the number
// of that moment, plus 1 from a hit until they have left the piñata.
enum Data {
    kHealth,
    kFull,
    kNumber,  // number of the piñata, from 1
    kBurst,   // 1 until the next one drops
    kDropsAt,
    kTarget,         // the leader, whom others should ram: slot + 1
    kTargetSafeFor,  // a tick
    // This and the next 13 each hold one candy: the tick from which it may be taken, times 8, plus its worth. 0: no candy
    kCandy
};
enum Point { kPinata, kNext, kCandyAt };

enum Moment { kFinalBlow = 4, kRobbed, kKnockedLoose, kGold };  // 1 to 3: a hit of that damage

constexpr double kHitEvery = 0.6, kDropsAfter = 4, kCandyRests = 0.6, kRamEvery = 1.5, kTargetSafe = 2.5;  // seconds
constexpr float kReach = 8, kRearm = 10.5f, kSlowest = 7;
constexpr int kForFinalBlow = 3, kGoldWorth = 5, kLost = 2;
constexpr uint8_t kLatch = 1;

enum class Fx : uint8_t {
    Hit = 1,  // at the truck. a: the player; b: the damage
    Burst,    // a: the player
    Spilled,  // a: a bit for each candy; b: the target's slot + 1, or 0 from a piñata
    Taken,    // a: the player; b: the candy's worth
    Rammed,   // a: the player; b: the target
    Dropped
};

inline std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("pinatasmash_" + std::string(key), english, arguments...);
}
inline Vec3 Way(Vec3 v, Vec3 otherwise = Vec3::Forward()) {  // the direction along the ground
    for (const Vec3 one : {v, otherwise})
        if (const Vec3 flat = EventModeBase::Flat(one); Length(flat) >= 0.1f) return Normalise(flat);
    return Vec3::Forward();
}

// A piñata hangs there. Each hit spills candy, the last one bursts it, and the next drops elsewhere. Most candy wins.
class PinataSmashMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("brief", "Ram the piñata at speed. Every hit spills candy; the final blow bursts it open.");
    }
    std::string WinConditionText() const override {
        return Text("rule", "Most candy wins. Gold candy is worth 5. Ram the leader to knock candy loose.");
    }
    float ActiveSeconds() const override { return 150; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 24.5f; }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override { FillUp(ctx); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context& ctx, const Participant&) const override {
        return SecondsToNext(ctx) ? Text("nav_candy", "Grab the candy") : Text("smash", "Smash the piñata!");
    }
    std::optional<Vec3> NavPoint(const Context& ctx, const Participant&) const override {
        return ctx.GetModePoint(SecondsToNext(ctx) ? kNext : kPinata);
    }
    std::string ResultText(const Participant& p) const override { return Text("result", "{0} CANDY", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool HasPinata(const Context& ctx) { return ctx.GetModeData(kNumber) >= 1 && !ctx.GetModeData(kBurst); }
    static std::optional<float> SecondsToNext(const Context& ctx) {  // none: a piñata is there already
        return ctx.GetModeData(kBurst) && ctx.IsActive() ? std::optional(ctx.Until(ctx.GetModeData(kDropsAt)))
                                                         : std::nullopt;
    }
    static float HealthShare(const Context& ctx) {
        return engine::Clamp01(float(ctx.GetModeData(kHealth)) / float(std::max(ctx.GetModeData(kFull), 1)));
    }
    static int Worth(const Context& ctx, int candy) { return ctx.GetModeData(kCandy + candy) & 7; }  // 0: there is none
    static std::optional<Participant> TryGetTarget(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kTarget) - 1);
    }

private:
    static void FillUp(Context& ctx) {
        const int full = std::max(CountActive(ctx), 1) * 6 + 10;
        ctx.SetModeData(kFull, full);
        ctx.SetModeData(kHealth, full);
    }
    static Vec3 InArena(const Context&, Vec3);
    static void SetMoment(Context& ctx, Participant& p, int moment) {
        p.role = uint8_t(moment * 2 + (p.role & kLatch));
        p.markTick = ctx.CurrentTick();
    }
    static void TryHit(Context&, int slot, Participant&, const EventTruck&);
    static void Burst(Context&, int slot, Participant&);
    static void DropNext(Context&);
    static void CollectCandy(Context&, int slot, Participant&, Vec3 at);
    static void TryRamTarget(Context&);
    static int FindTarget(const Context&);

    struct Throw {
        int count, gold;
        float nearest, farthest;
    };
    static void Spill(Context&, Vec3 from, Vec3 way, Throw, int source);
    static std::string CalloutText(int moment);
};

}  // namespace game::pinata_smash
