#include <algorithm>
#include <cmath>
#include <numbers>

#include <fmt/format.h>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"
#include "game/modes/roam/events/bot_tricks.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` is how much of their truck's score has been counted
// already; a bot's is when its combo ends. `aux2` is what their combo is worth and `role` its multiplier; `aux3` what they
// last banked, or lost (below 0), at `markTick`.
// the stage of the timetable; whether there is a frenzy, or the final one; the tick of the next stage
enum Data { kStage, kFrenzy, kFinal, kEdge };

constexpr float kFirst = 25, kEvery = 35, kLasts = 8, kFinalFor = 15;  // seconds
constexpr int kFinalStage = std::numeric_limits<int>::max();
constexpr int kMostCombo = 50'000, kWorthBusting = 50;

enum class Fx : uint8_t {
    Banked = 1,  // a: points; b: multiplier in per cent, plus 65,536 times the player's slot
    Busted,      // a: points; b: 65,536 times the player's slot
    Frenzy       // a: 1 for the final frenzy
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("trickscorefrenzy_" + std::string(key), english, arguments...);
}

// Tricks anywhere, but only a landed combo counts: twice during a frenzy, and half as much again for who is far behind.
class TrickScoreFrenzyMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override { return Text("objective", "Chain tricks and land them to bank points."); }
    std::string WinConditionText() const override { return Text("win", "Most banked points wins. Frenzies score double."); }
    bool ContributesRecord() const override { return true; }
    bool CountsCombos() const override { return true; }
    bool HasNavObjective() const override { return false; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override { return Number(p.score); }
    std::string ResultText(const Participant& p) const override { return Text("result", "{0} PTS BANKED", Number(p.score)); }
    EventRole RoleOf(const Context& ctx, const Participant& p) const override {
        return p.score >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static std::string RiskText(const Participant& p) {
        return fmt::format("x{}  {}", std::max(int(p.role), 1), Number(p.aux2));
    }

private:
    static bool IsUnderdog(int score, int top) { return top >= 300 && top > 2 * score; }
    static int BotComboEnd(const Context& ctx) { return ctx.In(Random::Shared().Range(3.f, 7.f)); }
    static void UpdateFrenzy(Context&);
    static void TickHuman(Context&, int slot, Participant&, int percent);
    static void TickBot(Context&, int slot, Participant&, int percent);
    static void Bank(Context&, int slot, Participant&, int points, int percent);
    static void Bust(Context&, int slot, Participant&);
    static void UpdateSelf(EventWidget&, const Context&, const Participant& self, int best);
    static void UpdateFrenzyBar(EventWidget&, const Context&);
};

const FreeroamEventCatalog::Entry<TrickScoreFrenzyMode> entry(FreeroamEventType::TrickScoreFrenzy);

using Mode = TrickScoreFrenzyMode;

// ---- The timetable

void Mode::UpdateFrenzy(Context& ctx) {
    const float elapsed = ctx.PhaseElapsedSeconds(), left = ctx.PhaseSecondsRemaining();
    const bool final = left <= kFinalFor, calm = elapsed < kFirst;
    const int cycle = calm ? 0 : int((elapsed - kFirst) / kEvery) + 1;
    const float within = calm ? 0 : elapsed - kFirst - float(cycle - 1) * kEvery;
    const bool frenzy = final || (!calm && within < kLasts);
    const int stage = final ? kFinalStage : 2 * cycle + frenzy + 1;
    if (stage == ctx.GetModeData(kStage)) return;

    const float edge = frenzy ? kLasts - within : calm ? kFirst - elapsed : kEvery - within;
    const bool begins = frenzy && (!ctx.GetModeData(kFrenzy) || final);
    ctx.SetModeData(kStage, stage);
    ctx.SetModeData(kFrenzy, frenzy);
    ctx.SetModeData(kFinal, final);
    ctx.SetModeData(kEdge, ctx.In(std::max(final ? left : std::min(edge, left - kFinalFor), 0.f)));
    if (begins) ctx.BroadcastModeFx(uint8_t(Fx::Frenzy), ctx.EventCenter(), final);
}

// ---- Combos

void Mode::OnActiveStart(Context& ctx) {
    UpdateFrenzy(ctx);
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        p.score = p.standing = p.aux2 = p.aux3 = p.markTick = p.role = 0;
        p.aux = p.IsBot() ? BotComboEnd(ctx) : truck ? truck->tricks.total : 0;
    });
}

void Mode::Tick(Context& ctx) {
    UpdateFrenzy(ctx);
    int top = 0;
    for (const int slot : ctx.JoinedSlots(true)) top = std::max(top, ctx.TryGetParticipant(slot)->score);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        const int percent = (IsUnderdog(p.score, top) ? 150 : 100) * (ctx.GetModeData(kFrenzy) ? 2 : 1);
        p.IsBot() ? TickBot(ctx, slot, p, percent) : TickHuman(ctx, slot, p, percent);
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

void Mode::TickHuman(Context& ctx, int slot, Participant& p, int percent) {
    const auto truck = ctx.TruckOf(p);
    if (!truck) return;
    const int gain = truck->tricks.total - p.aux;
    p.role = uint8_t(RunningCombo(ctx, *truck));
    if (p.role) {
        p.aux2 = std::clamp(gain, 0, kMostCombo);
        return;
    }
    if (gain >= 1) Bank(ctx, slot, p, std::min(gain, kMostCombo), percent);
    else if (p.aux2 >= kWorthBusting) Bust(ctx, slot, p);
    p.aux = truck->tricks.total;
    p.aux2 = 0;
}

void Mode::TickBot(Context& ctx, int slot, Participant& p, int percent) {
    constexpr double kLands = 0.8;
    Random& random = Random::Shared();
    if (ctx.CurrentTick() < p.aux) {
        const double talent = (ctx.GetModeData(kFrenzy) ? 1.5 : 1) * (0.75 + 0.12 * (p.entity.raw % 5));
        const float skill = BotSkill(ctx, slot, 3, 20);
        if (random.Share() < talent * 2 * ctx.TickSeconds()) p.aux2 += RoundToInt(float(random.Range(8, 24)) * skill);
        p.role = p.aux2 < 1 ? 0 : uint8_t(std::min(int(float(p.aux2) / skill) / 120, 8) + 1);
        return;
    }
    if (p.aux2 >= 1) random.Share() < kLands ? Bank(ctx, slot, p, p.aux2, percent) : Bust(ctx, slot, p);
    p.aux2 = p.role = 0;
    p.aux = BotComboEnd(ctx);
}

void Mode::Bank(Context& ctx, int slot, Participant& p, int points, int percent) {
    p.aux3 = points * percent / 100;
    p.score += p.aux3;
    p.standing = p.score;
    p.markTick = ctx.CurrentTick();
    ctx.BroadcastModeFx(uint8_t(Fx::Banked), TruckPos(ctx, p).value_or(Vec3()), p.aux3, percent + slot * 65536);
}
void Mode::Bust(Context& ctx, int slot, Participant& p) {
    p.aux3 = -p.aux2;
    p.markTick = ctx.CurrentTick();
    ctx.BroadcastModeFx(uint8_t(Fx::Busted), TruckPos(ctx, p).value_or(Vec3()), p.aux2, slot * 65536);
}

// Drives to another place every 8 seconds: by chance, but the same whoever hosts.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    const uint32_t turn = uint32_t(ctx.CurrentTick() / std::max(ctx.SecondsToTicks(8), 1));
    uint32_t hash = bot.entity.raw * 2654435761u ^ (turn * 40503u + 977u);
    hash = (hash ^ hash >> 13) * 2246822519u;
    const float angle = float(hash % 3600) / 1800 * std::numbers::pi_v<float>;
    const float radius = std::max(0.85f * ctx.EventRadius(), 8.f) * (0.3f + 0.7f * float((hash >> 12) % 1000) / 1000);
    return ctx.EventCenter() + Vec3{std::cos(angle), 0, std::sin(angle)} * radius;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (ctx.IsActive() && ctx.GetModeData(kFinal)) return Text("state_final", "FINAL FRENZY! Land everything");
    if (ctx.IsActive() && ctx.GetModeData(kFrenzy)) return Text("state_frenzy", "FRENZY! Every landing scores double");
    return self.aux2 < 1 ? Text("state_idle", "Chain tricks, land clean to bank")
                         : Text("state_risk", "Land it! {0} at risk", Number(self.aux2));
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const auto rival = Rival(ctx, self);
    w.SetHidden("tsf-you", !self);
    if (self) UpdateSelf(w, ctx, *self, rival ? rival->score : 0);
    UpdateFrenzyBar(w, ctx);
}

void Mode::UpdateSelf(EventWidget& w, const Context& ctx, const Participant& self, int best) {
    constexpr float kFlash = 1.6f;
    const int own = self.score, top = std::max(own, best);
    const bool active = ctx.IsActive(), behind = best >= own;
    w.SetText("tsf-score", Number(own));
    w.SetHidden("tsf-gap", !active || top < 1);
    w.SetText("tsf-gap", behind ? Text("gap_behind", "{0} TO 1ST", Number(best - own + 1))
                                : Text("gap_ahead", "1ST BY {0}", Number(own - best)));
    w.SetRole("tsf-gap", behind ? EventRole::Enemy : EventRole::You);
    w.SetHidden("tsf-risk", !active || self.aux2 < 1);
    w.SetText("tsf-risk-value", RiskText(self));
    const bool fresh = active && self.markTick >= 1 && self.aux3 && ctx.Since(self.markTick) <= kFlash;
    w.SetHidden("tsf-flash", !fresh);
    if (fresh) {
        const bool lost = self.aux3 < 0;
        w.SetText("tsf-flash", lost ? Text("flash_bust", "BUST! -{0}", Number(-self.aux3))
                                    : Text("flash_bank", "BANKED +{0}", Number(self.aux3)));
        w.SetRole("tsf-flash", lost ? EventRole::Danger : EventRole::You);
    }
    w.SetHidden("tsf-underdog", !active || !IsUnderdog(own, top));
}

void Mode::UpdateFrenzyBar(EventWidget& w, const Context& ctx) {
    constexpr float kSoon = 5;
    const float left = ctx.Until(ctx.GetModeData(kEdge));
    const bool frenzy = ctx.GetModeData(kFrenzy), final = ctx.GetModeData(kFinal);
    w.SetHidden("tsf-frenzy", !ctx.IsActive() || !ctx.GetModeData(kStage) || left >= ctx.PhaseSecondsRemaining() + 0.5f);
    const int seconds = int(std::ceil(left));
    w.SetText("tsf-frenzy-text", final    ? Text("frenzy_final", "FINAL FRENZY {0}s", seconds)
                                 : frenzy ? Text("frenzy_live", "FRENZY x2! {0}s", seconds)
                                          : Text("frenzy_in", "FRENZY IN {0}s", seconds));
    w.SetFill("tsf-frenzy-fill", final ? left / kFinalFor : frenzy ? left / kLasts : 1 - left / kEvery);
    w.SetClass("tsf-frenzy", "tsf__frenzy--live", frenzy);
    w.SetClass("tsf-frenzy", "tsf__frenzy--soon", !frenzy && left <= kSoon);
}

// ---- What players see

// Shows above the other trucks what their drivers may still lose.
class TrickScoreFrenzyVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        for (EventLabel*& label : risks_) label = &Kit().Label({}, "", EventRole::Enemy, 5);
    }

    void Tick(float) override {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            EventLabel& label = *risks_[std::size_t(slot)];
            const auto p = Ctx().IsActive() ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const bool risks = p && p->Has(Flag::Joined) && !p->Has(Flag::Away) && !Ctx().IsLocal(*p) && p->aux2 >= 1;
            const Transform* const truck = risks ? Kit().TruckOf(*p) : nullptr;
            label.Follow(truck, {0, 5.5f, 0});
            label.SetVisible(truck);
            if (truck && std::exchange(shown_[std::size_t(slot)], p->aux2) != p->aux2) label.SetText(Mode::RiskText(*p));
        }
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        const auto who = Ctx().TryGetParticipant(b >> 16);
        const bool mine = who && Ctx().IsLocal(*who);
        const float size = mine ? 8 : 6;
        const auto pop = [&](const std::string& text, EventRole role, float radius, float seconds) {
            Kit().Pop(at + Vec3{0, 4, 0}, text, role, {.size = size, .seconds = 1.4f, .rise = 5.6f});
            Kit().Pulse(at, radius, role, seconds);
        };
        if (code == uint8_t(Fx::Banked)) {
            const int percent = b & 65535;
            const std::string times = percent > 100 ? fmt::format("  x{:g}", percent / 100.0) : "";
            pop("+" + EventModeBase::Number(a) + times,
                mine            ? EventRole::You
                : percent < 200 ? EventRole::Neutral
                                : EventRole::Objective,
                size, 0.7f);
        } else if (code == uint8_t(Fx::Busted)) pop(Text("world_bust", "BUST!"), EventRole::Danger, 5, 0.5f);
        else if (code == uint8_t(Fx::Frenzy))
            for (const int slot : Ctx().JoinedSlots())
                if (const Transform* const truck = Kit().TruckOf(*Ctx().TryGetParticipant(slot)))
                    Kit().Pulse(truck->Position(), a ? 16 : 11, EventRole::Objective, 1);
    }

private:
    std::array<EventLabel*, Context::kParticipants> risks_ = {};
    std::array<int, Context::kParticipants> shown_ = {};
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<TrickScoreFrenzyVisuals>(); }

}  // namespace
}  // namespace game
